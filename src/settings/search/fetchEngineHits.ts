import type { RequestCore } from '../../engine/client/requestCore';
import { tolvaSearch } from '../../engine/endpoints/search';
import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import type { SearchOptions } from '../../engine/records/workspaceTypes';
import { translate } from '../../i18n/translate';
import type { BotScope } from './localResults';
import type { SearchEntry, SearchFilter } from './searchEntries';

const MAX_HITS = 60;

export interface SearchCriteria {
  query: string;
  filter: SearchFilter;
  scope: BotScope | null;
}

export interface EngineHits {
  state: 'idle' | 'loading' | 'ready' | 'error';
  hits: SearchEntry[];
  tookMs: number | null;
  error: string;
  /** The cursor for the next page of messages, if there may be more. */
  next?: string;
}

export const noHits: EngineHits = { state: 'idle', hits: [], tookMs: null, error: '' };

interface EngineSearch {
  scopes: SearchOptions['scope'][];
  types: SearchEntry['type'][];
}

/** The scopes that the engine searches for each filter, and the result types to keep. */
const searchesByFilter: Partial<Record<SearchFilter, EngineSearch>> = {
  all: { scopes: ['all'], types: ['thread', 'message', 'memory', 'skill'] },
  live: { scopes: ['threads'], types: ['thread'] },
  'no-cron': { scopes: ['threads'], types: ['thread'] },
  messages: { scopes: ['messages', 'memory'], types: ['message', 'memory', 'skill'] },
};

export const needsEngine = ({ query, filter }: SearchCriteria): boolean =>
  query.trim() !== '' && searchesByFilter[filter] !== undefined;

/** Searches in the engine. `after` is the `next` cursor of an earlier result. */
export async function fetchEngineHits(
  client: RequestCore,
  { query, filter, scope }: SearchCriteria,
  signal: AbortSignal,
  after?: string,
): Promise<EngineHits> {
  const search = searchesByFilter[filter];
  if (!search) return noHits;
  const { types } = search;
  const options = { excludeCron: true, limit: MAX_HITS, after, ...(scope && { botId: scope.id }) };
  const pages = await Promise.all(
    (after ? ['messages'] : search.scopes).map((engineScope) =>
      tolvaSearch(client, query.trim(), { ...options, scope: engineScope }, signal),
    ),
  );
  const hits = pages
    .flatMap(({ results }) => results)
    .filter((hit) => !hit.isCron && types.includes(hit.type))
    .filter((hit) => !scope || hit.botId === scope.id);
  return {
    ...noHits,
    state: 'ready',
    hits,
    tookMs: Math.max(...pages.map(({ tookMs }) => tookMs)),
    next: pages.find(({ next }) => next)?.next,
  };
}

/**
 * Returns the error message for the user. The engine responds with 503 or 409 while its search
 * index is not ready.
 */
export const searchErrorText = (error: unknown): string =>
  error instanceof EngineError && [503, 409].includes(error.status)
    ? translate('Индекс ещё готовится. Быстрые ссылки выше доступны.')
    : engineErrorText(error);
