import type { Workspace } from '../context';
import type { CardRecord } from '../wire';
import { changeBot } from './bots';
import { type BotRequest, makeBot } from './newBot';
import { createRoutine, deleteRoutine } from './routines';
import { decideProposal } from './teamMemory';

/** A routine that a bot proposes, and its id once it exists. */
export interface RoutineRequest {
  name: string;
  prompt: string;
  schedule: Record<string, unknown>;
  enabled: boolean;
  routineId?: string;
}

const routineOf = (card: CardRecord) => card.routineRequest as RoutineRequest | undefined;
const newBotOf = (card: CardRecord) => card.teamSetupRequest as BotRequest | undefined;

/** Does what a card proposes. Gives the card's change with what it takes to go back. */
export function applyChange(w: Workspace, botId: string, card: CardRecord): Partial<CardRecord> {
  const newBot = newBotOf(card);
  if (newBot) {
    return { teamSetupRequest: { ...newBot, botId: makeBot(w, botId, newBot).id } };
  }
  const request = routineOf(card);
  if (card.teamMemoryRequest && card.requestId) decideProposal(w, card.requestId, 'accepted');
  if (!request) return {};
  const { name, prompt, schedule, enabled: isEnabled } = request;
  const routine = createRoutine(w, { botId, name, prompt, schedule, isEnabled });
  return { routineRequest: { ...request, routineId: routine.id } };
}

/** Drops what a card proposes, because the user does not want it. */
export function declineChange(w: Workspace, card: CardRecord): void {
  if (card.teamMemoryRequest && card.requestId) decideProposal(w, card.requestId, 'deleted');
}

export function revertChange(w: Workspace, card: CardRecord): void {
  const routineId = routineOf(card)?.routineId;
  if (routineId) deleteRoutine(w, routineId);
  // Somebody may have talked with it already, so it can be brought back.
  const newBotId = newBotOf(card)?.botId;
  if (newBotId) changeBot(w, newBotId, { hidden: true });
}
