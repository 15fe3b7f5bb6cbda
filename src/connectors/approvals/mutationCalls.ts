import { isC9IntentId } from '../../engine/approvalLinks';
import { currentFetch, getJsonNoStore, jsonInit } from '../../engine/callApi';
import { csrfHeader } from '../../engine/client/headers';
import { asRecord, nonEmptyText, type RawRecord } from '../../engine/records/coerce';
import { currentLanguage } from '../../i18n/translate';
import { type MutationIntent, parseMutationIntent } from './intent';
import { type MutationError, mutationErrorInfo } from './mutationError';

export const C9_MUTATIONS_API = '/api/tolva-connector-mint/mutations/';

type Outcome<Value> = { ok: true; value: Value } | { ok: false; error: MutationError };
export type MutationIntentResult = Outcome<MutationIntent>;
/** `wokeBot` false: the bot goes on only when the user writes to it. */
export type MutationDecisionResult = Outcome<RawRecord>;

const fail = (status: number, body?: unknown) => ({
  ok: false as const,
  error: mutationErrorInfo(status, nonEmptyText(asRecord(body).code) ?? undefined),
});

const isSuccess = (status: number) => status >= 200 && status < 300;

export async function fetchMutationIntent(
  intentId: string,
  fetcher = currentFetch,
): Promise<MutationIntentResult> {
  if (!isC9IntentId(intentId)) return fail(404);
  try {
    const { status, body } = await getJsonNoStore(fetcher, C9_MUTATIONS_API + intentId);
    if (!isSuccess(status)) return fail(status, body);
    const value = parseMutationIntent(body);
    return value ? { ok: true, value } : fail(404);
  } catch {
    return fail(0);
  }
}

export async function decideMutationIntent(
  intentId: string,
  decision: 'approve' | 'deny',
  fetcher = currentFetch,
): Promise<MutationDecisionResult> {
  if (!isC9IntentId(intentId)) return fail(404);
  const reason = decision === 'deny' ? { reason: 'user_denied' } : {};
  try {
    const response = await fetcher(`${C9_MUTATIONS_API}${intentId}/${decision}`, {
      ...jsonInit('POST', reason),
      credentials: 'include',
      cache: 'no-store',
      headers: {
        accept: 'application/json',
        'content-type': 'application/json',
        // The bot goes on in the language of the page.
        'accept-language': currentLanguage(),
        ...csrfHeader,
      },
    });
    const body: unknown = await response.json().catch(() => null);
    return response.ok ? { ok: true, value: asRecord(body) } : fail(response.status, body);
  } catch {
    return fail(0);
  }
}
