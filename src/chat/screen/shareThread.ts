import { emitPageEvent } from '../../engine/pageEvents';
import type { EngineState, Selection } from '../../shell/engineState/types';

/** The address that opens this page on a thread. */
export function threadAddress(
  { origin, pathname }: Pick<Location, 'origin' | 'pathname'>,
  selection: Selection | null,
): string {
  const address = new URL(pathname, origin);
  if (selection?.botId) address.searchParams.set('bot', selection.botId);
  if (selection?.threadId) address.searchParams.set('thread', selection.threadId);
  return address.href;
}

export function shareThread(engine: EngineState): void {
  const { selection } = engine.get();
  const chatUrl = threadAddress(window.location, selection);
  emitPageEvent('tolva:r19', { view: 'share', botId: selection?.botId, chatUrl });
}
