/*
 * Sends a change that the user has confirmed to an outside service, and sorts the answer into
 * done, refused or unknown. The bot is told the outcome in words, with the key blotted out of what
 * the service said.
 */
import { anySignal } from '../../base/anySignal';
import { patient } from '../../base/patience';
import type { Workspace } from '../../context';
import { IDEMPOTENCY_HEADER, type Mutation } from './mutations';
import { askOutside, type OutsideAnswer } from './outsideRequest';
import type { ServiceAccess } from './services';

const TAKES_AT_MOST = patient(60_000);
const MAX_TOLD = 8000;

export interface MutationOutcome {
  state: 'succeeded' | 'rejected_remote' | 'uncertain';
  /** What the bot is told. */
  outcome: string;
}

export const uncertain = (detail = ''): MutationOutcome => ({
  state: 'uncertain',
  outcome: `The user said yes, but nobody knows whether the service did it. Do not repeat it; ask the user to look there. ${detail}`,
});

/** Sends the confirmed request to the service, with the key that opens it. */
export async function sendMutation(
  w: Workspace,
  { method, params, idempotencyKey }: Mutation,
  { url, headers }: ServiceAccess,
): Promise<MutationOutcome> {
  const answer = await askOutside({
    method,
    url,
    headers: {
      accept: 'application/json',
      'content-type': 'application/json',
      [IDEMPOTENCY_HEADER]: idempotencyKey,
      ...headers,
    },
    body: params === undefined ? undefined : JSON.stringify(params),
    signal: anySignal(w.ending, AbortSignal.timeout(TAKES_AT_MOST)),
    mayStayInside: w.settings.isTest,
  });
  // Takes what follows the first space, so "Bearer abc" gives "abc". Without such a header the key
  // is undefined and `judge` replaces nothing.
  const [, key] = / (.+)$/.exec(headers.authorization ?? '') ?? [];
  return judge(answer, key);
}

/** What an answer says about whether the change was made. Some services repeat the key in it. */
export function judge(answer: OutsideAnswer, key?: string): MutationOutcome {
  // Silence may come after the service has acted, so it must not count as a failure that can be
  // repeated.
  if (answer.got === 'silence') return uncertain();
  if (answer.got === 'no connection') {
    const outcome = `The service could not be reached, so nothing was sent. ${answer.reason}`;
    return { state: 'rejected_remote', outcome };
  }
  const { status } = answer;
  // The key is replaced before the text is cut; the other way round, a key across the limit would
  // leave its first half standing.
  const said = (key ? answer.text.replaceAll(key, '•••') : answer.text).slice(0, MAX_TOLD);
  if (status >= 200 && status < 300) {
    return { state: 'succeeded', outcome: `The user said yes, and the service did it. ${said}` };
  }
  if (status >= 400 && status < 500) {
    return { state: 'rejected_remote', outcome: `The service refused it (${status}). ${said}` };
  }
  // What is left, such as a 302 or a 503, does not show whether the change was made.
  return uncertain(`It answered ${status}. ${said}`);
}
