/*
 * Runs one live screen as a state machine over a gateway for leases and a transport for the
 * picture and input. open asks for the status and connects without a lease, to watch; takeControl
 * obtains a lease and connects again with it; handBack releases the lease and may open again. A
 * target must be set first, and tick and heartbeat must be called regularly from outside to end or
 * renew the lease. Steps that wait share a version counter: a newer step or a stop raises it, and
 * older ones then drop their results.
 */
import {
  type LeaseState,
  LiveScreenApiError,
  type LiveScreenGateway,
  type LiveScreenLease,
} from '../../engine/endpoints/liveScreen';
import { newUuid } from '../../engine/newUuid';
import { createStore } from '../../engine/store';
import type { OpenTransport, ScreenTransport } from '../vnc/types';

/**
 * A full round goes idle, connecting, watching, acquiring, controlled, handing-back, and through
 * connecting to watching again. failClosed can lead to blocked from any of them; open, takeControl
 * or handBack leads out.
 */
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
  /** Who holds the screen, for display. */
  lease: LeaseState;
  stopReason: StopReason | null;
  errorCode: string | null;
  transportReady: boolean;
  inputEnabled: boolean;
  /** This device may still give control back. */
  canHandBack: boolean;
}

const nobody: LeaseState = { owner: 'unknown', agentState: 'unknown', expiresAt: null };

const initialState: LiveScreenState = {
  phase: 'idle',
  lease: nobody,
  stopReason: null,
  errorCode: null,
  transportReady: false,
  inputEnabled: false,
  canHandBack: false,
};

const noInput = { transportReady: false, inputEnabled: false };

const codeOf = (failure: unknown): string =>
  failure instanceof LiveScreenApiError ? failure.code : 'network';

const reasonOfClose = (code: number): StopReason =>
  ({ 4001: 'revoked' as const, 4002: 'expired' as const })[code] ?? 'disconnect';

const reasonOfCode = (code: string, otherwise: StopReason): StopReason =>
  ({ lease_revoked: 'revoked' as const, lease_expired: 'expired' as const })[code] ?? otherwise;

const endedCodes = ['lease_held', 'lease_revoked', 'lease_expired'];

const heldUntil = (expiresAt: number): LeaseState => ({
  owner: 'self',
  agentState: 'paused',
  expiresAt,
});

interface Surroundings {
  session: string;
  gateway: LiveScreenGateway;
  openTransport: OpenTransport;
  /** The bots work on the very computer that shows this page. */
  isLocalHost?: () => boolean;
  now?: () => number;
}

export type LiveScreenController = ReturnType<typeof createLiveScreen>;

/**
 * One desktop on this page. Whatever goes wrong clears the picture and stops the input, and nothing
 * comes back by itself: the bots go on only after control was given back.
 */
export function createLiveScreen(surroundings: Surroundings) {
  const { session, gateway, openTransport, isLocalHost, now = Date.now } = surroundings;
  const store = createStore(initialState);
  let transport: ScreenTransport | null = null;
  let target: HTMLElement | null = null;
  // Stays set after failClosed, so that control can still be given back from the blocked phase. It
  // is cleared only after a release or when a release is answered with one of the ended codes.
  let own: LiveScreenLease | null = null;
  /** Each new step makes what earlier ones still wait for worthless. */
  let version = 0;
  let isDestroyed = false;

  // canHandBack is worked out from own on each change, so own must be updated before set is
  // called.
  const set = (change: Partial<LiveScreenState>) =>
    store.set({ ...change, canHandBack: own !== null && !isDestroyed });
  const isCurrent = (step: number) => !isDestroyed && step === version && target !== null;
  // At the exact end the lease no longer counts: with expiresAt 1000 and now 1000 this is false,
  // and tick stops the screen at the same moment.
  const canUseLease = () => own !== null && own.expiresAt > now() && !isDestroyed;

  function canInput(): boolean {
    const { phase, inputEnabled, transportReady, stopReason } = store.get();
    return phase === 'controlled' && inputEnabled && transportReady && !stopReason && canUseLease();
  }

  function closeTransport(): void {
    // The variable is emptied before disconnect, so an onClose that follows is no longer taken for
    // the line in use and does not block the screen.
    const closing = transport;
    transport = null;
    closing?.setInputEnabled(false);
    closing?.clearFrame();
    closing?.disconnect();
  }

  function failClosed(stopReason: StopReason, errorCode: string | null = null): void {
    if (isDestroyed) return;
    const { phase, lease } = store.get();
    // The phase is checked too because handBack may already have cleared own; the display must
    // still say paused then.
    const wasHeld = own !== null || phase === 'controlled' || phase === 'handing-back';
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

  async function connect(step: number, lease: LiveScreenLease | null): Promise<void> {
    const { path, wsTicket } = await gateway.connect(session, lease);
    // The step may have been overtaken while the ticket was fetched; a transport opened now would
    // belong to no step.
    if (!isCurrent(step) || !target) return;
    const controlled = lease !== null;
    // Not `isCurrent`: a line that is watched on after a refused lease must still tell its end.
    const isMine = () => transport === opened;
    const opened: ScreenTransport = openTransport(
      { target, path, controlled, wsTicket },
      {
        onReady() {
          if (!isMine()) return;
          const inputEnabled = controlled && canUseLease();
          opened.setInputEnabled(inputEnabled);
          set({
            phase: controlled ? 'controlled' : 'watching',
            ...(lease && { lease: heldUntil(lease.expiresAt) }),
            transportReady: true,
            inputEnabled,
            stopReason: null,
            errorCode: null,
          });
          // The lease can run out while the connection is being made: with an end at 5000 and
          // ready at 5200, input is not enabled and the screen is blocked as expired.
          if (controlled && !inputEnabled) failClosed('expired');
        },
        onClose({ expected, code }) {
          if (!expected && isMine()) failClosed(reasonOfClose(code));
        },
      },
    );
    transport = opened;
    opened.setInputEnabled(false);
  }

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
      // This connects without a lease even if own is still set, so a reconnected screen is only
      // watched. A stop counts as local only if both the reason and the host check say so.
      if (isReady) await connect(step, null);
      else if (reason === 'no_active_screen' && isLocalHost?.()) failClosed('local', reason);
      else failClosed('error', 'unavailable');
    } catch (failure) {
      if (isCurrent(step)) failClosed('error', codeOf(failure));
    }
  }

  /** After a lost connection the lease may still be this device's own. */
  async function obtainLease(): Promise<LiveScreenLease> {
    const known = own;
    try {
      return await gateway.acquireLease(session, newUuid());
    } catch (failure) {
      // The lease that is held may be this device's own from before. If renewing the known one
      // works, it is used; if not, the caller gets the first error, lease_held, and not that of
      // the renewal.
      if (!known || codeOf(failure) !== 'lease_held') throw failure;
      return gateway.heartbeat(session, known).catch(() => {
        throw failure;
      });
    }
  }

  async function takeControl(): Promise<void> {
    const isBusy = ['acquiring', 'handing-back', 'connecting'].includes(store.get().phase);
    if (isDestroyed || !target || isBusy) return;
    version += 1;
    const step = version;
    set({ phase: 'acquiring', errorCode: null, stopReason: null, inputEnabled: false });
    // Only the input stops here. The watched picture stays up until a lease is obtained, so a
    // refusal can return to watching.
    transport?.setInputEnabled(false);
    try {
      const lease = await obtainLease();
      if (!isCurrent(step)) {
        // Nobody could give this one back any more, and the bots would stand still.
        gateway.releaseLease(session, lease).catch(() => {});
        return;
      }
      // Stored before connecting, so that the lease can still be given back if connect fails.
      own = lease;
      set({ lease: heldUntil(lease.expiresAt) });
      closeTransport();
      await connect(step, lease);
    } catch (failure) {
      if (!isCurrent(step)) return;
      const code = codeOf(failure);
      // Once the watching line was closed for the new one, nothing is left to show and the screen
      // is blocked. A refusal before that leaves the line open, and the code is shown while
      // watching.
      if (!transport || !store.get().transportReady) {
        failClosed(reasonOfCode(code, 'error'), code);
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

  /** Lets the bots go on; then the screen is watched again, unless its window closes. */
  async function handBack(reopen = true): Promise<void> {
    const lease = own;
    if (!lease || isDestroyed || store.get().phase === 'handing-back') return;
    version += 1;
    const step = version;
    set({ phase: 'handing-back', inputEnabled: false, errorCode: null });
    closeTransport();
    try {
      await gateway.releaseLease(session, lease);
      if (!isCurrent(step)) return;
      own = null;
      set({ lease: { owner: 'agent', agentState: 'active', expiresAt: null } });
      if (reopen) await open();
    } catch (failure) {
      if (!isCurrent(step)) return;
      const code = codeOf(failure);
      // After a network failure the lease is kept, so giving back can be tried again; after
      // lease_expired, for one, there is nothing left to release.
      if (endedCodes.includes(code)) own = null;
      failClosed(reasonOfCode(code, 'error'), code);
    }
  }

  function tick(): void {
    const isControlled = store.get().phase === 'controlled';
    if (isControlled && own && own.expiresAt <= now()) failClosed('expired');
  }

  async function heartbeat(): Promise<void> {
    // A lease that has already run out is stopped first and not renewed.
    tick();
    if (!own || store.get().phase !== 'controlled') return;
    // Takes the version without raising it, as a renewal must not cancel another step. If a step
    // came in between, the renewed lease is dropped.
    const step = version;
    try {
      const renewed = await gateway.heartbeat(session, own);
      if (!isCurrent(step) || store.get().phase !== 'controlled') return;
      own = renewed;
      set({ lease: heldUntil(renewed.expiresAt) });
    } catch (failure) {
      const code = codeOf(failure);
      // One failed renewal is enough to end control. A network failure gives disconnect,
      // lease_revoked gives revoked.
      if (isCurrent(step)) failClosed(reasonOfCode(code, 'disconnect'), code);
    }
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    open,
    takeControl,
    handBack,
    heartbeat,
    tick,
    failClosed,

    /** Where the screen is drawn. */
    setTarget(element: HTMLElement | null): void {
      target = element;
    },

    sendKey(keysym: number, code: string | null, isDown: boolean): void {
      // Keys are dropped without an error while input is not allowed, also between the end of the
      // lease and the next tick.
      if (canInput()) transport?.sendKey(keysym, code, isDown);
    },

    /** Around a point of the page, or the middle of the screen. */
    setZoom(zoom: number, x?: number, y?: number): void {
      if (store.get().transportReady) transport?.setZoom(zoom, x, y);
    },

    destroy(): void {
      // failClosed must run before the flag is set, since it does nothing afterwards. No release
      // is sent here, so the caller hands back first; a lease still being acquired is released
      // when it arrives.
      failClosed('closed');
      isDestroyed = true;
      target = null;
    },
  };
}
