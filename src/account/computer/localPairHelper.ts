/*
 * Passes a pairing code to a helper program on the same computer, and names this computer by its
 * platform. The request is a bonus: nothing waits for it, and pairing goes on if no helper
 * answers.
 */
import { detectPlatform } from '../../shell/device/installer';

/** A helper program on this computer may listen here for the pairing code. */
const LOCAL_PAIR_HELPER = 'http://127.0.0.1:18942/tolva-local/pair-code';

export function thisComputerLabel(): string {
  const platform = detectPlatform();
  // A prefix test, so every platform value that begins with 'mac' gets the same label.
  if (platform.startsWith('mac')) return 'Mac';
  if (platform === 'windows') return 'Windows PC';
  return platform === 'linux' ? 'Linux PC' : 'Computer';
}

export function notifyLocalPairHelper(code: string, expiresAt: number): void {
  // expiresAt must be a valid time in milliseconds, because toISOString throws on an invalid date.
  const body = JSON.stringify({
    code,
    expires_at: new Date(expiresAt).toISOString(),
    device_label: thisComputerLabel(),
  });
  // Gives up after 1.5 seconds. The empty catch keeps a refused connection or a timeout from
  // surfacing as an unhandled rejection.
  fetch(LOCAL_PAIR_HELPER, {
    method: 'POST',
    mode: 'cors',
    credentials: 'omit',
    cache: 'no-store',
    referrerPolicy: 'no-referrer',
    headers: { 'content-type': 'application/json' },
    body,
    signal: AbortSignal.timeout(1500),
  }).catch(() => {});
}
