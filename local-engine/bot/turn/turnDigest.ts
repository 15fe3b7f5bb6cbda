import type { MessageParts } from '../../wire';
import { listTurnChanges } from '../../workspaces/memory/memoryJournal';
import type { Turn } from './turn';

/**
 * Lists the changes of a turn to the notes of its bot, so that the user can see and undo them.
 * Returns null if there are none.
 */
export function makeTurnDigest(turn: Turn): MessageParts | null {
  const { w, id: turnId, botId, threadId, startedAt } = turn;
  const memory = listTurnChanges(w, { botId, threadId, since: startedAt });
  if (memory.length === 0) return null;
  const at = w.clock.now();
  const durationMs = Math.max(at - startedAt, 1);
  return { kind: 'digest', digest: { durationMs, memory, at, threadId, turnId } };
}
