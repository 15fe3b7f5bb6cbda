import { useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { checkInvite } from '../../engine/endpoints/sharing';
import { EngineError } from '../../engine/errors';
import {
  INVITE_CODE_RE,
  notifyPendingInvite,
  rememberInviteToken,
} from '../../shell/device/pendingInvites';
import { useAction } from '../../shell/kit/useAction';
import { sendSecondFactor } from '../security/secondFactor';
import { lastWay } from '../session/lastWay';
import { keepAwaitedCode, readAwaitedCode } from './awaitedCode';
import {
  CloudAuthError566,
  enterCloud,
  isCloudInviteCode,
  normalizeCloudInvite,
  startCloudEmailSignIn,
  verifyCloudEmailCode,
} from './cloudAuth';

export type SignInStep = 'email' | 'invite' | 'otp' | 'app';

const codeOf = (error: unknown) =>
  (error instanceof CloudAuthError566 || error instanceof EngineError ? error.code : null) ??
  'network';

/** Takes the code of a lent bot, which lets its reader in as well and waits for the sign-in. */
async function takeBotCode(code: string): Promise<void> {
  try {
    await checkInvite(code);
  } catch (failure) {
    const status = failure instanceof EngineError ? failure.status : 0;
    if (status === 429) throw new CloudAuthError566('too_many', status);
    throw new CloudAuthError566(status >= 500 ? 'network' : 'invite_code_invalid', status);
  }
  rememberInviteToken(code);
  notifyPendingInvite();
}

const atStart = {
  step: 'email' as SignInStep,
  invite: '',
  code: '',
  challengeId: '',
  /** What the code of the authenticator app answers. */
  appChallenge: '',
  /** The code stands in the log of the engine, which has no mail server. */
  isInLog: false,
  /** The one-time code is spent: what is left is to be let in. */
  isProven: false,
  isResent: false,
};

/** The way from an address to a session. `onConnected` tells whether the session can be used. */
export function useCloudSignIn(email: string, onConnected: () => Promise<boolean>) {
  const { running, run, error } = useAction(codeOf);
  const [state, setState] = useState(() => {
    const awaited = readAwaitedCode();
    return awaited ? { ...atStart, ...awaited, step: 'otp' as SignInStep } : atStart;
  });
  const [isVerified, setIsVerified] = useState(false);
  const change = (part: Partial<typeof atStart>) => setState((old) => ({ ...old, ...part }));

  async function sendCode(invite: string, isResent = false): Promise<void> {
    const challenge = await startCloudEmailSignIn(email, invite);
    keepAwaitedCode({ ...challenge, email, invite });
    change({ ...challenge, step: 'otp', code: '', isResent });
  }

  async function enter(invite: string): Promise<void> {
    await enterCloud(invite);
    setIsVerified(true);
    if (await onConnected()) lastWay.set('email');
    else setIsVerified(false);
  }

  /** An invite that is missing is a step of its own, not a failure. */
  async function orAskInvite(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (failure) {
      if (codeOf(failure) !== 'invite_code_required') throw failure;
      change({ step: 'invite', code: '' });
    }
  }

  return {
    ...state,
    isVerified,
    isBusy: running !== null,
    error,
    setInvite: (text: string) => change({ invite: text.toUpperCase() }),
    setCode: (text: string) => change({ code: text.replace(/\D/g, '').slice(0, 6) }),

    submitEmail: () => run('email', () => orAskInvite(() => sendCode(''))),

    submitInvite: () =>
      run('invite', async () => {
        const invite = normalizeCloudInvite(state.invite);
        change({ invite });
        if (INVITE_CODE_RE.test(invite)) {
          await takeBotCode(invite);
          await sendCode('');
          change({ invite: '', isProven: false });
          return;
        }
        if (!isCloudInviteCode(invite)) throw new CloudAuthError566('invite_format');
        await (state.isProven ? enter(invite) : sendCode(invite));
      }),

    submitCode: () =>
      run('code', async () => {
        change({ isResent: false });
        if (!state.isProven) {
          const { challengeId, code } = state;
          const appChallenge = await verifyCloudEmailCode(challengeId, email, code);
          keepAwaitedCode(null);
          if (appChallenge) {
            change({ step: 'app', code: '', appChallenge });
            return;
          }
          change({ isProven: true });
        }
        await orAskInvite(() => enter(state.invite));
      }),

    submitAppCode: (code: string) =>
      run('app', async () => {
        // A client of its own: a refused code must not sign anything out.
        if (!state.isProven) await sendSecondFactor(new EngineClient(), state.appChallenge, code);
        change({ isProven: true });
        await enter(state.invite);
      }),

    resend: () =>
      run('resend', () => {
        change({ isResent: false, isProven: false });
        return sendCode(state.invite, true);
      }),
  };
}
