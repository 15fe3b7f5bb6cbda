import { type ComposerState, setDraft } from '../../composer';
import { botOfThread } from '../../shell/engineState/bots';
import type { EngineState } from '../../shell/engineState/types';
import { draftKey, readDraft, writeDraft } from './drafts';

const writeDelayMs = 300;

/** Whose drafts these are: on a shared computer each person sees only his own. */
function accountOf(engine: EngineState): string {
  const { session } = engine.get();
  const label = session?.kind === 'session' ? session.label : '';
  return `${session?.kind ?? 'anon'}-${label}`;
}

/**
 * Keeps what is written in each thread on this device, and brings it back when the thread is
 * opened again. Returns the end of it.
 */
export function keepDrafts(engine: EngineState, composer: ComposerState): () => void {
  let openPlace = '';
  let { drafts } = composer.get();
  const pending = new Map<string, string>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const placeOf = (threadId: string): string | undefined => {
    const { allBots, selection } = engine.get();
    const isOpen = selection?.threadId === threadId;
    const botId = isOpen ? selection.botId : botOfThread(allBots, threadId)?.id;
    return botId && draftKey(accountOf(engine), `${botId}/${threadId}`);
  };

  const flush = () => {
    clearTimeout(timer);
    for (const [place, text] of pending) writeDraft(place, text);
    pending.clear();
  };

  const open = () => {
    const threadId = engine.get().selection?.threadId;
    const place = threadId && placeOf(threadId);
    if (!place || place === openPlace) return;
    flush();
    openPlace = place;
    const stored = composer.get().drafts[threadId] === undefined && readDraft(place);
    if (stored) setDraft(composer, threadId, stored);
  };

  const keep = () => {
    const before = drafts;
    ({ drafts } = composer.get());
    if (drafts === before) return;
    for (const [threadId, text] of Object.entries(drafts)) {
      const place = text !== before[threadId] && placeOf(threadId);
      if (place) pending.set(place, text);
    }
    clearTimeout(timer);
    // A sent or deleted text must not come back, whatever happens to the page now.
    if ([...pending.values()].some((text) => text.trim() === '')) flush();
    else timer = setTimeout(flush, writeDelayMs);
  };

  open();
  const stops = [engine.subscribe(open), composer.subscribe(keep)];
  window.addEventListener('pagehide', flush);
  return () => {
    flush();
    for (const stop of stops) stop();
    window.removeEventListener('pagehide', flush);
  };
}
