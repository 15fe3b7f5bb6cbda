/*
 * Fills the `botCatalog` store of `./catalog` from the engine. `loadBotCatalog` joins a running
 * request or starts one, and `take` decides what the answer does to the store. A reset moves
 * `generation` on, which cuts off requests that are still under way: their answers are dropped,
 * and their callers receive what the store holds by then.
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
import { type BotCatalog, botCatalog, type CatalogBot, emptyCatalog } from './catalog';

let generation = 0;
let loading: { generation: number; work: Promise<BotCatalog> } | null = null;

/** Changes with the account: what was asked for an earlier one is of no use any more. */
export const catalogGeneration = (): number => generation;

export function resetBotCatalog(): void {
  // Raised before the store is emptied, so whatever reacts to the empty store already sees the new
  // number.
  generation += 1;
  botCatalog.set(emptyCatalog);
}

function readBot(item: unknown): CatalogBot | null {
  const raw = asRecord(item);
  const catalogBotId = nonEmptyText(raw.catalog_bot_id);
  const title = nonEmptyText(raw.title);
  if (!catalogBotId || !title) return null;
  const modes = ['open', 'code_gated', 'hidden_link_only'] as const;
  const states = ['open', 'locked', 'pending_confirm', 'unlocked', 'active'] as const;
  // A missing or unknown mode becomes `code_gated` and such a status `locked`, so an unexpected
  // value never shows a bot as open.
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

const isPassing = (status: number) => [0, 408, 429].includes(status) || status >= 500;

/**
 * An answer with a usable list replaces the items. Without one, a catalogue that is already
 * available survives a status such as 429 or 500, but not a 403.
 */
function take({ ok, status, body }: EngineResponse): void {
  if (ok && isRecord(body) && body.ok !== false && Array.isArray(body.items)) {
    botCatalog.set({ probed: true, available: true, items: collect(body.items, readBot) });
  } else if (status === 401) resetBotCatalog();
  // A passing fault hides nothing that was there.
  else if (botCatalog.get().available && (ok || isPassing(status)))
    botCatalog.set({ probed: true });
  else botCatalog.set({ ...emptyCatalog, probed: true });
}

/** Reads the catalogue of the account anew; calls at the same time share one request. */
export function loadBotCatalog(): Promise<BotCatalog> {
  if (loading?.generation === generation) return loading.work;
  // Remembered for the comparison after the answer: if a reset moves the counter from 3 to 4
  // meanwhile, the answer for 3 is not applied.
  const own = generation;
  const work = fetchEngineJson('/api/bots/catalog').then((answer) => {
    if (loading?.work === work) loading = null;
    if (own === generation) take(answer);
    return botCatalog.get();
  });
  loading = { generation: own, work };
  return work;
}
