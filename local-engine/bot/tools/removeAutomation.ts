import { textIn } from '../../base/http/input';
import { cardWords } from '../../base/words/wording';
import { listWebhooks } from '../../homes/routines/webhooks';
import { proposeCall } from '../asking/permission';
import { changeOf, routinesOf } from '../practice/proposeRoutine';
import type { Turn } from '../turn/turn';
import { findElsewhere } from './elsewhere';
import { findNamed, Unclear } from './findNamed';
import type { OwnTool } from './tools';

type Place = Pick<Turn, 'w' | 'botId'>;

/** What wakes this bot, each with the change that takes it away. */
const listOwn = ({ w, botId }: Place) => [
  ...routinesOf({ w, botId }).map((routine) => ({
    name: routine.name,
    prompt: routine.prompt,
    change: { routineRequest: { ...changeOf(routine, {}), isRemoved: true } },
  })),
  ...listWebhooks(w)
    .filter((webhook) => webhook.botId === botId)
    .map(({ id, name, prompt }) => ({ name, prompt, change: { webhookRequest: { id } } })),
];

/** The card that takes a routine or a webhook away. */
export function removalCard(turn: Place, words: string) {
  const find = (place: Place) =>
    findNamed(listOwn(place), words, ({ name, prompt }) => ({ name, about: prompt }));
  const [one, ...others] = find(turn);
  if (!one) throw findElsewhere(turn, find) ?? new Unclear(listOwn(turn).map(({ name }) => name));
  if (others.length > 0) throw new Unclear([one, ...others].map(({ name }) => name));
  return {
    ...cardWords(turn.w, { text: 'Remove “{name}”', values: { name: one.name } }, one.prompt),
    tool: 'trigger',
    allowKey: 'trigger:remove',
    ...one.change,
  };
}

export const removeAutomationTool: OwnTool = {
  name: 'remove_automation',
  isReady: (w, { botId }) => listOwn({ w, botId }).length > 0,
  description:
    'Removes a routine or a webhook of yours by its name or words of it, when the user asks for it. The user must agree.',
  fields: { name: { type: 'string' } },
  needed: ['name'],
  detail: (input) => textIn(input, 'name'),
  ask: (turn, input, call) => proposeCall(turn, removalCard(turn, textIn(input, 'name')), call),
  work(_, __, agreed) {
    if (!agreed) throw new Error('The user has not agreed to this.');
    return 'It is removed.';
  },
};
