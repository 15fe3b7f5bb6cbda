import type { RequestCore } from '../../engine/client/requestCore';
import { tolvaSearch } from '../../engine/endpoints/search';
import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import type { SearchOptions } from '../../engine/records/workspaceTypes';
import { translate } from '../../i18n/translate';
import type { SearchEntry, SearchFilter } from './entries';
import type { BotScope } from './localResults';

const mostHits = 60;

export interface Look {
  query: string;
  filter: SearchFilter;
  scope: BotScope | null;
}

export interface EngineHits {
  state: 'idle' | 'loading' | 'ready' | 'error';
  hits: SearchEntry[];
  tookMs: number | null;
  error: string;
  /** Where the engine goes on, if it may find more messages. */
  next?: string;
}

export const noHits: EngineHits = { state: 'idle', hits: [], tookMs: null, error: '' };

interface Question {
  scopes: SearchOptions['scope'][];
  types: SearchEntry['type'][];
}

/** What the engine is asked for under a filter, and which of its hits count. */
const questions: Partial<Record<SearchFilter, Question>> = {
  all: { scopes: ['all'], types: ['thread', 'message', 'memory', 'skill'] },
  live: { scopes: ['threads'], types: ['thread'] },
  'no-cron': { scopes: ['threads'], types: ['thread'] },
  messages: { scopes: ['messages', 'memory'], types: ['message', 'memory', 'skill'] },
};

export const needsEngine = ({ query, filter }: Look): boolean =>
  query.trim() !== '' && questions[filter] !== undefined;

/** With the `next` of an earlier answer, what comes behind it. */
export async function askEngine(
  client: RequestCore,
  { query, filter, scope }: Look,
  signal: AbortSignal,
  after?: string,
): Promise<EngineHits> {
  const question = questions[filter];
  if (!question) return noHits;
  const { types } = question;
  const options = { excludeCron: true, limit: mostHits, after, ...(scope && { botId: scope.id }) };
  const pages = await Promise.all(
    (after ? ['messages'] : question.scopes).map((wanted) =>
      tolvaSearch(client, query.trim(), { ...options, scope: wanted }, signal),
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

/** A call whose own time ran out fails like one that was cancelled, and has its own text. */
export const searchErrorText = (error: unknown): string =>
  error instanceof EngineError && [503, 409].includes(error.status)
    ? translate('Индекс ещё готовится. Быстрые ссылки выше доступны.')
    : engineErrorText(error);
