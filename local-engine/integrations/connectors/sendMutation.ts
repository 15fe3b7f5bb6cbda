/*
 * Sends a change that the user has approved to a service and turns the answer into a state and a
 * text for the bot. What matters is whether the change may have happened: when the response does
 * not settle that, the outcome is `uncertain` and the bot is told not to repeat it.
 */
import { anySignal } from '../../base/anySignal';
import { scaleTimeout } from '../../base/scaleTimeout';
import type { Workspace } from '../../context';
import { IDEMPOTENCY_HEADER, type Mutation } from './mutations';
import { type OutgoingResult, sendOnce } from './outgoingRequest';
import type { ServiceAccess } from './serviceAccess';

const TIMEOUT_MS = scaleTimeout(60_000);
const MAX_RESPONSE_LENGTH = 8000;

export interface MutationOutcome {
  state: 'succeeded' | 'rejected_remote' | 'uncertain';
  /** Text for the bot that describes the result. */
  outcome: string;
}

export const uncertainOutcome = (detail = ''): MutationOutcome => ({
  state: 'uncertain',
  outcome: `The user said yes, but nobody knows whether the service did it. Do not repeat it; ask the user to look there. ${detail}`,
});

export async function sendMutation(
  w: Workspace,
  { method, params, idempotencyKey }: Mutation,
  { url, headers }: ServiceAccess,
): Promise<MutationOutcome> {
  // The headers of the service access come last, so they replace a default with the same name. The
  // request is aborted by the shutdown or by the timeout, whichever comes first.
  const result = await sendOnce({
    method,
    url,
    headers: {
      accept: 'application/json',
      'content-type': 'application/json',
      [IDEMPOTENCY_HEADER]: idempotencyKey,
      ...headers,
    },
    body: params === undefined ? undefined : JSON.stringify(params),
    signal: anySignal(w.shutdownSignal, AbortSignal.timeout(TIMEOUT_MS)),
    allowsPrivateNetwork: w.settings.isTest,
  });
  // Takes what follows the first space: `Bearer abc` gives `abc`. Without such a header the key is
  // undefined and nothing is masked.
  const [, key] = / (.+)$/.exec(headers.authorization ?? '') ?? [];
  return interpretResult(result, key);
}

/**
 * Derives from the response whether the change was made. Removes the key, because some services
 * repeat it in their response.
 */
export function interpretResult(result: OutgoingResult, key?: string): MutationOutcome {
  if (result.got === 'silence') return uncertainOutcome();
  if (result.got === 'no connection') {
    const outcome = `The service could not be reached, so nothing was sent. ${result.reason}`;
    return { state: 'rejected_remote', outcome };
  }
  const { status } = result;
  // The key is masked before the text is cut. Otherwise a key that crosses the limit would no
  // longer match, and its beginning would stay readable.
  const responseText = (key ? result.text.replaceAll(key, '•••') : result.text).slice(
    0,
    MAX_RESPONSE_LENGTH,
  );
  if (status >= 200 && status < 300) {
    return {
      state: 'succeeded',
      outcome: `The user said yes, and the service did it. ${responseText}`,
    };
  }
  if (status >= 400 && status < 500) {
    return {
      state: 'rejected_remote',
      outcome: `The service refused it (${status}). ${responseText}`,
    };
  }
  // Other statuses, such as 302 or 503, do not show whether the change was made.
  return uncertainOutcome(`It answered ${status}. ${responseText}`);
}
