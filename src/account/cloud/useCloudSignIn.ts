import { useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { checkInvite } from '../../engine/endpoints/sharing';
import { EngineError, getErrorStatus } from '../../engine/errors';
import {
  INVITE_CODE_RE,
  notifyPendingInvite,
  rememberInviteToken,
} from '../../shell/device/pendingInvites';
import { useAction } from '../../shell/kit/useAction';
import { sendSecondFactor } from '../security/secondFactor';
import { lastSignInMethod } from '../session/lastSignInMethod';
import {
  CloudAuthError566,
  ensureCloudAccess,
  isCloudInviteCode,
  normalizeCloudInvite,
  startCloudEmailSignIn,
  verifyCloudEmailCode,
} from './cloudAuth';
import { readPendingEmailCode, savePendingEmailCode } from './pendingEmailCode';

export type SignInStep = 'email' | 'invite' | 'otp' | 'app';

const getErrorCode = (error: unknown) =>
  (error instanceof CloudAuthError566 || error instanceof EngineError ? error.code : null) ??
  'network';

/**
 * Checks the invite code of a lent bot and saves it until the sign-in. Such a code also allows
 * the sign-in.
 */
async function saveBotInviteCode(code: string): Promise<void> {
  try {
    await checkInvite(code);
  } catch (failure) {
    const status = getErrorStatus(failure);
    if (status === 429) throw new CloudAuthError566('too_many', status);
    throw new CloudAuthError566(status >= 500 ? 'network' : 'invite_code_invalid', status);
  }
  rememberInviteToken(code);
  notifyPendingInvite();
}

const initialState = {
  step: 'email' as SignInStep,
  invite: '',
  code: '',
  challengeId: '',
  /** The challenge for the code of the authenticator app. */
  appChallenge: '',
  /** The engine has no mail server, so the code is only in its log. */
  isInLog: false,
  /** The one-time code has been used. A retry only repeats the steps after it. */
  isProven: false,
  isResent: false,
};

/**
 * Signs in with an e-mail address, step by step. `onConnected` resolves to whether the session
 * can be used.
 */
export function useCloudSignIn(email: string, onConnected: () => Promise<boolean>) {
  const { running, run, error } = useAction(getErrorCode);
  const [state, setState] = useState(() => {
    const pendingCode = readPendingEmailCode();
    return pendingCode
      ? { ...initialState, ...pendingCode, step: 'otp' as SignInStep }
      : initialState;
  });
  const [isVerified, setIsVerified] = useState(false);
  const change = (part: Partial<typeof initialState>) => setState((old) => ({ ...old, ...part }));

  async function sendCode(invite: string, isResent = false): Promise<void> {
    const challenge = await startCloudEmailSignIn(email, invite);
    savePendingEmailCode({ ...challenge, email, invite });
    change({ ...challenge, step: 'otp', code: '', isResent });
  }

  async function completeSignIn(invite: string): Promise<void> {
    await ensureCloudAccess(invite);
    setIsVerified(true);
    if (await onConnected()) lastSignInMethod.set('email');
    else setIsVerified(false);
  }

  /** Shows the invite step instead of an error if the invite is missing. */
  async function runOrAskForInvite(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (failure) {
      if (getErrorCode(failure) !== 'invite_code_required') throw failure;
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

    submitEmail: () => run('email', () => runOrAskForInvite(() => sendCode(''))),

    submitInvite: () =>
      run('invite', async () => {
        const invite = normalizeCloudInvite(state.invite);
        change({ invite });
        if (INVITE_CODE_RE.test(invite)) {
          await saveBotInviteCode(invite);
          await sendCode('');
          change({ invite: '', isProven: false });
          return;
        }
        if (!isCloudInviteCode(invite)) throw new CloudAuthError566('invite_format');
        await (state.isProven ? completeSignIn(invite) : sendCode(invite));
      }),

    submitCode: () =>
      run('code', async () => {
        change({ isResent: false });
        if (!state.isProven) {
          const { challengeId, code } = state;
          const appChallenge = await verifyCloudEmailCode(challengeId, email, code);
          savePendingEmailCode(null);
          if (appChallenge) {
            change({ step: 'app', code: '', appChallenge });
            return;
          }
          change({ isProven: true });
        }
        await runOrAskForInvite(() => completeSignIn(state.invite));
      }),

    submitAppCode: (code: string) =>
      run('app', async () => {
        // A separate client: a rejected code must not sign out the current session.
        if (!state.isProven) await sendSecondFactor(new EngineClient(), state.appChallenge, code);
        change({ isProven: true });
        await completeSignIn(state.invite);
      }),

    resend: () =>
      run('resend', () => {
        change({ isResent: false, isProven: false });
        return sendCode(state.invite, true);
      }),
  };
}
