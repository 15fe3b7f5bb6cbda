import { normalizeForSearch } from '../../../src/i18n/includesText';
import { createCardText, type TranslatableText } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import type { CardRecord } from '../../wire';
import { changeBot } from '../bots/bots';
import { createProposedBot, type ProposedBot } from '../bots/proposedBot';
import { decideProposal } from '../memory/teamMemory';
import {
  changeRoutine,
  copyRoutine,
  createRoutine,
  deleteRoutine,
  findRoutine,
  listRoutines,
  type Routine,
  type RoutineFields,
  requireRoutine,
  revertRoutine,
} from '../routines/routines';
import { listWebhooks, removeWebhook, restoreWebhook } from '../routines/webhooks';
import { applyThreadRequest, revertThreadRequest, type ThreadRequest } from './threadRequest';

/** A change to a routine that a bot proposes. `routineId` is set once the routine exists. */
export interface RoutineRequest {
  name: string;
  prompt: string;
  schedule: Record<string, unknown>;
  enabled: boolean;
  routineId?: string;
  /** The previous values, if the routine existed before. */
  earlier?: Pick<Routine, 'prompt' | 'schedule'> & Partial<Pick<Routine, 'isEnabled' | 'timeZone'>>;
  /** Whether the routine is to be deleted. */
  isRemoved?: boolean;
  /** The deleted routine, which an undo creates again. */
  removed?: RoutineFields;
  /** Whether the only time of the routine had passed when the user agreed. Nothing was changed. */
  isTooLate?: boolean;
}

const routineOf = (card: CardRecord) => card.routineRequest as RoutineRequest | undefined;
const webhookOf = (card: CardRecord) => card.webhookRequest as { id: string } | undefined;
const threadOf = (card: CardRecord) => card.threadRequest as ThreadRequest | undefined;
const newBotOf = (card: CardRecord) => card.teamSetupRequest as ProposedBot | undefined;

/** Says on a card why its change was not made. */
function describeUnchanged(w: Workspace, card: CardRecord, text: string) {
  const { head, lines } = card.words ?? { head: card.title, lines: [card.subtitle ?? ''] };
  return createCardText(w, head, ...lines, { text });
}

export const IS_GONE = 'This automation no longer exists, so nothing was changed.';
export const IS_TOO_LATE = 'This time has passed, so nothing was changed.';

/** Whether the routine or webhook that a card changes was deleted since the question. */
function isTargetGone(w: Workspace, card: CardRecord): boolean {
  const [routineId, webhook] = [routineOf(card)?.routineId, webhookOf(card)];
  if (webhook) return !listWebhooks(w).some(({ id }) => id === webhook.id);
  return routineId !== undefined && !findRoutine(w, routineId);
}

/** Does what a card proposes. Returns the fields of the card that are needed to undo it. */
export function applyCardChange(
  w: Workspace,
  botId: string,
  card: CardRecord,
): Partial<CardRecord> {
  const newBot = newBotOf(card);
  if (newBot) {
    return { teamSetupRequest: { ...newBot, botId: createProposedBot(w, botId, newBot).id } };
  }
  if (isTargetGone(w, card)) return { ...describeUnchanged(w, card, IS_GONE), isGone: true };
  const [request, webhook, thread] = [routineOf(card), webhookOf(card), threadOf(card)];
  if (webhook) removeWebhook(w, webhook.id);
  if (thread) return { threadRequest: applyThreadRequest(w, thread) };
  if (card.teamMemoryRequest && card.requestId) decideProposal(w, card.requestId, 'accepted');
  if (!request) return {};
  const { name, prompt, schedule, enabled: isEnabled, routineId } = request;
  if (routineId && request.isRemoved) {
    const { botId, name, prompt, isEnabled, schedule, timeZone } = requireRoutine(w, routineId);
    deleteRoutine(w, routineId);
    const removed = { botId, name, prompt, isEnabled, schedule, timeZone };
    return { routineRequest: { ...request, removed } };
  }
  if (schedule.type === 'once' && Number(schedule.at) <= w.clock.now()) {
    const cardText = describeUnchanged(w, card, IS_TOO_LATE);
    return { ...cardText, routineRequest: { ...request, isTooLate: true } };
  }
  if (routineId) {
    const known = requireRoutine(w, routineId);
    // The card has announced the next runs, so the routine must be enabled.
    changeRoutine(w, routineId, { prompt, schedule, isEnabled: true });
    const earlier = {
      prompt: known.prompt,
      schedule: known.schedule,
      isEnabled: known.isEnabled,
      timeZone: known.timeZone,
    };
    return { routineRequest: { ...request, earlier } };
  }
  const fields = { botId, name: createUniqueName(w, botId, name), prompt, schedule, isEnabled };
  const routine = createRoutine(w, fields);
  return { routineRequest: { ...request, name: routine.name, routineId: routine.id } };
}

/** Bots and users refer to routines by name, so each name must be unique. */
function createUniqueName(w: Workspace, botId: string, name: string): string {
  const taken = new Set(
    listRoutines(w)
      .filter((routine) => routine.botId === botId)
      .map((routine) => normalizeForSearch(routine.name)),
  );
  let uniqueName = name;
  for (let number = 2; taken.has(normalizeForSearch(uniqueName)); number += 1)
    uniqueName = `${name} ${number}`;
  return uniqueName;
}

/** Discards a proposal that the user has declined. */
export function declineCardChange(w: Workspace, card: CardRecord): void {
  if (card.teamMemoryRequest && card.requestId) decideProposal(w, card.requestId, 'deleted');
}

function undoRoutineChange(w: Workspace, request: RoutineRequest): string {
  const { routineId, earlier, removed, isTooLate } = request;
  if (removed) {
    copyRoutine(w, removed, routineId);
    return 'It has been restored.';
  }
  if (routineId && earlier) {
    revertRoutine(w, routineId, earlier);
    return 'It is back to how it was.';
  }
  if (isTooLate) return 'It is back to how it was.';
  if (routineId) deleteRoutine(w, routineId);
  return 'It has been removed.';
}

/** Undoes what a card has done. Returns a text that describes the current state. */
export function revertCardChange(w: Workspace, card: CardRecord): TranslatableText {
  const [routine, webhook, thread] = [routineOf(card), webhookOf(card), threadOf(card)];
  const newBotId = newBotOf(card)?.botId;
  if (thread) return revertThreadRequest(w, thread);
  if (routine) return { text: undoRoutineChange(w, routine) };
  if (webhook) {
    restoreWebhook(w, webhook.id);
    return { text: 'It has been restored.' };
  }
  if (newBotId) {
    // The user may have talked to the bot already, so it is archived and not deleted.
    changeBot(w, newBotId, { hidden: true });
    return { text: 'The bot is in the archive.' };
  }
  return { text: 'It is back to how it was.' };
}
