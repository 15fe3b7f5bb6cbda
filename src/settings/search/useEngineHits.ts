/*
 * Keeps the engine's hits in step with the search criteria. Each change of criteria clears the old
 * hits, waits for a pause, and then sends one request that carries its own abort signal. Loading
 * more reuses that signal and appends the next page to the hits already there.
 */
import { useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import type { EngineState } from '../../shell/engineState/types';
import {
  type EngineHits,
  fetchEngineHits,
  needsEngine,
  noHits,
  type SearchCriteria,
  searchErrorText,
} from './fetchEngineHits';

const TYPING_PAUSE_MS = 180;

/**
 * Searches in the engine after the user has paused typing. Ignores the results of earlier
 * searches.
 */
export function useEngineHits(
  engine: EngineState,
  { query, filter, scope }: SearchCriteria,
): { engineHits: EngineHits; loadMore: () => Promise<void> } {
  const { language } = useI18n();
  const [hits, setHits] = useState(noHits);
  // The ref starts with a controller that is not aborted, so `loadMore` has a signal to read even
  // before the first search.
  const currentRequest = useRef(new AbortController());
  // biome-ignore lint/correctness/useExhaustiveDependencies: the results contain names in the user's language
  useEffect(() => {
    const criteria = { query, filter, scope };
    const isSearching = needsEngine(criteria);
    // Hits of the old criteria disappear at once, but the state stays as it was until the pause
    // ends, so "loading" does not flash on each key.
    setHits((last) =>
      isSearching ? { ...last, hits: [], tookMs: null, next: undefined } : noHits,
    );
    if (!isSearching) return;
    const controller = new AbortController();
    currentRequest.current = controller;
    // Both outcomes pass through this check, so an aborted request changes nothing, whether it
    // resolves or rejects.
    const updateHits = (result: EngineHits) => !controller.signal.aborted && setHits(result);
    const search = () => {
      updateHits({ ...noHits, state: 'loading' });
      fetchEngineHits(engine.api, criteria, controller.signal).then(updateHits, (error: unknown) =>
        updateHits({ ...noHits, state: 'error', error: searchErrorText(error) }),
      );
    };
    const timer = setTimeout(search, scope ? 0 : TYPING_PAUSE_MS);
    return () => {
      clearTimeout(timer);
      controller.abort();
    };
  }, [engine, query, filter, scope, language]);

  async function loadMore(): Promise<void> {
    // Taken before the await: if the criteria change meanwhile, this signal is aborted and the
    // late page is not added to the new results.
    const { signal } = currentRequest.current;
    const result = await fetchEngineHits(engine.api, { query, filter, scope }, signal, hits.next);
    if (signal.aborted) return;
    // Appends to the latest state and stores the new `next`, from which the following call
    // continues.
    setHits((last) => ({ ...last, hits: [...last.hits, ...result.hits], next: result.next }));
  }
  return { engineHits: hits, loadMore };
}
