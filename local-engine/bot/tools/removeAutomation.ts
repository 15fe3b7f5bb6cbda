/*
 * Turns a name from the model into an approval card that removes one routine or webhook of the
 * bot. `askFirst` looks the name up through `makeRemovalCard` and proposes the card, so a failed
 * lookup throws before the user is asked. `run` deletes nothing itself: it takes the agreed card
 * and only reports how the removal ended.
 */
import { getText } from '../../base/http/input';
import { createCardText } from '../../base/texts/translatableText';
import { listWebhooks } from '../../workspaces/routines/webhooks';
import { proposeToolChange } from '../approvals/requestApproval';
import type { Turn } from '../turn/turn';
import type { BuiltInTool } from './builtInTools';
import { findByName, NoSingleMatch } from './findByName';
import { findOwnedByOtherBot } from './otherBots';
import { listRoutinesOfBot, makeRoutineChange } from './routineProposal';

/**
 * Narrower than a turn, so that `isUseful` can build one from a workspace and a bot id alone.
 */
type BotScope = Pick<Turn, 'w' | 'botId'>;

/** Lists the routines and webhooks of a bot, each with the card fields that remove it. */
const listAutomations = ({ w, botId }: BotScope) => [
  ...listRoutinesOfBot({ w, botId }).map((routine) => ({
    name: routine.name,
    prompt: routine.prompt,
    change: { routineRequest: { ...makeRoutineChange(routine, {}), isRemoved: true } },
  })),
  ...listWebhooks(w)
    .filter((webhook) => webhook.botId === botId)
    .map(({ id, name, prompt }) => ({ name, prompt, change: { webhookRequest: { id } } })),
];

/** Builds the approval card for removing a routine or webhook. */
export function makeRemovalCard(turn: BotScope, query: string) {
  // Takes the scope as a parameter so that `findOwnedByOtherBot` can repeat the same search for
  // other bots.
  const find = (scope: BotScope) =>
    findByName(listAutomations(scope), query, ({ name, prompt }) => ({ name, about: prompt }));
  const [one, ...others] = find(turn);
  if (!one)
    throw (
      findOwnedByOtherBot(turn, find) ??
      new NoSingleMatch(listAutomations(turn).map(({ name }) => name))
    );
  // If “report” matches both a routine and a webhook, the error names the two and no card is made.
  if (others.length > 0) throw new NoSingleMatch([one, ...others].map(({ name }) => name));
  // `one.change` adds either `routineRequest` or `webhookRequest`, while both kinds share one
  // `allowKey`.
  return {
    ...createCardText(turn.w, { text: 'Remove “{name}”', values: { name: one.name } }, one.prompt),
    tool: 'trigger',
    allowKey: 'trigger:remove',
    ...one.change,
  };
}

export const removeAutomationTool: BuiltInTool = {
  name: 'remove_automation',
  isLasting: () => true,
  isUseful: (w, { botId }) => listAutomations({ w, botId }).length > 0,
  description:
    'Removes a routine or a webhook of yours by its name or words of it, when the user asks for it. The user must agree.',
  parameters: { name: { type: 'string' } },
  required: ['name'],
  describeStep: (input) => getText(input, 'name'),
  askFirst: (turn, input, call) =>
    proposeToolChange(turn, makeRemovalCard(turn, getText(input, 'name')), call),
  run(_, __, agreed) {
    if (!agreed) throw new Error('The user has not agreed to this.');
    // An automation that was gone before the approval counts as success, not as an error.
    return agreed.isGone ? 'It had already been removed.' : 'It has been removed.';
  },
};
