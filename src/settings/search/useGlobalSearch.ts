/*
 * Combines what the page finds in its own data with what the engine finds. `useResults` computes
 * local results during render, while `useEngineHits` asks the engine after a pause, and
 * `joinResults` sorts both into capped sections. A change of query, filter or scope cancels the
 * running request, so old answers cannot replace newer ones. The statistics of the index are
 * loaded separately from the search.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { tolvaSearch, tolvaSearchStats } from '../../engine/endpoints/search';
import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import type { SearchOptions, SearchStats } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import type { EngineState } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { type SearchEntry, type SearchFilter, searchResultKey, searchResultScore } from './entries';
import { type BotScope, localSearchResults } from './localResults';
import { offeredIndex } from './offeredIndex';

const pauseMs = 180;
const mostHits = 60;

/**
 * `hits` and `tookMs` are filled only in the state "ready"; "loading" and "error" start from the
 * empty `idle` values.
 */
export interface EngineHits {
  state: 'idle' | 'loading' | 'ready' | 'error';
  hits: SearchEntry[];
  tookMs: number | null;
  error: string;
}

const idle: EngineHits = { state: 'idle', hits: [], tookMs: null, error: '' };

/**
 * These filters are answered from the page's data alone, so no request is sent for them.
 */
const withoutEngine: SearchFilter[] = ['waiting', 'settings', 'bots'];
/**
 * A filter without an entry here accepts threads, messages and memory, and asks the engine for
 * everything.
 */
const wantedTypes: Partial<Record<SearchFilter, SearchEntry['type'][]>> = {
  live: ['thread'],
  'no-cron': ['thread'],
  messages: ['message', 'memory'],
};

export const isAborted = (error: unknown): boolean =>
  error instanceof DOMException && error.name === 'AbortError';

/**
 * Runs one search and keeps only the hits that fit the filter. It rejects if any of its requests
 * fails, and the caller turns that into an error text.
 */
async function askEngine(
  { api }: Pick<EngineState, 'api'>,
  text: string,
  filter: SearchFilter,
  scope: BotScope | null,
  signal: AbortSignal,
): Promise<EngineHits> {
  const ask = (wanted: SearchOptions['scope']) =>
    tolvaSearch(
      api,
      text,
      { excludeCron: true, limit: mostHits, botId: scope?.id, scope: wanted },
      signal,
    );
  // Messages and memory are separate engine scopes, so this filter needs two parallel requests,
  // each with its own limit of 60. The other filters need one.
  const pages =
    filter === 'messages'
      ? await Promise.all([ask('messages'), ask('memory')])
      : [await ask(wantedTypes[filter] ? 'threads' : 'all')];
  // The answer is checked again for type, cron and bot, so a hit that does not fit is dropped even
  // if the engine returns it.
  const types = wantedTypes[filter] ?? ['thread', 'message', 'memory'];
  const hits = pages
    .flatMap(({ results }) => results)
    .filter((hit) => !hit.isCron && types.includes(hit.type))
    .filter((hit) => !scope || hit.botId === scope.id);
  // The requests run side by side, so the slowest one counts: 120 ms and 80 ms give 120.
  return { ...idle, state: 'ready', hits, tookMs: Math.max(...pages.map(({ tookMs }) => tookMs)) };
}

function useEngineHits(
  engine: EngineState,
  query: string,
  filter: SearchFilter,
  scope: BotScope | null,
): EngineHits {
  const { t } = useI18n();
  const [hits, setHits] = useState(idle);
  // The effect depends on the trimmed text, so a trailing space does not start a new search.
  const text = query.trim();
  const isAsked = text !== '' && !withoutEngine.includes(filter);
  useEffect(() => {
    setHits((last) => (isAsked ? { ...last, hits: [], tookMs: null } : idle));
    if (!isAsked) return;
    const call = new AbortController();
    // Keys pressed at 0, 100 and 200 ms lead to a single request at 380 ms, because each change
    // clears the timer before it. Within one bot the request goes out without a pause.
    const timer = setTimeout(
      () => {
        setHits({ ...idle, state: 'loading' });
        askEngine(engine, text, filter, scope, call.signal).then(
          (found) => !call.signal.aborted && setHits(found),
          (error: unknown) => {
            if (call.signal.aborted) return;
            // With status 503 or 409 the user is told that the index is still being prepared,
            // instead of seeing a general error.
            const isWarmingUp = error instanceof EngineError && [503, 409].includes(error.status);
            // The call's own time ran out: nothing else would end the waiting.
            const told = isAborted(error) ? new EngineError('timeout', 408, 'timeout') : error;
            const reason = isWarmingUp
              ? t('Индекс ещё готовится. Быстрые ссылки выше доступны.')
              : engineErrorText(told);
            setHits({ ...idle, state: 'error', error: reason });
          },
        );
      },
      scope ? 0 : pauseMs,
    );
    // Clearing the timer stops a request that has not started; the abort covers one that is
    // already running.
    return () => {
      clearTimeout(timer);
      call.abort();
    };
  }, [engine, text, filter, scope, isAsked, t]);
  return hits;
}

export interface SearchSections {
  bots: SearchEntry[];
  threads: SearchEntry[];
  content: SearchEntry[];
  settings: SearchEntry[];
}

/** Joins what the page and the engine have found, each hit once. */
export function joinResults(
  local: SearchEntry[],
  engineHits: SearchEntry[],
  filter: SearchFilter,
): SearchSections {
  // The page's own entry wins when the engine returns a hit with the same key.
  const known = new Set(local.map(searchResultKey));
  const further = engineHits.filter((hit) => !known.has(searchResultKey(hit)));
  const ofType = (list: SearchEntry[], ...types: SearchEntry['type'][]) =>
    list.filter(({ type }) => types.includes(type));
  const content = ofType(local, 'message', 'memory');
  // Threads are sorted before they are cut to 16, so a high-scoring engine hit can push out a
  // local one. Content shows at most 6 local and 12 engine hits, 18 in all, but under "waiting"
  // the local list is not cut, so no pending decision is hidden.
  return {
    bots: ofType(local, 'bot').slice(0, 8),
    threads: [...ofType(local, 'thread'), ...ofType(further, 'thread')]
      .sort((one, other) => searchResultScore(other) - searchResultScore(one))
      .slice(0, 16),
    content:
      filter === 'waiting'
        ? content
        : [...content.slice(0, 6), ...ofType(further, 'message', 'memory').slice(0, 12)],
    settings: ofType(local, 'setting').slice(0, filter === 'settings' ? 40 : 10),
  };
}

/** Everything that the search shows for what is typed. */
export function useResults(
  engine: EngineState,
  query: string,
  filter: SearchFilter,
  scope: BotScope | null,
) {
  const { t } = useI18n();
  const bots = useStore(engine, (state) => state.bots);
  const selection = useStore(engine, (state) => state.selection);
  const engineHits = useEngineHits(engine, query, filter, scope);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `t` changes with the language
  const local = useMemo(
    () => localSearchResults({ bots, selection }, query, filter, scope, offeredIndex()),
    [bots, selection, query, filter, scope, t],
  );
  // Going from "loading" to "error" keeps the same empty `hits` array, so the sections are not
  // joined again.
  const sections = useMemo(
    () => joinResults(local, engineHits.hits, filter),
    [local, engineHits.hits, filter],
  );
  return { engineHits, sections };
}

/** What the engine's index holds; null while it is not known, "error" when it cannot be told. */
export function useIndexStats(engine: EngineState): SearchStats | 'error' | null {
  const [stats, setStats] = useState<SearchStats | 'error' | null>(null);
  const latest = useRef(engine);
  // Runs once per mount. The abort on unmount also keeps a late answer from setting state.
  useEffect(() => {
    const call = new AbortController();
    tolvaSearchStats(latest.current.api, call.signal).then(
      (answer) => !call.signal.aborted && setStats(answer),
      () => !call.signal.aborted && setStats('error'),
    );
    return () => call.abort();
  }, []);
  return stats;
}
