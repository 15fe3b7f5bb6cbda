/*
 * Leads a remote desktop through watching, taking control and handing back, and publishes the
 * progress in a store. `open` asks for the status and connects as a viewer, `takeControl` obtains
 * a lease and replaces that connection with a controlling one, and `handBack` releases the lease
 * and opens the viewer again. Failures end in `failClosed`, except a refused control request while
 * the viewing connection still works. `setTarget` has to come first, because `open` and
 * `takeControl` do nothing without an element. The lease in the state is for display, while
 * decisions about input use the private `ownLease`.
 */
import {
  type LeaseState,
  LiveScreenApiError,
  type LiveScreenGateway,
  type LiveScreenLease,
} from '../../engine/endpoints/liveScreen';
import { newUuid } from '../../engine/newUuid';
import { createStore } from '../../engine/store';
import type { OpenTransport, ScreenTransport } from '../vnc/screenTransport';

type Phase =
  'idle' | 'connecting' | 'watching' | 'acquiring' | 'controlled' | 'handing-back' | 'blocked';

export type StopReason =
  | 'local'
  | 'hidden'
  | 'pagehide'
  | 'offline'
  | 'revoked'
  | 'expired'
  | 'disconnect'
  | 'closed'
  | 'error';

export interface LiveScreenState {
  phase: Phase;
  /** Who has the lease: the right to control the screen for a limited time. Only for display. */
  lease: LeaseState;
  /**
   * Set by `failClosed`, and cleared by `open`, `takeControl` and a connection that becomes ready.
   * It can still be set during `handing-back`.
   */
  stopReason: StopReason | null;
  /**
   * Can also be set while watching: after a refused request for control the picture stays and this
   * tells why.
   */
  errorCode: string | null;
  transportReady: boolean;
  inputEnabled: boolean;
  /** Whether this device has control of the screen and can return it to the bots. */
  canHandBack: boolean;
}

const unknownLease: LeaseState = { owner: 'unknown', agentState: 'unknown', expiresAt: null };

const initialState: LiveScreenState = {
  phase: 'idle',
  lease: unknownLease,
  stopReason: null,
  errorCode: null,
  transportReady: false,
  inputEnabled: false,
  canHandBack: false,
};

const noInput = { transportReady: false, inputEnabled: false };

/**
 * Failures that did not come from the gateway as an API error count as network failures.
 */
const getErrorCode = (failure: unknown): string =>
  failure instanceof LiveScreenApiError ? failure.code : 'network';

/**
 * Close code 4001 gives `revoked` and 4002 gives `expired`. Others, such as 1006, give
 * `disconnect`.
 */
const getCloseReason = (code: number): StopReason =>
  ({ 4001: 'revoked' as const, 4002: 'expired' as const })[code] ?? 'disconnect';

const getStopReason = (code: string, fallback: StopReason): StopReason =>
  ({ lease_revoked: 'revoked' as const, lease_expired: 'expired' as const })[code] ?? fallback;

/**
 * Codes which mean that this device no longer has the lease, so there is nothing left to hand
 * back.
 */
const endedCodes = ['lease_held', 'lease_revoked', 'lease_expired'];

const createOwnLease = (expiresAt: number): LeaseState => ({
  owner: 'self',
  agentState: 'paused',
  expiresAt,
});

interface LiveScreenDependencies {
  session: string;
  gateway: LiveScreenGateway;
  openTransport: OpenTransport;
  /** Whether the bots work on the computer that shows this page. */
  isLocalHost?: () => boolean;
  /**
   * Has to use the same clock and unit as `expiresAt`, which is compared with it directly.
   */
  now?: () => number;
}

export type LiveScreenController = ReturnType<typeof createLiveScreen>;

/**
 * Controls one remote desktop. Any error clears the picture and stops the input, and nothing
 * reconnects automatically. The bots resume only after control was released.
 */
export function createLiveScreen(dependencies: LiveScreenDependencies) {
  const { session, gateway, openTransport, isLocalHost, now = Date.now } = dependencies;
  const store = createStore(initialState);
  // At most one connection is in use. Callers of `connect` close the old one first.
  let transport: ScreenTransport | null = null;
  let target: HTMLElement | null = null;
  // Survives `failClosed`, so that control can be handed back or resumed after an interruption.
  // `handBack` is the one place that clears it.
  let ownLease: LiveScreenLease | null = null;
  /** Incremented by each new step. Results of earlier steps are then ignored. */
  let version = 0;
  let isDestroyed = false;

  // Derives `canHandBack` from `ownLease` at each change, so `ownLease` has to be assigned before
  // this is called.
  const set = (change: Partial<LiveScreenState>) =>
    store.set({ ...change, canHandBack: ownLease !== null && !isDestroyed });
  // Has to be checked after each wait, because the user or the page may have started or stopped
  // something meanwhile.
  const isCurrent = (step: number) => !isDestroyed && step === version && target !== null;
  const canUseLease = () => ownLease !== null && ownLease.expiresAt > now() && !isDestroyed;

  // Checks the clock for each key, because `inputEnabled` stays true between the expiry of the
  // lease and the next `tick`.
  function canInput(): boolean {
    const { phase, inputEnabled, transportReady, stopReason } = store.get();
    return phase === 'controlled' && inputEnabled && transportReady && !stopReason && canUseLease();
  }

  function closeTransport(): void {
    const closing = transport;
    // Cleared before disconnecting, so that a close event caused by the disconnect is no longer
    // attributed to the current connection and does not block the screen.
    transport = null;
    closing?.setInputEnabled(false);
    closing?.clearFrame();
    closing?.disconnect();
  }

  function failClosed(stopReason: StopReason, errorCode: string | null = null): void {
    if (isDestroyed) return;
    const { phase, lease } = store.get();
    // The phase is checked too, because `handBack` may already have cleared `ownLease`. The bots
    // are then still shown as paused, not as working.
    const wasHeld = ownLease !== null || phase === 'controlled' || phase === 'handing-back';
    // Makes requests that are still running outdated, so a late answer cannot reopen the screen.
    version += 1;
    closeTransport();
    set({
      phase: 'blocked',
      stopReason,
      errorCode,
      ...noInput,
      lease: wasHeld
        ? { owner: 'paused', agentState: 'paused', expiresAt: null }
        : { ...lease, expiresAt: null },
    });
  }

  // Opens a viewing connection when `lease` is null, and a controlling one otherwise. Errors go to
  // the caller, which knows how to report them.
  async function connect(step: number, lease: LiveScreenLease | null): Promise<void> {
    const { path, wsTicket } = await gateway.connect(session, lease);
    if (!isCurrent(step) || !target) return;
    const controlled = lease !== null;
    // `isCurrent` would be wrong here: after a rejected lease the old connection stays open, and
    // its end still has to be reported.
    const isCurrentTransport = () => transport === opened;
    // The events must not fire before `openTransport` returns: `onReady` and an unexpected
    // `onClose` read `opened`, which is not initialized until then.
    const opened: ScreenTransport = openTransport(
      { target, path, controlled, wsTicket },
      {
        onReady() {
          if (!isCurrentTransport()) return;
          // The lease may have run out during connecting. With `expiresAt` 1000 and a connection
          // ready at 1000, input stays off and the screen is blocked as expired below.
          const inputEnabled = controlled && canUseLease();
          opened.setInputEnabled(inputEnabled);
          set({
            phase: controlled ? 'controlled' : 'watching',
            ...(lease && { lease: createOwnLease(lease.expiresAt) }),
            transportReady: true,
            inputEnabled,
            stopReason: null,
            errorCode: null,
          });
          if (controlled && !inputEnabled) failClosed('expired');
        },
        onClose({ expected, code }) {
          if (!expected && isCurrentTransport()) failClosed(getCloseReason(code));
        },
      },
    );
    transport = opened;
    // Input stays off until `onReady` has checked the lease.
    opened.setInputEnabled(false);
  }

  // Also serves to restart a blocked screen. A lease from before is kept but not used, so the
  // screen comes back as a viewer.
  async function open(): Promise<void> {
    if (isDestroyed || !target) return;
    version += 1;
    const step = version;
    closeTransport();
    set({ phase: 'connecting', stopReason: null, errorCode: null, ...noInput });
    try {
      const { isReady, lease, reason } = await gateway.status(session);
      if (!isCurrent(step)) return;
      set({ lease });
      if (isReady) await connect(step, null);
      else if (reason === 'no_active_screen' && isLocalHost?.()) failClosed('local', reason);
      else failClosed('error', 'unavailable');
    } catch (failure) {
      if (isCurrent(step)) failClosed('error', getErrorCode(failure));
    }
  }

  /**
   * Requests the lease. After a connection loss this device may still have one, which is then
   * renewed.
   */
  async function obtainLease(): Promise<LiveScreenLease> {
    const previousLease = ownLease;
    try {
      return await gateway.acquireLease(session, newUuid());
    } catch (failure) {
      // Just `lease_held` can mean that the holder is this device itself. Without an earlier lease
      // there is nothing to renew.
      if (!previousLease || getErrorCode(failure) !== 'lease_held') throw failure;
      // If the renewal fails too, the first failure is reported, so the user sees that the lease
      // is held.
      return gateway.heartbeat(session, previousLease).catch(() => {
        throw failure;
      });
    }
  }

  async function takeControl(): Promise<void> {
    // `blocked` is not in the list, so control can be requested without a viewing connection.
    const isBusy = ['acquiring', 'handing-back', 'connecting'].includes(store.get().phase);
    if (isDestroyed || !target || isBusy) return;
    version += 1;
    const step = version;
    set({ phase: 'acquiring', errorCode: null, stopReason: null, inputEnabled: false });
    // The viewing connection stays open during the request, so the picture remains if the lease is
    // refused.
    transport?.setInputEnabled(false);
    try {
      const lease = await obtainLease();
      if (!isCurrent(step)) {
        // Releases a lease that is no longer needed, because the bots would stay paused
        // otherwise.
        gateway.releaseLease(session, lease).catch(() => {});
        return;
      }
      // Assigned before connecting, because `onReady` checks this lease to decide about input.
      ownLease = lease;
      set({ lease: createOwnLease(lease.expiresAt) });
      closeTransport();
      await connect(step, lease);
    } catch (failure) {
      if (!isCurrent(step)) return;
      const code = getErrorCode(failure);
      // Both checks are needed. If connecting fails after the lease was obtained, the old
      // transport is gone but `transportReady` is still true from before.
      if (!transport || !store.get().transportReady) {
        failClosed(getStopReason(code, 'error'), code);
        return;
      }
      const other: LeaseState = { owner: 'other', agentState: 'paused', expiresAt: null };
      set({
        phase: 'watching',
        errorCode: code,
        inputEnabled: false,
        ...(code === 'lease_held' && { lease: other }),
      });
    }
  }

  /** Releases control to the bots. Then reconnects as a viewer, unless the dialog is closing. */
  async function handBack(reopen = true): Promise<void> {
    const lease = ownLease;
    if (!lease || isDestroyed || store.get().phase === 'handing-back') return;
    version += 1;
    const step = version;
    set({ phase: 'handing-back', inputEnabled: false, errorCode: null });
    // Closed before the release, so no input reaches the screen once the bots may work again.
    closeTransport();
    try {
      await gateway.releaseLease(session, lease);
      if (!isCurrent(step)) return;
      ownLease = null;
      set({ lease: { owner: 'agent', agentState: 'active', expiresAt: null } });
      if (reopen) await open();
    } catch (failure) {
      if (!isCurrent(step)) return;
      const code = getErrorCode(failure);
      // After other failures, such as a network error, the lease is kept so that handing back can
      // be tried again.
      if (endedCodes.includes(code)) ownLease = null;
      failClosed(getStopReason(code, 'error'), code);
    }
  }

  // Blocks the screen when the lease runs out between two renewals.
  function tick(): void {
    const isControlled = store.get().phase === 'controlled';
    if (isControlled && ownLease && ownLease.expiresAt <= now()) failClosed('expired');
  }

  async function heartbeat(): Promise<void> {
    // Comes first, so that an expired lease stops the screen and is not renewed.
    tick();
    if (!ownLease || store.get().phase !== 'controlled') return;
    // Takes the current version without increasing it. A renewal therefore does not interrupt
    // other steps, but is dropped when one of them starts.
    const step = version;
    try {
      const renewed = await gateway.heartbeat(session, ownLease);
      if (!isCurrent(step) || store.get().phase !== 'controlled') return;
      ownLease = renewed;
      set({ lease: createOwnLease(renewed.expiresAt) });
    } catch (failure) {
      const code = getErrorCode(failure);
      if (isCurrent(step)) failClosed(getStopReason(code, 'disconnect'), code);
    }
  }

  // The methods do not use `this`, so they can be passed on directly, for example to a timer.
  return {
    get: store.get,
    subscribe: store.subscribe,
    open,
    takeControl,
    handBack,
    heartbeat,
    tick,
    failClosed,

    /** The element in which the screen is rendered. */
    setTarget(element: HTMLElement | null): void {
      target = element;
    },

    sendKey(keysym: number, code: string | null, isDown: boolean): void {
      if (canInput()) transport?.sendKey(keysym, code, isDown);
    },

    /** Zooms around a point of the page, or around the center of the screen. */
    setZoom(zoom: number, x?: number, y?: number): void {
      // Needs no lease, so a viewer can zoom too.
      if (store.get().transportReady) transport?.setZoom(zoom, x, y);
    },

    destroy(): void {
      // Has to run before `isDestroyed` is set, because `failClosed` does nothing afterwards and
      // the connection would stay open.
      failClosed('closed');
      isDestroyed = true;
      target = null;
    },
  };
}
