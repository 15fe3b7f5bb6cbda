/*
 * Puts together what a search shows for one `look`: local matches from the engine state and hits
 * that the engine returns. `joinResults` merges both lists and limits them by the number of
 * presses on "show more". A press raises that number and, when too little is left, first reads
 * further hits.
 */
import { useMemo, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import type { EngineState } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import type { Look } from './askEngine';
import { joinResults, shownPerPress } from './joinResults';
import { localSearchResults } from './localResults';
import { useBotFiles } from './useBotFiles';
import { useEngineHits } from './useEngineHits';

/** Everything that the search shows for what is typed. */
export function useResults(engine: EngineState, look: Look) {
  const { language } = useI18n();
  const bots = useStore(engine, (state) => state.bots);
  const archivedBots = useStore(engine, (state) => state.archivedBots);
  const selection = useStore(engine, (state) => state.selection);
  const files = useBotFiles(engine);
  const { engineHits, readOn } = useEngineHits(engine, look);
  const [more, setMore] = useState({ look, presses: 0 });
  // Presses belong to the `look` object they were made with, compared by identity. Another object
  // starts at 0 in the same render, so no effect has to reset the count.
  const presses = more.look === look ? more.presses : 0;
  const { query, filter, scope } = look;
  // biome-ignore lint/correctness/useExhaustiveDependencies: files and titles in another language are found anew
  const local = useMemo(
    () => localSearchResults({ bots, selection, archivedBots }, query, filter, scope),
    [bots, archivedBots, selection, query, filter, scope, language, files],
  );
  const hasNext = engineHits.next !== undefined;
  const sections = useMemo(() => {
    // Hits of archived bots are marked on a copy, which leaves the objects in `engineHits`
    // unchanged.
    const archived = new Set(archivedBots.map(({ id }) => id));
    const hits = engineHits.hits.map((hit) =>
      archived.has(hit.botId) ? { ...hit, isArchived: true } : hit,
    );
    return joinResults(local, hits, filter, { presses, hasNext });
  }, [local, archivedBots, engineHits.hits, filter, presses, hasNext]);

  async function showMore(): Promise<void> {
    // What is known already lasts for this press, or the engine is asked for the rest.
    if (hasNext && sections.hidden < shownPerPress) await readOn();
    // This runs after the hits are read and stores the `look` of the press. If the user has typed
    // on meanwhile, the entry no longer matches and counts as 0.
    setMore({ look, presses: presses + 1 });
  }
  return { engineHits, sections, showMore };
}
