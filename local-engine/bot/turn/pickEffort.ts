/*
 * Asks a helper model how much thought the newest user message needs and adds the answer to the
 * model choice of the turn. The checks come before the request, so a turn that needs no estimate
 * costs no call. Without a usable word in the reply, the choice is returned as it came.
 */
import { isRecord } from '../../base/http/input';
import { askHelperModel } from '../../integrations/models/helperModel';
import { findModel } from '../../integrations/models/providers';
import type { ModelSelection } from '../../wire';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { readBranch } from '../../workspaces/threads/threadContext';
import { shorten } from './shorten';
import type { Turn } from './turn';

const DEFAULT_TIMEOUT = 2000;

/**
 * Also covers a missing group of timeouts: the caller then passes `false`, which is no number.
 */
const numberOr = (value: unknown, usual: number) => (typeof value === 'number' ? value : usual);

/**
 * Lets the helper model, a small and fast one, choose the reasoning effort for a message, unless
 * the user has chosen it.
 */
export async function pickEffort(turn: Turn, choice: ModelSelection): Promise<ModelSelection> {
  const { w, threadId } = turn;
  const { jobs, timeouts } = readConfigGroup(w, 'decider');
  if (choice.effort || !isRecord(jobs) || jobs.turnEffort !== true) return choice;
  if (!findModel(w, choice)?.option.efforts) return choice;
  const question = readBranch(w, threadId).findLast(({ role }) => role === 'user');
  if (!question) return choice;
  const reply = await askHelperModel(w, {
    prompt: `How much thought does a good answer to this message need? Say one word: low, medium or high.\n\n<message>\n${shorten(withoutAttachmentTags(question.text), 4000)}\n</message>`,
    timeoutMs: numberOr(isRecord(timeouts) && timeouts.turnEffortMs, DEFAULT_TIMEOUT),
    turn,
  });
  // The first whole word counts: 'Medium, not high' gives `medium`, while 'highly' gives nothing.
  const [effort] = /\b(low|medium|high)\b/.exec(reply.toLowerCase()) ?? [];
  return effort ? { ...choice, effort } : choice;
}
