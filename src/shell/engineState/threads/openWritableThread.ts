import type { EngineState } from '../types';
import { getMainThreadId } from './bots';

/**
 * Returns the id of a thread that accepts messages. If the open thread is read-only, this opens
 * the main thread of its bot, with the draft that is saved there.
 */
export function openWritableThread(engine: EngineState): string | undefined {
  const { selection, selectedBot, selectedTask } = engine.get();
  if (!selectedBot || !selectedTask?.importedFrom) return selection?.threadId;
  const main = getMainThreadId(selectedBot);
  engine.selectThread(selectedBot.id, main);
  return main;
}
