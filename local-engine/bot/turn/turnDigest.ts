import { listTurnChanges } from '../../homes/memory/memoryJournal';
import type { MessageParts } from '../../wire';
import type { Turn } from './turn';

/** What a turn has changed in the notes of its bot, for the user to see and take back. */
export function digestOf(turn: Turn): MessageParts | null {
  const { w, id: turnId, botId, threadId, startedAt } = turn;
  const memory = listTurnChanges(w, { botId, threadId, since: startedAt });
  if (memory.length === 0) return null;
  const at = w.clock.now();
  const durationMs = Math.max(at - startedAt, 1);
  return { kind: 'digest', digest: { durationMs, memory, at, threadId, turnId } };
}
