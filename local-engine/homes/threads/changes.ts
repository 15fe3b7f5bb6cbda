import type { Workspace } from '../../context';
import type { CardRecord } from '../../wire';
import { changeBot } from '../bots/bots';
import { type BotRequest, makeBot } from '../bots/newBot';
import { decideProposal } from '../memory/teamMemory';
import {
  changeRoutine,
  createRoutine,
  deleteRoutine,
  findRoutine,
  type Routine,
} from '../routines/routines';

/** A routine that a bot proposes, and its id once it exists. */
export interface RoutineRequest {
  name: string;
  prompt: string;
  schedule: Record<string, unknown>;
  enabled: boolean;
  routineId?: string;
  /** How it was before, where a routine is changed and none is made. */
  earlier?: Pick<Routine, 'prompt' | 'schedule'>;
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
  const { name, prompt, schedule, enabled: isEnabled, routineId } = request;
  if (routineId) {
    const known = findRoutine(w, routineId);
    changeRoutine(w, routineId, { prompt, schedule });
    const earlier = { prompt: known.prompt, schedule: known.schedule };
    return { routineRequest: { ...request, earlier } };
  }
  const routine = createRoutine(w, { botId, name, prompt, schedule, isEnabled });
  return { routineRequest: { ...request, routineId: routine.id } };
}

/** Drops what a card proposes, because the user does not want it. */
export function declineChange(w: Workspace, card: CardRecord): void {
  if (card.teamMemoryRequest && card.requestId) decideProposal(w, card.requestId, 'deleted');
}

export function revertChange(w: Workspace, card: CardRecord): void {
  const { routineId, earlier } = routineOf(card) ?? {};
  if (routineId && earlier) changeRoutine(w, routineId, earlier);
  else if (routineId) deleteRoutine(w, routineId);
  // Somebody may have talked with it already, so it can be brought back.
  const newBotId = newBotOf(card)?.botId;
  if (newBotId) changeBot(w, newBotId, { hidden: true });
}
