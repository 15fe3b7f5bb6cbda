/*
 * Posts a one-time pairing code to the page's own server. A refusal or a network error comes back
 * as a failed outcome instead of an exception.
 */
import { type PairOutcome, sanitizePairingErrorCode } from '../pairing/redeemPairingCode';

const createFailure = (code: unknown, fallback: string): PairOutcome => ({
  ok: false,
  error: sanitizePairingErrorCode(code, fallback),
});

/** Exchanges a one-time code for a session cookie of the page's server. */
export async function redeemInBrowser(code: string): Promise<PairOutcome> {
  const payload = {
    code: code.trim(),
    label: 'Tolva Mobile',
    cookie: true,
    attemptId: crypto.randomUUID(),
  };
  try {
    const response = await fetch('/api/auth/pair', {
      method: 'POST',
      headers: { 'content-type': 'application/json', accept: 'application/json' },
      credentials: 'include',
      redirect: 'error',
      body: JSON.stringify(payload),
    });
    if (response.ok) return { ok: true };
    // A body that isn't JSON becomes an empty object, so a 502 with an HTML page passes no code
    // and offers HTTP_502 as the fallback.
    const body = await response.json().catch(() => ({}));
    return createFailure(body?.code, `HTTP_${response.status}`);
  } catch {
    return createFailure(null, 'ERR_PAIRING_FAILED');
  }
}
