import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import { translate } from '../../i18n/translate';
import { loadConnectedMacs, revokeMacDevice } from '../macs/devicesClient';
import { enableBridgeFully, switchPause } from './bridgeActions';
import {
  bridgePhase,
  type DesktopBridgeStatus,
  normalizeTcc,
  type TccState,
  tccReady,
} from './bridgeStatus';
import {
  type BridgeCardState,
  bridgeCardPhase,
  type HandoffOutcome,
  handoffError,
  readOutcome,
} from './cardState';
import type { BridgeHostCredential, MacBridge } from './macBridge';
import { dropCredential, type PairingPurpose, runBridgePairing } from './runBridgePairing';
import { orNull, useDesktopBridge } from './useDesktopBridge';

const LOOK_AT_PERMISSIONS_EVERY = 1500;
const idle: BridgeCardState = { kind: 'idle' };

/** Goes on when the card is closed, as the page that confirms the code promises. */
let current: AbortController | null = null;

async function keepCredential(app: MacBridge, credential: BridgeHostCredential): Promise<void> {
  try {
    await app.saveCredential(credential);
  } catch (failure) {
    await dropCredential(credential);
    throw failure;
  }
}

/** Links this computer, takes it over from the older app, pauses and unlinks it. */
export function useBridgeCard() {
  const hook = useDesktopBridge();
  const { bridge, status, setOptimistic, refresh } = hook;
  const [card, setCard] = useState<BridgeCardState>(idle);
  const [tcc, setTcc] = useState<TccState>(() => normalizeTcc(null));
  const [stopsAutostart, setStopsAutostart] = useState(true);
  const [busy, setBusy] = useState<PairingPurpose | 'unlink' | null>(null);

  const readTcc = useCallback(async () => {
    const state = normalizeTcc(await orNull(() => bridge?.checkTcc()));
    setTcc(state);
    return tccReady(state);
  }, [bridge]);

  useEffect(() => {
    if (bridge) void readTcc();
  }, [bridge, readTcc]);

  /** Does the work and shows what came of it, unless the user has cancelled it. */
  async function act(
    name: PairingPurpose,
    failed: BridgeCardState,
    work: (app: MacBridge, signal: AbortSignal) => Promise<BridgeCardState | null>,
  ): Promise<void> {
    if (!bridge) return;
    current?.abort();
    const run = new AbortController();
    current = run;
    setBusy(name);
    const next = await work(bridge, run.signal).catch(() => failed);
    if (run.signal.aborted) return;
    if (next) setCard(next);
    setBusy(null);
  }

  /** Null when nothing came of it; the card then says why. */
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
    void loadConnectedMacs(true);
    await refresh();
    return idle;
  }

  const connect = () => {
    const message = translate('Не удалось подключить компьютер. Попробуйте ещё раз.');
    return act('connect', { kind: 'error', message, retry: 'connect' }, async (app, signal) => {
      if (!(await readTcc())) return { kind: 'tcc' };
      const result = await pair(app, 'connect', signal);
      if (!result) return null;
      if (result.kind === 'token') await keepCredential(app, result.payload);
      return finish(app);
    });
  };

  const connectOnceAllowed = useEffectEvent(() => {
    setCard(idle);
    void connect();
  });
  const isWaitingForTcc = card.kind === 'tcc';
  useEffect(() => {
    if (!isWaitingForTcc) return;
    let isWaiting = true;
    const timer = setInterval(async () => {
      if (!(await readTcc()) || !isWaiting) return;
      isWaiting = false;
      connectOnceAllowed();
    }, LOOK_AT_PERMISSIONS_EVERY);
    return () => {
      isWaiting = false;
      clearInterval(timer);
    };
  }, [isWaitingForTcc, readTcc]);

  /** The app has paired by itself; the older one may hold this computer all the same. */
  async function checkTakeover({ ok, code }: HandoffOutcome): Promise<HandoffOutcome> {
    const now = await refresh();
    const isHeld = now !== null && bridgePhase(now) === 'conflict';
    if (ok && !isHeld) return { ok, code };
    return { ok: false, code: code ?? (isHeld ? 'legacy_bridge_still_running' : null) };
  }

  const takeOver = () =>
    act('handoff', handoffError(null), async (app, signal) => {
      const wanted = { disableStandaloneAutostart: stopsAutostart };
      let outcome = readOutcome(await app.handoffFromStandalone?.(wanted));
      const needsPairing = outcome.code === 'pairing_required_before_handoff';
      const pairing = needsPairing ? await pair(app, 'handoff', signal) : null;
      if (needsPairing && !pairing) return null;
      setCard({ kind: 'switching' });
      if (pairing?.kind === 'ipc') outcome = await checkTakeover(pairing);
      if (pairing?.kind === 'token') {
        const { payload } = pairing;
        outcome = readOutcome(await app.handoffFromStandalone?.({ ...wanted, ...payload }));
      }
      if (outcome.ok) return finish(app);
      await refresh();
      return handoffError(outcome.code);
    });

  /** Shows the new value at once, and then what the app has made of it. */
  async function change(fields: Partial<DesktopBridgeStatus>, save: () => unknown) {
    setOptimistic(fields);
    await orNull(save);
    await refresh();
    setOptimistic(null);
  }

  async function unlink(): Promise<void> {
    const deviceId = status?.deviceId;
    if (!bridge || !deviceId) return;
    setBusy('unlink');
    try {
      await bridge.pause('user_unlink');
      const { ok } = await revokeMacDevice(deviceId);
      if (!ok) throw new Error('not_revoked');
    } catch {
      const message = translate('Не удалось отвязать компьютер. Попробуйте ещё раз.');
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
    togglePause: () => switchPause(hook, status !== null && bridgePhase(status) === 'paused'),
    setView: (viewEnabled: boolean) =>
      change({ viewEnabled }, () => bridge?.setPermissions({ viewEnabled })),
    setControl: (controlEnabled: boolean) =>
      change({ controlEnabled }, () => bridge?.setPermissions({ controlEnabled })),
    setAwake: (keepAwake: boolean) => change({ keepAwake }, () => bridge?.setKeepAwake(keepAwake)),
    cancel() {
      current?.abort();
      setCard(idle);
      setBusy(null);
    },
    retry() {
      const isConnect = card.kind === 'error' && card.retry === 'connect';
      setCard(idle);
      return isConnect ? connect() : takeOver();
    },
    close: () => setCard(idle),
  };
}

export type BridgeCard = ReturnType<typeof useBridgeCard>;
