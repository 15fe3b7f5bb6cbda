/*
 * Turns untyped search responses into the typed pages and statistics that the client uses. A page
 * passes its raw entries through `collect`, and an entry for which the normalizer returns null
 * does not reach the results. Fields are read one by one, so anything that is not named here is
 * left behind.
 */
import {
  asCleanBody,
  asLabel,
  asNumber,
  asRecord,
  asTrue,
  collect,
  nonEmptyText,
  oneOf,
} from './coerce';
import { optionalId, optionalLabel } from './workspaceFields';
import type { SearchPage, SearchResult, SearchResultType, SearchStats } from './workspaceTypes';

/**
 * The type does not force this list to be complete, so a new `SearchResultType` has to be added
 * here too, or its entries are rejected.
 */
const resultTypes: SearchResultType[] = ['bot', 'thread', 'message', 'memory', 'skill'];

function normalizeSearchResult(value: unknown): SearchResult | null {
  const entry = asRecord(value);
  const id = nonEmptyText(entry.id);
  const roomId = optionalId(entry.roomId);
  // Only a room message may lack a bot: with a `roomId` the bot becomes '', without one it becomes
  // null and the entry is rejected below.
  const botId = nonEmptyText(entry.botId) ?? (roomId ? '' : null);
  const type = oneOf(entry.type, resultTypes);
  // Compares with null, because an empty `botId` is valid here and a truthiness test would drop
  // room messages.
  if (id === null || botId === null || type === undefined) return null;
  return {
    id,
    type,
    botId,
    botName: asLabel(entry.botName, roomId ? '' : 'Бот'),
    title: asLabel(entry.title, 'Результат'),
    snippet: asCleanBody(entry.snippet),
    threadId: optionalId(entry.threadId),
    threadTitle: optionalLabel(entry.threadTitle),
    roomId,
    messageId: optionalId(entry.messageId),
    memoryPath: optionalId(entry.memoryPath),
    role: oneOf(entry.role, ['bot', 'user']),
    isCron: asTrue(entry.isCron),
    isPinned: asTrue(entry.isPinned),
    isMainThread: asTrue(entry.isMainThread),
    ...(entry.isPutAway === true && { isPutAway: true }),
    source: 'fts',
    updatedAt: asNumber(entry.updatedAt),
    score: asNumber(entry.score),
  };
}

export function normalizeSearchPage(response: unknown): SearchPage {
  const body = asRecord(response);
  // Comes first because its length is the default total: five raw entries with two rejected give
  // 3.
  const results = collect(body.results, normalizeSearchResult);
  return {
    results,
    totalReturned: asNumber(body.totalReturned, results.length),
    tookMs: asNumber(body.tookMs),
    next: optionalId(body.next),
  };
}

export function normalizeSearchStats(response: unknown): SearchStats {
  const body = asRecord(response);
  const counts = asRecord(body.counts);
  return {
    counts: {
      bots: asNumber(counts.bots),
      threads: asNumber(counts.threads),
      cronThreads: asNumber(counts.cronThreads),
      humanThreads: asNumber(counts.humanThreads),
      messages: asNumber(counts.messages),
      memory: asNumber(counts.memory),
      total: asNumber(counts.total),
    },
    lastSyncedAt: asNumber(body.lastSyncedAt),
    lastSyncDurationMs: asNumber(body.lastSyncDurationMs),
    indexBytes: asNumber(body.indexBytes),
  };
}
