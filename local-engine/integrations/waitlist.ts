import { ApiError } from '../base/http/apiError';
import { scaleTimeout } from '../base/scaleTimeout';
import type { Workspace } from '../context';

export interface WaitlistRequest {
  email: string;
  planId: string;
  source: string;
}

/** Forwards a request for a paid plan to the operator. Nothing is stored here. */
export async function sendWaitlistRequest(
  { settings }: Workspace,
  request: WaitlistRequest,
): Promise<void> {
  if (!settings.waitlistUrl) {
    throw new ApiError(404, 'not_available', 'Requests for packages are not accepted here.');
  }
  const response = await fetch(settings.waitlistUrl, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(request),
    redirect: 'error',
    signal: AbortSignal.timeout(scaleTimeout(10_000)),
  }).catch(() => null);
  await response?.body?.cancel();
  if (response?.status === 429) throw new ApiError(429, 'rate_limited', 'Asked a moment ago.');
  if (!response?.ok) throw new ApiError(502, 'not_sent', 'The request could not be passed on.');
}
