import { isRecord } from '../../base/http/input';
import { readGroup } from '../../homes/settings/storedConfig';
import { withoutTags } from '../../homes/threads/attachments';
import { readBranch } from '../../homes/threads/history';
import { askHelper } from '../../reach/models/helper';
import { findModel } from '../../reach/models/providers';
import type { ModelSelection } from '../../wire';
import { shorten } from './shorten';
import type { Turn } from './turn';

const USUAL_WAIT = 2000;

const numberOr = (value: unknown, usual: number) => (typeof value === 'number' ? value : usual);

/** Lets the helper say how much thought an answer needs, unless the user has said it. */
export async function pickEffort(turn: Turn, choice: ModelSelection): Promise<ModelSelection> {
  const { w, threadId } = turn;
  const { jobs, timeouts } = readGroup(w, 'decider');
  if (choice.effort || !isRecord(jobs) || jobs.turnEffort !== true) return choice;
  if (!findModel(w, choice)?.option.efforts) return choice;
  const question = readBranch(w, threadId).findLast(({ role }) => role === 'user');
  if (!question) return choice;
  const said = await askHelper(w, {
    prompt: `How much thought does a good answer to this message need? Say one word: low, medium or high.\n\n<message>\n${shorten(withoutTags(question.text), 4000)}\n</message>`,
    within: numberOr(isRecord(timeouts) && timeouts.turnEffortMs, USUAL_WAIT),
    turn,
  });
  const [effort] = /\b(low|medium|high)\b/.exec(said.toLowerCase()) ?? [];
  return effort ? { ...choice, effort } : choice;
}
