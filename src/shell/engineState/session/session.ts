import { setOfflineMode } from '../../../engine/client/core';
import { EngineError } from '../../../engine/errors';
import { tell } from '../../../engine/pageEvents';
import type { Session } from '../../../engine/records/types';
import { getSession } from '../../../engine/session';
import { translate } from '../../../i18n/translate';
import type { InnerContext } from '../context';
import { readReasoningStore } from '../live/reasoning';
import { readPartials } from '../live/stopped';
import { clearOfflineContext } from '../offline/clearOfflineContext';
import { sameJson } from '../sameJson';
import { readFollowUps } from '../sending/followUpStorage';
import type { AuthPhase, EngineActions } from '../types';
import { enterPerson, isHeldForOther, leavePerson, personOf, renamePerson } from './keepApart';
import { clearSessionHint, setSessionHint } from './sessionHint';
import {
  isAuthPhaseUnsettled,
  isOfflineError,
  isRefusedSession,
  isSessionRequest,
  isWithinReconnectGuard,
  keepsSessionOnError,
  reconnectGuardDelay,
  sessionIdentity,
  statusOf,
} from './sessionRules';

type SessionActions = Pick<EngineActions, 'checkSession' | 'authLost577'>;

/** "signed-out": the person has left, nothing may stay in sight. "other-session": the same person has
 * signed in again, and unsent texts stay. */
export type SignedOutReason = 'signed-out' | 'other-session';

const endedNotice = 'Сессия закончилась. Всё, что вы написали, сохранено.';

/** Whoever remembers what is stored here reads it anew, as when another window has changed everything. */
const lookAgain = () => window.dispatchEvent(new StorageEvent('storage'));

export function createSession(context: InnerContext) {
  const { api, core, outside } = context;
  let check: Promise<boolean> | null = null;
  let lastConnectAt = 0;
  let recheckTimer: ReturnType<typeof setTimeout> | undefined;
  let lastIdentity: string | null = null;

  /** The engine says that nobody is signed in here. What is in memory waits for the next sign-in. */
  function leave(keepsHint = false): false {
    if (!keepsHint) clearSessionHint(outside.device);
    const hasEnded = core.get().authPhase === 'connected';
    core.set({
      ...(hasEnded && { notice: translate(endedNotice) }),
      session: null,
      cloudSession: null,
      unreachable: false,
      authPhase: 'pairing',
      reasoningStore: {},
    });
    return false;
  }

  function enter(phase: AuthPhase, sessions: object): true {
    setSessionHint(outside.device);
    core.set(({ notice }) => ({
      ...sessions,
      unreachable: false,
      authPhase: phase,
      notice: notice === translate(endedNotice) ? null : notice,
    }));
    return true;
  }

  /** Nothing of one person is shown to the next, or stored again for them. */
  function forgetPerson(reason: SignedOutReason): void {
    if (reason === 'signed-out') {
      leavePerson();
      lookAgain();
    }
    clearOfflineContext(outside.device);
    const { localQueue, selection, notice } = core.get();
    context.forgetPerson(reason === 'signed-out' ? {} : { localQueue, selection, notice });
    tell('tolva:signed-out', { reason });
  }

  /** What the person has left on this device is there again. */
  function welcome(person: string): void {
    if (!enterPerson(person)) return;
    core.set({
      reasoningStore: readReasoningStore(outside.tab),
      localQueue: readFollowUps(outside.tab),
      stoppedPartials: readPartials(outside.tab),
    });
    lookAgain();
  }

  function take(session: Session): boolean {
    setOfflineMode(false);
    if (session.kind === 'anonymous') return leave();
    if (session.kind === 'loopback' && session.trust === 'service') {
      clearOfflineContext(outside.device);
      return leave(true);
    }
    const identity = sessionIdentity(session);
    const person = session.kind === 'cloud_account' ? null : personOf(session);
    renamePerson(session);
    if (person !== null && isHeldForOther(person)) forgetPerson('signed-out');
    else if (lastIdentity !== null && lastIdentity !== identity) forgetPerson('other-session');
    lastIdentity = identity;
    if (person !== null) welcome(person);
    const state = core.get();
    if (session.kind === 'cloud_account') {
      const cloudSession = sameJson(state.cloudSession, session) ? state.cloudSession : session;
      return enter('cloud_cabinet', { session: null, cloudSession });
    }
    lastConnectAt = context.now();
    const kept = sameJson(state.session, session) ? state.session : session;
    return enter('connected', { session: kept, cloudSession: null });
  }

  /** Opens what the device remembers of the workspace. False when it remembers nothing. */
  async function openOffline(isCurrent: () => boolean): Promise<boolean> {
    const { readOfflineContext, restoreOfflineBots } = await import('../offline/offlineContext');
    const stored = readOfflineContext(outside.device);
    if (!stored || !isCurrent()) return false;
    setOfflineMode(true);
    const { botId, threadId } = stored.selection;
    core.set({
      session: null,
      unreachable: true,
      livePhase: 'offline',
      authPhase: 'offline',
      ...(core.get().authPhase !== 'offline' && {
        allBots: restoreOfflineBots(stored),
        selection: { botId, threadId },
        liveBusySeq70: {},
        streamsSeq70: {},
        coreError: null,
        loading: false,
      }),
    });
    return true;
  }

  async function fail(
    error: unknown,
    phaseBefore: AuthPhase,
    isCurrent: () => boolean,
  ): Promise<false> {
    const status = statusOf(error);
    if (keepsSessionOnError(phaseBefore, status)) return false;
    if (isRefusedSession(status)) {
      clearOfflineContext(outside.device);
      setOfflineMode(false);
      return leave();
    }
    if (isOfflineError(error, outside.isDeviceOffline())) {
      const isOpen = await openOffline(isCurrent).catch(() => false);
      if (isOpen || !isCurrent()) return false;
    }
    setOfflineMode(false);
    const unreachable =
      !(error instanceof EngineError) || error.status === 0 || error.status >= 500;
    core.set({ session: null, unreachable, authPhase: 'pairing' });
    return false;
  }

  function checkSession(): Promise<boolean> {
    if (check) return check;
    const phaseBefore = core.get().authPhase;
    if (isAuthPhaseUnsettled(phaseBefore)) core.set({ authPhase: 'loading' });
    // An answer to a question from before a sign-out says nothing about now.
    const isCurrent = () => check === running;
    const running: Promise<boolean> = getSession(api)
      .then(
        (session) => isCurrent() && take(session),
        (error) => isCurrent() && fail(error, phaseBefore, isCurrent),
      )
      .finally(() => {
        if (isCurrent()) check = null;
      });
    check = running;
    return running;
  }

  function signOut(): void {
    check = null;
    lastIdentity = null;
    outside.clearPendingInvite();
    clearSessionHint(outside.device);
    forgetPerson('signed-out');
  }

  const actions: SessionActions = {
    checkSession,

    authLost577() {
      const { authPhase } = core.get();
      if (!isWithinReconnectGuard(authPhase, lastConnectAt, context.now())) {
        void checkSession();
        return;
      }
      const isPlanned = recheckTimer !== undefined;
      const delay = reconnectGuardDelay(authPhase, lastConnectAt, context.now(), isPlanned);
      if (delay === null) return;
      recheckTimer = setTimeout(() => {
        recheckTimer = undefined;
        void checkSession();
      }, delay);
    },
  };

  return {
    actions,
    signOut,
    /** The engine refused a call because this page is signed out. */
    onAuthLost(path: string): void {
      if (!isSessionRequest(path) && core.get().authPhase === 'connected') {
        context.actions.authLost577();
        return;
      }
      clearOfflineContext(outside.device);
      setOfflineMode(false);
      const { unreachable } = core.get();
      leave();
      core.set({ unreachable });
    },
    stop(): void {
      clearTimeout(recheckTimer);
      recheckTimer = undefined;
    },
  };
}
