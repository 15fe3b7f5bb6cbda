import { abortableDelay } from '../../engine/abortableDelay';
import { cloudOrigins } from '../../engine/client/addresses';
import { translate } from '../../i18n/translate';
import { revokeMacDevice } from '../macs/devicesClient';
import { deviceKindName } from './deviceCode';
import type { BridgeHostCredential, MacBridge } from './macBridge';
import {
  hasDevicePairing,
  pollBridgeDeviceFlow,
  pollPairingInApp,
  startBridgeDeviceFlow,
  startPairingInApp,
} from './pairingCalls';

const LONGEST_RUN_MS = 600_000;

export type PairingPurpose = 'connect' | 'handoff';

export interface ShownPairing {
  userCode: string;
  url: string;
  purpose: PairingPurpose;
}

/** The credential, or the word of an app that keeps it itself. */
export type BridgePairingResult =
  | { kind: 'token'; payload: BridgeHostCredential }
  | { kind: 'ipc'; ok: boolean; code: string | null };

interface PairingRun {
  bridge: MacBridge;
  purpose: PairingPurpose;
  label: string | null;
  disableStandaloneAutostart: boolean;
  signal: AbortSignal;
  onCode: (pairing: ShownPairing) => void;
  onError: (message: string) => void;
}

export function openVerification(url: string): void {
  try {
    window.open(url, '_blank', 'noopener,noreferrer');
  } catch {
    // The card offers the same page once more.
  }
}

const expiredText = () => translate('Код привязки истёк. Нажмите «Подключить» ещё раз.');

function startErrorText(error: string): string {
  if (error !== 'device_flow_unavailable') {
    return translate('Не удалось начать привязку. Проверьте связь и попробуйте ещё раз.');
  }
  const [cloud] = cloudOrigins();
  if (!cloud) return translate('Tolva Cloud пока не выдаёт коды привязки. Попробуйте позже.');
  return translate(
    'Tolva Cloud пока не выдаёт коды привязки. Попробуйте позже или подключите с {value0}',
    { value0: `${new URL(cloud).host}/pair-mac` },
  );
}

/** Nobody will use it, and its computer must not stay in the account's list. */
export async function dropCredential({ deviceId }: BridgeHostCredential): Promise<void> {
  if (deviceId) await revokeMacDevice(deviceId);
}

/** Gets a code, has the user confirm it, and waits for that. Null when nothing came of it. */
export async function runBridgePairing({
  bridge,
  purpose,
  signal,
  onCode,
  onError,
  ...run
}: PairingRun): Promise<BridgePairingResult | null> {
  const label = run.label ?? deviceKindName();
  const isInApp = hasDevicePairing(bridge);
  const start = await (isInApp ? startPairingInApp(bridge, label) : startBridgeDeviceFlow(label));
  if (signal.aborted) return null;
  if ('error' in start) {
    onError(startErrorText(start.error));
    return null;
  }

  const { deviceCode, userCode, verificationUrl: url, intervalMs, expiresAt } = start;
  onCode({ userCode, url, purpose });
  openVerification(url);
  const look = {
    deviceCode,
    mode: purpose,
    label,
    ...(purpose === 'handoff' && { disableStandaloneAutostart: run.disableStandaloneAutostart }),
  };
  const deadline = Math.min(expiresAt, Date.now() + LONGEST_RUN_MS);
  while (Date.now() < deadline) {
    await abortableDelay(intervalMs, signal);
    if (signal.aborted) return null;
    const answer = await (isInApp
      ? pollPairingInApp(bridge, look)
      : pollBridgeDeviceFlow(deviceCode));
    if (signal.aborted) {
      if (answer.state === 'done') void dropCredential(answer.payload);
      return null;
    }
    if (answer.state === 'approved') return { kind: 'ipc', ok: answer.ok, code: answer.code };
    if (answer.state === 'done') return { kind: 'token', payload: answer.payload };
    if (answer.state === 'error') {
      onError(
        answer.error === 'expired_token'
          ? expiredText()
          : translate('Привязку не подтвердили. Попробуйте ещё раз.'),
      );
      return null;
    }
  }
  onError(expiredText());
  return null;
}
