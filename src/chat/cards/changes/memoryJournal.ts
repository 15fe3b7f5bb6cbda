/*
 * Requests a bot's memory journal and converts the raw reply into typed entries. Fields are read
 * one by one, so a missing or odd value does not reach callers unchecked.
 */
import type { ApiResult } from '../../../engine/callApi';
import { type ApiClient, callFeatureApi } from '../../../engine/endpoints/callFeatureApi';
import {
  asNumber,
  asRecord,
  asSentText,
  collect,
  nonEmptyText,
} from '../../../engine/records/coerce';

/** One change of a note in a bot's memory. */
export interface MemoryJournalEntry {
  id: string;
  at: number;
  path: string;
  threadId?: string;
  kind: string;
  canRevert: boolean;
  /** Why the engine cannot take it back. */
  why?: string;
}

function readEntry(value: unknown): MemoryJournalEntry | null {
  const raw = asRecord(value);
  const id = nonEmptyText(raw.id);
  // An entry without an id could not be addressed later, so it is given up as null.
  if (id === null) return null;
  return {
    id,
    at: asNumber(raw.at),
    path: asSentText(raw.path),
    threadId: nonEmptyText(raw.threadId) ?? undefined,
    kind: asSentText(raw.kind),
    canRevert: raw.canRevert === true,
    why: nonEmptyText(raw.revertUnavailableReason) ?? undefined,
  };
}

export const getMemoryJournal = (
  client: ApiClient,
  botId: string,
  limit = 50,
): Promise<ApiResult<MemoryJournalEntry[]>> => {
  // Keeps the count between 1 and 200: 0 becomes 1, and 500 becomes 200.
  const count = Math.min(200, Math.max(1, limit));
  const path = `/api/bots/${encodeURIComponent(botId)}/memory/journal?limit=${count}`;
  return callFeatureApi(client, path, {}, (body) => collect(body.entries, readEntry));
};
