/*
 * Runs one pairing from the request for a code to its result. The user code goes to the card
 * through `onCode`, the confirmation page is opened, and a loop polls until there is a result, an
 * error, an abort or the deadline. Failures reach the caller as translated text through `onError`
 * together with a null result, whereas an abort gives null alone. The abort signal is checked
 * after each wait and each request, since the user may cancel during either.
 */
import { abortableDelay } from '../../engine/abortableDelay';
import { cloudOrigins } from '../../engine/client/addresses';
import { translate } from '../../i18n/translate';
import { revokeMacDevice } from '../macs/macDevicesApi';
import type { BridgeHostCredential, MacBridge } from './macBridge';
import {
  hasDevicePairing,
  pollBridgeDeviceFlow,
  pollPairingInApp,
  startBridgeDeviceFlow,
  startPairingInApp,
} from './pairingApi';
import { deviceKindName } from './pairingResponses';

const MAX_PAIRING_MS = 600_000;

export type PairingPurpose = 'connect' | 'handoff';

export interface ActivePairing {
  userCode: string;
  url: string;
  purpose: PairingPurpose;
}

/** Either the credential, or the status of an app that has stored the credential itself. */
export type BridgePairingResult =
  | { kind: 'token'; payload: BridgeHostCredential }
  | { kind: 'ipc'; ok: boolean; code: string | null };

interface PairingOptions {
  bridge: MacBridge;
  purpose: PairingPurpose;
  label: string | null;
  disableStandaloneAutostart: boolean;
  signal: AbortSignal;
  onCode: (pairing: ActivePairing) => void;
  onError: (message: string) => void;
}

export function openVerificationPage(url: string): void {
  try {
    window.open(url, '_blank', 'noopener,noreferrer');
  } catch {
    // If the window cannot be opened, the user can open the page with a button on the card.
  }
}

const expiredText = () => translate('Код привязки истёк. Нажмите «Подключить» ещё раз.');

/**
 * Only an unavailable service gets its own text; network and HTTP errors share the general one.
 * With a known cloud the text also names the page where the user can pair by hand.
 */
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

/** Revokes an unused credential, so that its computer does not stay in the account's list. */
export async function revokeCredential({ deviceId }: BridgeHostCredential): Promise<void> {
  // Without a device id there is nothing to address the revocation to, so nothing is sent.
  if (deviceId) await revokeMacDevice(deviceId);
}

/**
 * Requests a pairing code, opens the confirmation page and waits until the user confirms. Returns
 * null if the pairing fails or is cancelled.
 */
export async function runBridgePairing({
  bridge,
  purpose,
  signal,
  onCode,
  onError,
  ...options
}: PairingOptions): Promise<BridgePairingResult | null> {
  const label = options.label ?? deviceKindName();
  // Decided once, because the device code must be polled by the way that issued it.
  const isInApp = hasDevicePairing(bridge);
  const start = await (isInApp ? startPairingInApp(bridge, label) : startBridgeDeviceFlow(label));
  if (signal.aborted) return null;
  if ('error' in start) {
    onError(startErrorText(start.error));
    return null;
  }

  const { deviceCode, userCode, verificationUrl: url, intervalMs, expiresAt } = start;
  // The card gets the code before the page opens, so the user can compare the two.
  onCode({ userCode, url, purpose });
  openVerificationPage(url);
  const pollOptions = {
    deviceCode,
    mode: purpose,
    label,
    ...(purpose === 'handoff' && {
      disableStandaloneAutostart: options.disableStandaloneAutostart,
    }),
  };
  // The earlier time wins: a code valid for 900 seconds is polled for 600, one valid for 120
  // seconds only for 120.
  const deadline = Math.min(expiresAt, Date.now() + MAX_PAIRING_MS);
  while (Date.now() < deadline) {
    // The wait comes first, so the first poll follows one interval after the code is shown.
    await abortableDelay(intervalMs, signal);
    if (signal.aborted) return null;
    const response = await (isInApp
      ? pollPairingInApp(bridge, pollOptions)
      : pollBridgeDeviceFlow(deviceCode));
    // The user may have confirmed while this request was running. Only the "done" state carries a
    // credential to revoke; it is not awaited, so cancelling ends at once.
    if (signal.aborted) {
      if (response.state === 'done') void revokeCredential(response.payload);
      return null;
    }
    if (response.state === 'approved') return { kind: 'ipc', ok: response.ok, code: response.code };
    if (response.state === 'done') return { kind: 'token', payload: response.payload };
    if (response.state === 'error') {
      onError(
        response.error === 'expired_token'
          ? expiredText()
          : translate('Привязку не подтвердили. Попробуйте ещё раз.'),
      );
      return null;
    }
  }
  // Reached only when the deadline passes without a decision.
  onError(expiredText());
  return null;
}
