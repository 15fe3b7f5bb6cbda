import { useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import type { EngineState } from '../../shell/engineState/types';
import {
  askEngine,
  type EngineHits,
  type Look,
  needsEngine,
  noHits,
  searchErrorText,
} from './askEngine';

const pauseMs = 180;

/** What the engine finds, asked once the typing pauses, and the way to read on. Only the newest
 * question gets its answer. */
export function useEngineHits(
  engine: EngineState,
  { query, filter, scope }: Look,
): { engineHits: EngineHits; readOn: () => Promise<void> } {
  const { language } = useI18n();
  const [hits, setHits] = useState(noHits);
  const running = useRef(new AbortController());
  // biome-ignore lint/correctness/useExhaustiveDependencies: names in the answer are in the user's language
  useEffect(() => {
    const look = { query, filter, scope };
    const isAsked = needsEngine(look);
    setHits((last) => (isAsked ? { ...last, hits: [], tookMs: null, next: undefined } : noHits));
    if (!isAsked) return;
    const call = new AbortController();
    running.current = call;
    const tell = (found: EngineHits) => !call.signal.aborted && setHits(found);
    const ask = () => {
      tell({ ...noHits, state: 'loading' });
      askEngine(engine.api, look, call.signal).then(tell, (error: unknown) =>
        tell({ ...noHits, state: 'error', error: searchErrorText(error) }),
      );
    };
    const timer = setTimeout(ask, scope ? 0 : pauseMs);
    return () => {
      clearTimeout(timer);
      call.abort();
    };
  }, [engine, query, filter, scope, language]);

  async function readOn(): Promise<void> {
    const { signal } = running.current;
    const found = await askEngine(engine.api, { query, filter, scope }, signal, hits.next);
    if (signal.aborted) return;
    setHits((last) => ({ ...last, hits: [...last.hits, ...found.hits], next: found.next }));
  }
  return { engineHits: hits, readOn };
}
