import type { EngineState } from '../types';
import { mainThreadOf } from './bots';

/** Gives the thread that takes what is to be written. Where the open one can only be read, the main
 * one of its bot opens, with the draft that stands there. */
export function openWritable(engine: EngineState): string | undefined {
  const { selection, selectedBot, selectedTask } = engine.get();
  if (!selectedBot || !selectedTask?.importedFrom) return selection?.threadId;
  const main = mainThreadOf(selectedBot);
  engine.selectThread(selectedBot.id, main);
  return main;
}
