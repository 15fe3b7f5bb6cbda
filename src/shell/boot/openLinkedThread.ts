import { loadAfterFirstScreen } from '../../engine/loading/firstScreen';
import type { EngineState } from '../engineState/types';
import { linkedThread } from './threadLink';

/**
 * Opens the thread that the page's address names. Only needed if the page could not start with
 * it: old and archived threads are not in the bot list.
 */
export async function openLinkedThread(engine: EngineState): Promise<void> {
  const { thread } = linkedThread;
  linkedThread.thread = null;
  if (!thread || engine.get().selection?.threadId === thread.threadId) return;
  const { openThread } = await loadAfterFirstScreen(() => import('../screens/openThread'));
  await openThread(engine, thread.botId, thread.threadId);
}
