/*
 * Fetches the catalogue of private bots and writes it to the `botCatalog` store. Each reset raises
 * a generation counter, and a response is applied only if the counter has not moved since its
 * request began. Callers get the content of the store after the response, even if their own
 * response was dropped.
 */
import { type EngineResponse, fetchEngineJson } from '../../engine/client/engineFetch';
import {
  asRecord,
  asSentText,
  collect,
  isRecord,
  nonEmptyText,
  oneOf,
} from '../../engine/records/coerce';
import { type BotCatalog, botCatalog, type CatalogBot, emptyCatalog } from './botCatalog';

let generation = 0;
/**
 * The running request and its generation. After a reset they no longer match, so the next call
 * starts a new request beside the old one.
 */
let loading: { generation: number; work: Promise<BotCatalog> } | null = null;

/** A number that changes with the account. Responses from an earlier generation are ignored. */
export const catalogGeneration = (): number => generation;

export function resetBotCatalog(): void {
  generation += 1;
  botCatalog.set(emptyCatalog);
}

function parseBot(item: unknown): CatalogBot | null {
  const raw = asRecord(item);
  const catalogBotId = nonEmptyText(raw.catalog_bot_id);
  const title = nonEmptyText(raw.title);
  if (!catalogBotId || !title) return null;
  const modes = ['open', 'code_gated', 'hidden_link_only'] as const;
  const states = ['open', 'locked', 'pending_confirm', 'unlocked', 'active'] as const;
  // Unknown values fall back to the locked side: a bot with neither a known access mode nor a
  // known status counts as needing a code.
  return {
    catalogBotId,
    title,
    slug: asSentText(raw.slug),
    tagline: asSentText(raw.tagline),
    accessMode: oneOf(raw.access_mode, modes) ?? 'code_gated',
    provider: asSentText(raw.activation_provider),
    status: oneOf(raw.status, states) ?? 'locked',
    botId: nonEmptyText(raw.bot_id),
    grantId: nonEmptyText(raw.grant_id),
  };
}

const isTemporaryError = (status: number) => [0, 408, 429].includes(status) || status >= 500;

/**
 * With a catalogue loaded, a 503 keeps its items, while a 404 empties it and sets `available` to
 * false.
 */
function applyResponse({ ok, status, body }: EngineResponse): void {
  if (ok && isRecord(body) && body.ok !== false && Array.isArray(body.items)) {
    botCatalog.set({ probed: true, available: true, items: collect(body.items, parseBot) });
  } else if (status === 401) resetBotCatalog();
  // A temporary error does not remove the loaded catalogue.
  else if (botCatalog.get().available && (ok || isTemporaryError(status)))
    botCatalog.set({ probed: true });
  else botCatalog.set({ ...emptyCatalog, probed: true });
}

/** Loads the catalogue of the account. Simultaneous calls share one request. */
export function loadBotCatalog(): Promise<BotCatalog> {
  if (loading?.generation === generation) return loading.work;
  const startGeneration = generation;
  const work = fetchEngineJson('/api/bots/catalog').then((response) => {
    // An older request may finish after a newer one has started. The comparison keeps it from
    // clearing the newer entry.
    if (loading?.work === work) loading = null;
    if (startGeneration === generation) applyResponse(response);
    return botCatalog.get();
  });
  loading = { generation: startGeneration, work };
  return work;
}
