/*
 * Decides whether the page is signed in, signed out or working offline, by asking the engine for
 * the session and writing the outcome into the core state. checkSession is the way in: an answer
 * goes to applySession, an error to handleFailure, which may open the offline copy. The closure
 * variables tie the calls together: `check` marks the one run whose result still counts, and the
 * last identity and connect time are compared with later answers. When the person changes, the old
 * data is archived and cleared before that of the new person is restored.
 */
import { setOfflineMode } from '../../../engine/client/requestCore';
import { EngineError, getErrorStatus } from '../../../engine/errors';
import { emitPageEvent } from '../../../engine/pageEvents';
import type { Session } from '../../../engine/records/types';
import { getSession } from '../../../engine/session';
import { translate } from '../../../i18n/translate';
import type { InnerContext } from '../context';
import { readReasoningStore } from '../live/reasoning';
import { readStoppedPartials } from '../live/stoppedAnswers';
import { clearOfflineContext } from '../offline/clearOfflineContext';
import { sameJson } from '../sameJson';
import { readFollowUps } from '../sending/followUpStorage';
import type { AuthPhase } from '../types';
import {
  archivePersonalData,
  getPersonId,
  hasDataOfOtherPerson,
  migratePersonId,
  restorePersonalData,
} from './personalStorage';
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
} from './sessionRules';

export type SessionActions = ReturnType<typeof createSession>['actions'];

/**
 * "signed-out": the person has left, and their data must disappear from the screen.
 * "other-session": the same person has signed in again and keeps unsent texts.
 */
export type SignedOutReason = 'signed-out' | 'other-session';

/**
 * setSignedIn compares the current notice with this text, so that a new sign-in removes this
 * message and leaves other notices alone.
 */
const endedNotice = 'Сессия закончилась. Всё, что вы написали, сохранено.';

/** Makes all stored values load again, as if another window had changed them. */
const reloadStoredValues = () => window.dispatchEvent(new StorageEvent('storage'));

export function createSession(context: InnerContext) {
  const { api, core, environment } = context;
  // The running check, which also serves as a validity token: a run whose promise is no longer
  // stored here has its result ignored.
  let check: Promise<boolean> | null = null;
  // 0 means that there has been no connection yet, and the reconnect guard does not apply then.
  let lastConnectAt = 0;
  let recheckTimer: ReturnType<typeof setTimeout> | undefined;
  // Survives setSignedOut, so the same session can return without a loss of data. Only signOut
  // resets it.
  let lastIdentity: string | null = null;

  /** Marks the page as signed out. The data in memory stays for the next sign-in. */
  function setSignedOut(keepsHint = false): false {
    if (!keepsHint) clearSessionHint(environment.device);
    // Has to be read before the phase is overwritten below. A visitor who was not connected gets
    // no notice about an ended session.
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

  function setSignedIn(phase: AuthPhase, sessions: object): true {
    setSessionHint(environment.device);
    core.set(({ notice }) => ({
      ...sessions,
      unreachable: false,
      authPhase: phase,
      notice: notice === translate(endedNotice) ? null : notice,
    }));
    return true;
  }

  /**
   * Clears the data of the person from the page. After a sign-out it also archives their stored
   * data, so that the next person neither sees nor overwrites it.
   */
  function clearPerson(reason: SignedOutReason): void {
    // Archiving comes first, while the data is still in the storage. The stored values then reload
    // and no longer show it.
    if (reason === 'signed-out') {
      archivePersonalData();
      reloadStoredValues();
    }
    clearOfflineContext(environment.device);
    const { localQueue, selection, notice } = core.get();
    // After 'other-session' the same person goes on working, so their queue, selection and notice
    // are carried across the reset.
    context.resetCore(reason === 'signed-out' ? {} : { localQueue, selection, notice });
    emitPageEvent('tolva:signed-out', { reason });
  }

  /** Restores what the person has stored on this device. */
  function restorePerson(person: string): void {
    // If nothing was restored, the state in memory stays as it is. Otherwise the core copies must
    // be read again, as they were filled before the restore.
    if (!restorePersonalData(person)) return;
    core.set({
      reasoningStore: readReasoningStore(environment.tab),
      localQueue: readFollowUps(environment.tab),
      stoppedPartials: readStoppedPartials(environment.tab),
    });
    reloadStoredValues();
  }

  function applySession(session: Session): boolean {
    setOfflineMode(false);
    if (session.kind === 'anonymous') return setSignedOut();
    // A background service is no user: the page shows the sign-in state, but the hint stays.
    if (session.kind === 'loopback' && session.trust === 'service') {
      clearOfflineContext(environment.device);
      return setSignedOut(true);
    }
    const identity = sessionIdentity(session);
    const person = session.kind === 'cloud_account' ? null : getPersonId(session);
    migratePersonId(session);
    // Another person's data is the stronger case and is tested first. The second branch covers the
    // same person with a new session, such as session:s1 followed by session:s2.
    if (person !== null && hasDataOfOtherPerson(person)) clearPerson('signed-out');
    else if (lastIdentity !== null && lastIdentity !== identity) clearPerson('other-session');
    lastIdentity = identity;
    // Must follow clearPerson, whose reset would wipe the restored queue and reasoning.
    if (person !== null) restorePerson(person);
    const state = core.get();
    if (session.kind === 'cloud_account') {
      // Keeps the old object if the content is equal, so comparisons by reference see no change
      // after a routine check.
      const cloudSession = sameJson(state.cloudSession, session) ? state.cloudSession : session;
      return setSignedIn('cloud_cabinet', { session: null, cloudSession });
    }
    lastConnectAt = context.now();
    const kept = sameJson(state.session, session) ? state.session : session;
    return setSignedIn('connected', { session: kept, cloudSession: null });
  }

  /** Opens the offline copy of the workspace. Resolves to false if there is none. */
  async function openOffline(isCurrent: () => boolean): Promise<boolean> {
    const { readOfflineContext, restoreOfflineBots } = await import('../offline/offlineContext');
    const stored = readOfflineContext(environment.device);
    // The import above is asynchronous, so a sign-out may have happened meanwhile. Nothing may be
    // changed before this test.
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

  async function handleFailure(
    error: unknown,
    phaseBefore: AuthPhase,
    isCurrent: () => boolean,
  ): Promise<false> {
    const status = getErrorStatus(error);
    // phaseBefore is the phase from before the check, because checkSession may have set 'loading'
    // since. A signed-in page ignores all errors but 401 and 403.
    if (keepsSessionOnError(phaseBefore, status)) return false;
    if (isRefusedSession(status)) {
      clearOfflineContext(environment.device);
      setOfflineMode(false);
      return setSignedOut();
    }
    if (isOfflineError(error, environment.isDeviceOffline())) {
      // A failed import counts as having no offline copy. The test below then stops a run that
      // became outdated during the wait.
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
    // Only an undecided page shows the loading state. A connected or offline one stays usable
    // during the check.
    if (isAuthPhaseUnsettled(phaseBefore)) core.set({ authPhase: 'loading' });
    // A response to a request from before a sign-out is out of date.
    const isCurrent = () => check === running;
    const running: Promise<boolean> = getSession(api)
      .then(
        (session) => isCurrent() && applySession(session),
        (error) => isCurrent() && handleFailure(error, phaseBefore, isCurrent),
      )
      .finally(() => {
        // An outdated run must not clear the entry of a newer check.
        if (isCurrent()) check = null;
      });
    // Set before any handler can run, since promise handlers start only after this synchronous
    // code. isCurrent depends on it.
    check = running;
    return running;
  }

  function signOut(): void {
    // Makes a running check outdated, so its late answer cannot sign the page in again.
    check = null;
    lastIdentity = null;
    environment.clearPendingInvite();
    clearSessionHint(environment.device);
    clearPerson('signed-out');
  }

  const actions = {
    checkSession,

    authLost577(): void {
      const { authPhase } = core.get();
      if (!isWithinReconnectGuard(authPhase, lastConnectAt, context.now())) {
        void checkSession();
        return;
      }
      // Connected at 10,000 and rejected at 11,200, the check waits 3850 ms. If one is already
      // planned, the delay is null and nothing is added.
      const isPlanned = recheckTimer !== undefined;
      const delay = reconnectGuardDelay(authPhase, lastConnectAt, context.now(), isPlanned);
      if (delay === null) return;
      recheckTimer = setTimeout(() => {
        // Reset first, otherwise later rejections would count as already planned.
        recheckTimer = undefined;
        void checkSession();
      }, delay);
    },
  };

  return {
    actions,
    signOut,
    /** Called when the engine rejects a request because the session has ended. */
    onAuthLost(path: string): void {
      // unreachable is remembered here because setSignedOut sets it to false. It is put back at
      // the end.
      const { authPhase, unreachable } = core.get();
      if (!isSessionRequest(path)) {
        // The running session check decides.
        if (authPhase === 'loading') return;
        if (authPhase === 'connected') {
          context.actions.authLost577();
          return;
        }
      }
      clearOfflineContext(environment.device);
      setOfflineMode(false);
      setSignedOut();
      core.set({ unreachable });
    },
    stop(): void {
      clearTimeout(recheckTimer);
      recheckTimer = undefined;
    },
  };
}
