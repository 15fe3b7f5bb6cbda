/*
 * Posts a wish as JSON to the address in the settings and turns each way this can fail into a
 * refusal that the page can show.
 */
import { Refusal } from '../base/http/refusal';
import { patient } from '../base/patience';
import type { Workspace } from '../context';

export interface Wish {
  email: string;
  planId: string;
  source: string;
}

/** Passes a request for a package on to those who answer it. It is nowhere kept. */
export async function sendWish({ settings }: Workspace, wish: Wish): Promise<void> {
  if (!settings.waitlistUrl) {
    throw new Refusal(404, 'not_available', 'Nobody takes requests for packages here.');
  }
  // A redirect, a timeout and a broken connection all reject, become null here and end as
  // `not_sent`.
  const answer = await fetch(settings.waitlistUrl, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(wish),
    redirect: 'error',
    signal: AbortSignal.timeout(patient(10_000)),
  }).catch(() => null);
  // The body is not read, so it is cancelled to free the connection, before any of the throws
  // below.
  await answer?.body?.cancel();
  if (answer?.status === 429) throw new Refusal(429, 'rate_limited', 'Asked a moment ago.');
  if (!answer?.ok) throw new Refusal(502, 'not_sent', 'The request could not be passed on.');
}
