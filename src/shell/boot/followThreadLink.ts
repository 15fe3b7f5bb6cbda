import { loadLater } from '../../engine/loading/firstScreen';
import type { EngineState } from '../engineState/types';
import { linked } from './takeThreadLink';

/** The page could not begin with a chat that the list of bots does not hold: it is old, or put away. */
export async function followThreadLink(engine: EngineState): Promise<void> {
  const { thread } = linked;
  linked.thread = null;
  if (!thread || engine.get().selection?.threadId === thread.threadId) return;
  const { openThread } = await loadLater(() => import('../screens/openThread'));
  await openThread(engine, thread.botId, thread.threadId);
}
