/*
 * Searches in two places for the same criteria and returns one set of sections. Local matches are
 * computed in the render from the engine state, while those of the engine arrive later through
 * `useEngineHits`. `showMore` feeds back into both: it may load another batch, and it raises the
 * press count that `joinResults` uses.
 */
import { useMemo, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import type { EngineState } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import type { SearchCriteria } from './fetchEngineHits';
import { joinResults, PAGE_SIZE } from './joinResults';
import { localSearchResults } from './localResults';
import { useBotFiles } from './useBotFiles';
import { useEngineHits } from './useEngineHits';

/** Combines the results of the page and of the engine for the search criteria. */
export function useSearchResults(engine: EngineState, criteria: SearchCriteria) {
  const { language } = useI18n();
  const bots = useStore(engine, (state) => state.bots);
  const archivedBots = useStore(engine, (state) => state.archivedBots);
  const selection = useStore(engine, (state) => state.selection);
  const files = useBotFiles(engine);
  const { engineHits, loadMore } = useEngineHits(engine, criteria);
  const [more, setMore] = useState({ criteria, presses: 0 });
  // The count holds for one criteria object. `useSearchCriteria` creates a new object on each
  // change, so after 2 presses a further keystroke brings the count back to 0.
  const presses = more.criteria === criteria ? more.presses : 0;
  const { query, filter, scope } = criteria;
  // biome-ignore lint/correctness/useExhaustiveDependencies: new `files` or another `language` change the results
  const local = useMemo(
    () => localSearchResults({ bots, selection, archivedBots }, query, filter, scope),
    [bots, archivedBots, selection, query, filter, scope, language, files],
  );
  // `joinResults` also gets this flag, because matches may remain in the engine when no loaded one
  // is hidden.
  const hasNext = engineHits.next !== undefined;
  const sections = useMemo(() => {
    const archived = new Set(archivedBots.map(({ id }) => id));
    const hits = engineHits.hits.map((hit) =>
      archived.has(hit.botId) ? { ...hit, isArchived: true } : hit,
    );
    return joinResults(local, hits, filter, { presses, hasNext });
  }, [local, archivedBots, engineHits.hits, filter, presses, hasNext]);

  async function showMore(): Promise<void> {
    // Loads more matches from the engine if fewer than a full page are left.
    if (hasNext && sections.hidden < PAGE_SIZE) await loadMore();
    // Raised after loading, so the longer list is drawn with the new hits. If loading rejects, the
    // count stays as it was.
    setMore({ criteria, presses: presses + 1 });
  }
  return { engineHits, sections, showMore };
}
