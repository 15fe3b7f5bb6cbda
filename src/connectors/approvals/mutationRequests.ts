import { isC9IntentId } from '../../engine/approvalLinks';
import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { csrfHeader } from '../../engine/client/headers';
import { asRecord, nonEmptyText, type RawRecord } from '../../engine/records/coerce';
import { type MutationIntent, parseMutationIntent } from './intent';
import { type MutationError, mutationErrorInfo } from './mutationError';

export const C9_MUTATIONS_API = '/api/tolva-connector-mint/mutations/';

type MutationResult<Value> = { ok: true; value: Value } | { ok: false; error: MutationError };
export type MutationIntentResult = MutationResult<MutationIntent>;
/**
 * The engine's response to a decision. If its field `wokeBot` is false, the bot continues only
 * after the user has written to it.
 */
export type MutationDecisionResult = MutationResult<RawRecord>;

const createFailure = (status: number, body?: unknown) => ({
  ok: false as const,
  error: mutationErrorInfo(status, nonEmptyText(asRecord(body).code) ?? undefined),
});

export async function fetchMutationIntent(intentId: string): Promise<MutationIntentResult> {
  if (!isC9IntentId(intentId)) return createFailure(404);
  const { ok, status, body } = await fetchEngineJson(C9_MUTATIONS_API + intentId);
  if (!ok) return createFailure(status, body);
  const value = parseMutationIntent(body);
  return value ? { ok: true, value } : createFailure(404);
}

export async function decideMutationIntent(
  intentId: string,
  decision: 'approve' | 'deny',
): Promise<MutationDecisionResult> {
  if (!isC9IntentId(intentId)) return createFailure(404);
  const reason = decision === 'deny' ? { reason: 'user_denied' } : {};
  const init = { ...jsonInit('POST', reason), headers: csrfHeader };
  const { ok, status, body } = await fetchEngineJson(
    `${C9_MUTATIONS_API}${intentId}/${decision}`,
    init,
  );
  return ok ? { ok, value: asRecord(body) } : createFailure(status, body);
}
