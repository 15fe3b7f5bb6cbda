import type { Workspace } from '../context';
import type { CardRecord } from '../wire';
import { createRoutine, deleteRoutine } from './routines';

/** A routine that a bot proposes, and its id once it exists. */
export interface RoutineRequest {
  name: string;
  prompt: string;
  schedule: Record<string, unknown>;
  enabled: boolean;
  routineId?: string;
}

const routineOf = (card: CardRecord) => card.routineRequest as RoutineRequest | undefined;

/** Does what a card proposes. Gives the card's change with what it takes to go back. */
export function applyChange(w: Workspace, botId: string, card: CardRecord): Partial<CardRecord> {
  const request = routineOf(card);
  if (!request) return {};
  const { name, prompt, schedule, enabled: isEnabled } = request;
  const routine = createRoutine(w, { botId, name, prompt, schedule, isEnabled });
  return { routineRequest: { ...request, routineId: routine.id } };
}

export function revertChange(w: Workspace, card: CardRecord): void {
  const routineId = routineOf(card)?.routineId;
  if (routineId) deleteRoutine(w, routineId);
}
