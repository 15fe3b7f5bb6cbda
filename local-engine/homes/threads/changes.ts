import { foldText } from '../../../src/i18n/holdsText';
import type { Wording } from '../../base/words/wording';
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
  listRoutines,
  type Routine,
  type RoutineFields,
} from '../routines/routines';
import { removeWebhook, restoreWebhook } from '../routines/webhooks';
import { type ThreadRequest, tidyThread, untidyThread } from './tidyThread';

/** A routine that a bot proposes, and its id once it exists. */
export interface RoutineRequest {
  name: string;
  prompt: string;
  schedule: Record<string, unknown>;
  enabled: boolean;
  routineId?: string;
  /** How it was before, where a routine is changed and none is made. */
  earlier?: Pick<Routine, 'prompt' | 'schedule'> & Partial<Pick<Routine, 'isEnabled'>>;
  /** It goes away. */
  isRemoved?: boolean;
  /** What it was then. */
  removed?: RoutineFields;
}

const routineOf = (card: CardRecord) => card.routineRequest as RoutineRequest | undefined;
const webhookOf = (card: CardRecord) => card.webhookRequest as { id: string } | undefined;
const threadOf = (card: CardRecord) => card.threadRequest as ThreadRequest | undefined;
const newBotOf = (card: CardRecord) => card.teamSetupRequest as BotRequest | undefined;

/** Does what a card proposes. Gives the card's change with what it takes to go back. */
export function applyChange(w: Workspace, botId: string, card: CardRecord): Partial<CardRecord> {
  const newBot = newBotOf(card);
  if (newBot) {
    return { teamSetupRequest: { ...newBot, botId: makeBot(w, botId, newBot).id } };
  }
  const [request, webhook, thread] = [routineOf(card), webhookOf(card), threadOf(card)];
  if (webhook) removeWebhook(w, webhook.id);
  if (thread) return { threadRequest: tidyThread(w, thread) };
  if (card.teamMemoryRequest && card.requestId) decideProposal(w, card.requestId, 'accepted');
  if (!request) return {};
  const { name, prompt, schedule, enabled: isEnabled, routineId } = request;
  if (routineId && request.isRemoved) {
    const { botId, name, prompt, isEnabled, schedule } = findRoutine(w, routineId);
    deleteRoutine(w, routineId);
    const removed = { botId, name, prompt, isEnabled, schedule };
    return { routineRequest: { ...request, removed } };
  }
  if (routineId) {
    const known = findRoutine(w, routineId);
    // The card has named its next runs.
    changeRoutine(w, routineId, { prompt, schedule, isEnabled: true });
    const earlier = {
      prompt: known.prompt,
      schedule: known.schedule,
      isEnabled: known.isEnabled,
    };
    return { routineRequest: { ...request, earlier } };
  }
  const fields = { botId, name: freeName(w, botId, name), prompt, schedule, isEnabled };
  const routine = createRoutine(w, fields);
  return { routineRequest: { ...request, name: routine.name, routineId: routine.id } };
}

/** Bots and people speak of their routines by name, so that of a new one has to tell it apart. */
function freeName(w: Workspace, botId: string, name: string): string {
  const taken = new Set(
    listRoutines(w)
      .filter((routine) => routine.botId === botId)
      .map((routine) => foldText(routine.name)),
  );
  let free = name;
  for (let number = 2; taken.has(foldText(free)); number += 1) free = `${name} ${number}`;
  return free;
}

/** Drops what a card proposes, because the user does not want it. */
export function declineChange(w: Workspace, card: CardRecord): void {
  if (card.teamMemoryRequest && card.requestId) decideProposal(w, card.requestId, 'deleted');
}

function revertRoutine(w: Workspace, { routineId, earlier, removed }: RoutineRequest): string {
  if (removed) {
    createRoutine(w, removed, routineId);
    return 'It is there again.';
  }
  if (routineId && earlier) {
    changeRoutine(w, routineId, earlier);
    return 'It is as it was before.';
  }
  if (routineId) deleteRoutine(w, routineId);
  return 'It has been removed.';
}

/** Takes back what a card has done. Gives the words for what holds now. */
export function revertChange(w: Workspace, card: CardRecord): Wording {
  const [routine, webhook, thread] = [routineOf(card), webhookOf(card), threadOf(card)];
  const newBotId = newBotOf(card)?.botId;
  if (thread) return untidyThread(w, thread);
  if (routine) return { text: revertRoutine(w, routine) };
  if (webhook) {
    restoreWebhook(w, webhook.id);
    return { text: 'It is there again.' };
  }
  if (newBotId) {
    // Somebody may have talked with it already, so it can be brought back.
    changeBot(w, newBotId, { hidden: true });
    return { text: 'The bot is in the archive.' };
  }
  return { text: 'It is as it was before.' };
}
