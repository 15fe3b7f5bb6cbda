/*
 * Turns the current selection into a link and passes it on as a `tolva:r19` page event, without
 * copying or opening anything here.
 */
import { emitPageEvent } from '../../engine/pageEvents';
import type { EngineState, Selection } from '../../shell/engineState/types';

/** Returns a link that opens this page with the thread. */
export function getThreadUrl(
  { origin, pathname }: Pick<Location, 'origin' | 'pathname'>,
  selection: Selection | null,
): string {
  // Built from origin and path alone, so a query or hash in the current address doesn't leak into
  // the link.
  const url = new URL(pathname, origin);
  if (selection?.botId) url.searchParams.set('bot', selection.botId);
  if (selection?.threadId) url.searchParams.set('thread', selection.threadId);
  return url.href;
}

export function shareThread(engine: EngineState): void {
  const { selection } = engine.get();
  const chatUrl = getThreadUrl(window.location, selection);
  emitPageEvent('tolva:r19', { view: 'share', botId: selection?.botId, chatUrl });
}
