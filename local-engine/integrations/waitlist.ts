/*
 * Passes a waitlist request on as JSON to the address in the settings and turns a missing address
 * or a failed delivery into an `ApiError`.
 */
import { ApiError } from '../base/http/apiError';
import type { Workspace } from '../context';
import { sendToOperator } from './sendToOperator';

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
  const response = await sendToOperator(settings.waitlistUrl, JSON.stringify(request));
  // This must come before the general check, which would report a 429 as 502. Without a response,
  // only that later check applies.
  if (response?.status === 429) throw new ApiError(429, 'rate_limited', 'Asked a moment ago.');
  if (!response?.ok) throw new ApiError(502, 'not_sent', 'The request could not be passed on.');
}
