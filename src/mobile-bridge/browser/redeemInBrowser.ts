import { type PairOutcome, sanitizePairingErrorCode } from '../pairing/redeem';

const refused = (code: unknown, otherwise: string): PairOutcome => ({
  ok: false,
  error: sanitizePairingErrorCode(code, otherwise),
});

/** Trades a one-time code for a session of this browser, which the server of the page keeps as a cookie. */
export async function redeemInBrowser(code: string): Promise<PairOutcome> {
  const payload = {
    code: code.trim(),
    label: 'Tolva Mobile',
    cookie: true,
    attemptId: crypto.randomUUID(),
  };
  try {
    const answer = await fetch('/api/auth/pair', {
      method: 'POST',
      headers: { 'content-type': 'application/json', accept: 'application/json' },
      credentials: 'include',
      redirect: 'error',
      body: JSON.stringify(payload),
    });
    if (answer.ok) return { ok: true };
    const body = await answer.json().catch(() => ({}));
    return refused(body?.code, `HTTP_${answer.status}`);
  } catch {
    return refused(null, 'ERR_PAIRING_FAILED');
  }
}
