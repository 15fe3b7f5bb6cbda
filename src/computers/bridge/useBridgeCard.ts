/*
 * Holds the state of the bridge card and performs its actions on the desktop app. Linking and
 * taking over both go through runPairingTask, which cancels the previous pairing, marks the card
 * busy and shows the state that the task returns. Linking first needs the system permissions;
 * while they are missing, a timer checks them and then starts again. The controller of the running
 * pairing lives outside the hook, so all cards share it, while the card state belongs to each
 * mount.
 */
import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import { translate } from '../../i18n/translate';
import { loadConnectedMacs, revokeMacDevice } from '../macs/macDevicesApi';
import { enableBridgeFully, pauseOrResume } from './bridgeActions';
import {
  type BridgeCardState,
  bridgeCardPhase,
  getHandoffErrorState,
  type HandoffOutcome,
  parseHandoffOutcome,
} from './bridgeCardState';
import {
  bridgePhase,
  type DesktopBridgeStatus,
  normalizeTcc,
  type TccState,
  tccReady,
} from './bridgeStatus';
import type { BridgeHostCredential, MacBridge } from './macBridge';
import { type PairingPurpose, revokeCredential, runBridgePairing } from './runBridgePairing';
import { resolveOrNull, useDesktopBridge } from './useDesktopBridge';

const PERMISSION_CHECK_INTERVAL_MS = 1500;
const idle: BridgeCardState = { kind: 'idle' };

/**
 * The running pairing. It continues when the card unmounts, because the confirmation page
 * promises that.
 */
let currentPairing: AbortController | null = null;

async function saveCredential(app: MacBridge, credential: BridgeHostCredential): Promise<void> {
  try {
    await app.saveCredential(credential);
  } catch (failure) {
    // A credential that the app could not store is of no use, so it is revoked. The error is
    // thrown again so that the task shows its failed state.
    await revokeCredential(credential);
    throw failure;
  }
}

/** The state and actions of the bridge card: link, take over, pause and unlink this computer. */
export function useBridgeCard() {
  const hook = useDesktopBridge();
  const { bridge, status, setOptimistic, refresh } = hook;
  const [card, setCard] = useState<BridgeCardState>(idle);
  const [tcc, setTcc] = useState<TccState>(() => normalizeTcc(null));
  const [stopsAutostart, setStopsAutostart] = useState(true);
  const [busy, setBusy] = useState<PairingPurpose | 'unlink' | null>(null);

  // Returns the readiness as well as storing it, because a new state is visible only after the
  // next render and callers decide at once.
  const readTcc = useCallback(async () => {
    const state = normalizeTcc(await resolveOrNull(() => bridge?.checkTcc()));
    setTcc(state);
    return tccReady(state);
  }, [bridge]);

  useEffect(() => {
    if (bridge) void readTcc();
  }, [bridge, readTcc]);

  /** Runs a pairing task and shows its result, unless the user has cancelled it. */
  async function runPairingTask(
    name: PairingPurpose,
    failed: BridgeCardState,
    work: (app: MacBridge, signal: AbortSignal) => Promise<BridgeCardState | null>,
  ): Promise<void> {
    if (!bridge) return;
    // Starting a new pairing ends the one before it, even one begun by a card that has since
    // unmounted.
    currentPairing?.abort();
    const run = new AbortController();
    currentPairing = run;
    setBusy(name);
    const next = await work(bridge, run.signal).catch(() => failed);
    // After an abort, the canceller or a newer task has already set the card and the busy mark, so
    // this run must not touch them.
    if (run.signal.aborted) return;
    // Null means that the card already shows the reason, set through `onError`.
    if (next) setCard(next);
    setBusy(null);
  }

  /** Returns null if the pairing fails. The card then shows the reason. */
  const pair = (app: MacBridge, purpose: PairingPurpose, signal: AbortSignal) =>
    runBridgePairing({
      bridge: app,
      purpose,
      label: status?.label ?? null,
      disableStandaloneAutostart: stopsAutostart,
      signal,
      onCode: (pairing) => setCard({ kind: 'pairing', ...pairing }),
      onError: (message) => setCard({ kind: 'error', message, retry: purpose }),
    });

  async function finish(app: MacBridge): Promise<BridgeCardState> {
    await enableBridgeFully(app);
    // The list of computers is reloaded in the background; only the status is awaited before the
    // card turns idle.
    void loadConnectedMacs(true);
    await refresh();
    return idle;
  }

  const connect = () => {
    const message = translate('Не удалось подключить компьютер. Попробуйте ещё раз.');
    return runPairingTask(
      'connect',
      { kind: 'error', message, retry: 'connect' },
      async (app, signal) => {
        // The permissions come before the code, so that no code runs out while the user is still
        // in the system settings. The returned state starts the timer below.
        if (!(await readTcc())) return { kind: 'tcc' };
        const result = await pair(app, 'connect', signal);
        if (!result) return null;
        // For a result of kind "ipc" the app has stored the credential itself.
        if (result.kind === 'token') await saveCredential(app, result.payload);
        return finish(app);
      },
    );
  };

  // As an effect event it sees the current props and state, so the timer need not restart when
  // `connect` changes with a render.
  const connectAfterPermissions = useEffectEvent(() => {
    setCard(idle);
    void connect();
  });
  const isWaitingForTcc = card.kind === 'tcc';
  useEffect(() => {
    if (!isWaitingForTcc) return;
    let isWaiting = true;
    const timer = setInterval(async () => {
      // A check may take longer than the interval, so several can be open at once. The flag is
      // read after the wait: the first success clears it, and later ones or those after an unmount
      // do nothing.
      if (!(await readTcc()) || !isWaiting) return;
      isWaiting = false;
      connectAfterPermissions();
    }, PERMISSION_CHECK_INTERVAL_MS);
    return () => {
      isWaiting = false;
      clearInterval(timer);
    };
  }, [isWaitingForTcc, readTcc]);

  /**
   * Checks whether the desktop app now controls this computer. After a successful pairing the
   * separate bridge app may still do so.
   */
  async function checkTakeover({ ok, code }: HandoffOutcome): Promise<HandoffOutcome> {
    // An unknown status does not count as a conflict. For example, `ok: true` with a conflict and
    // no code becomes `ok: false` with "legacy_bridge_still_running".
    const now = await refresh();
    const isHeld = now !== null && bridgePhase(now) === 'conflict';
    if (ok && !isHeld) return { ok, code };
    return { ok: false, code: code ?? (isHeld ? 'legacy_bridge_still_running' : null) };
  }

  const takeOver = () =>
    runPairingTask('handoff', getHandoffErrorState(null), async (app, signal) => {
      const options = { disableStandaloneAutostart: stopsAutostart };
      // The first attempt goes without a credential. Only if the app asks for a pairing does the
      // user have to confirm a code.
      let outcome = parseHandoffOutcome(await app.handoffFromStandalone?.(options));
      const needsPairing = outcome.code === 'pairing_required_before_handoff';
      const pairing = needsPairing ? await pair(app, 'handoff', signal) : null;
      if (needsPairing && !pairing) return null;
      setCard({ kind: 'switching' });
      // The app's own pairing includes the takeover, so its outcome is checked against the status.
      // With a token the handoff is called a second time, now with the credential.
      if (pairing?.kind === 'ipc') outcome = await checkTakeover(pairing);
      if (pairing?.kind === 'token') {
        const { payload } = pairing;
        outcome = parseHandoffOutcome(
          await app.handoffFromStandalone?.({ ...options, ...payload }),
        );
      }
      if (outcome.ok) return finish(app);
      // A failed takeover may still have changed something, so the status is loaded before the
      // error shows.
      await refresh();
      return getHandoffErrorState(outcome.code);
    });

  /** Shows the new value at once, saves it and then loads the actual status. */
  async function saveSetting(fields: Partial<DesktopBridgeStatus>, save: () => unknown) {
    // The optimistic value is removed only after the refresh; removing it earlier would briefly
    // show the old setting again.
    setOptimistic(fields);
    await resolveOrNull(save);
    await refresh();
    setOptimistic(null);
  }

  async function unlink(): Promise<void> {
    const deviceId = status?.deviceId;
    if (!bridge || !deviceId) return;
    setBusy('unlink');
    try {
      // The app is paused before the device is revoked. If pausing fails, the revocation is not
      // attempted.
      await bridge.pause('user_unlink');
      const { ok } = await revokeMacDevice(deviceId);
      // A refusal comes as a result, not as an exception; throwing leads it to the same message.
      if (!ok) throw new Error('not_revoked');
    } catch {
      const message = translate('Не удалось отвязать компьютер. Попробуйте ещё раз.');
      // There is no pairing to repeat here, hence no retry.
      setCard({ kind: 'error', message, retry: null });
    }
    void loadConnectedMacs(true);
    await refresh();
    setBusy(null);
  }

  return {
    bridge,
    status,
    card,
    phase: bridgeCardPhase(card, status),
    tcc,
    busy,
    stopsAutostart,
    setStopsAutostart,
    connect,
    takeOver,
    unlink,
    togglePause: () => pauseOrResume(hook, status !== null && bridgePhase(status) === 'paused'),
    setView: (viewEnabled: boolean) =>
      saveSetting({ viewEnabled }, () => bridge?.setPermissions({ viewEnabled })),
    setControl: (controlEnabled: boolean) =>
      saveSetting({ controlEnabled }, () => bridge?.setPermissions({ controlEnabled })),
    setAwake: (keepAwake: boolean) =>
      saveSetting({ keepAwake }, () => bridge?.setKeepAwake(keepAwake)),
    cancel() {
      // The aborted task skips its own updates, so the card and the busy mark must be reset here.
      currentPairing?.abort();
      setCard(idle);
      setBusy(null);
    },
    retry() {
      // `card` keeps its value from this render, so the reset below does not affect the choice.
      // Any purpose other than "connect" repeats the takeover.
      const isConnect = card.kind === 'error' && card.retry === 'connect';
      setCard(idle);
      return isConnect ? connect() : takeOver();
    },
    // Closing only resets the card; unlike `cancel`, it leaves a running pairing alone.
    close: () => setCard(idle),
  };
}

export type BridgeCard = ReturnType<typeof useBridgeCard>;
