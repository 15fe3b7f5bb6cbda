/*
 * Gives the model three tools for the team: one reads the state of the workspace, one hands a task
 * to another bot and waits for its answer, one proposes a new bot. A tool can have two stages:
 * askFirst returns a card for the user, or null when none is needed, and run does the work. Both
 * stages of a delegation look the other bot up through findTeammate, so a name leads to the same
 * choice in each as long as the list of bots is unchanged.
 */
import { normalizeForSearch } from '../../../src/i18n/includesText';
import { getText } from '../../base/http/input';
import { createCardText } from '../../base/texts/translatableText';
import { isLentToGuest } from '../../sharing/loan';
import type { ToolCall } from '../../wire';
import type { Bot } from '../../workspaces/bots/bots';
import { isWorkingForOther } from '../../workspaces/bots/delegatedJobs';
import type { ProposedBot } from '../../workspaces/bots/proposedBot';
import { toSingleLine } from '../../workspaces/threads/toSingleLine';
import { hideVaultValues } from '../../workspaces/vault/secrets';
import { hasRunUnattended } from '../approvals/earlierRuns';
import {
  findCallApproval,
  proposeToolChange,
  requestCallApproval,
} from '../approvals/requestApproval';
import { noteAgreedAddresses } from '../browser/ownAddresses';
import { describeHealth, describeWork } from '../turn/describeHealth';
import type { Turn } from '../turn/turn';
import type { BuiltInTool } from './builtInTools';
import { delegate } from './delegate';
import { findOneByName } from './findByName';
import { listOtherBots } from './otherBots';

const text = { type: 'string' } as const;

/**
 * Tries an exact id or an equal name first and leaves the rest to findOneByName. Names are
 * compared after normalizeForSearch on both sides, so the model need not repeat the user's exact
 * spelling.
 */
function findTeammate(turn: Turn, nameOrId: string): Bot {
  const others = listOtherBots(turn);
  // If several bots have the same name, the first one is used: the model cannot distinguish them.
  const named = others.find(
    ({ id, settings }) =>
      id === nameOrId || normalizeForSearch(settings.name) === normalizeForSearch(nameOrId),
  );
  // Reached when no id or normalized name is equal. The looser search comes second so that it
  // cannot win over an exact match.
  return named ?? findOneByName(others, nameOrId, ({ settings }) => ({ name: settings.name }));
}

/** Tools to see what the other bots do, give them tasks and create new ones. */
export const teamTools: BuiltInTool[] = [
  {
    name: 'list_bots',
    isReading: true,
    description:
      'Shows the state of this workspace: what each bot is doing and waiting for, which routines come next or have failed, which models are connected, and how much of the limits is used.',
    parameters: {},
    required: [],
    describeStep: () => 'Tolva',
    run: ({ w, threadId }) => `${describeWork(w, threadId)}\n\n${describeHealth(w)}`,
  },
  {
    name: 'coordinate_bots',
    isLasting: () => true,
    // A bot that works on a delegated task cannot delegate further, so that no two bots wait for
    // each other.
    isReady: (w, turn) => listOtherBots(turn).length > 0 && !isWorkingForOther(w, turn.threadId),
    description:
      'Gives a task to another bot of this workspace, by its name, and brings back its answer. That bot knows nothing of this conversation, so write down all that it needs. The title says in a few words what it does.',
    parameters: { bot: text, title: text, task: text },
    required: ['bot', 'title', 'task'],
    describeStep: (input) => getText(input, 'bot'),
    // Returns null, and so lets the task go without a card, for a bot that is not lent to this
    // user. For a lent bot the card shows the whole task, because that text is what its lender may
    // get to read.
    askFirst(turn, input, call) {
      const { w } = turn;
      const { id, settings } = findTeammate(turn, getText(input, 'bot'));
      // Two calls count as the same by the bot as the model wrote it, not by the task. A call that
      // gives the id therefore does not match an earlier one that gave the name.
      const isSame = (before: ToolCall) =>
        before.name === call.name && before.input.bot === input.bot;
      // The lender of a bot may be able to read its conversations, so the user has to approve the
      // task.
      if (!isLentToGuest({ w, botId: id }) || hasRunUnattended(turn, isSame)) return null;
      // The allow key holds the id and not the name, so it still fits after the bot is renamed and
      // does not pass to another bot that takes the name.
      const card = {
        ...createCardText(
          w,
          {
            text: 'Send this to the bot “{name}”, which is on loan to you?',
            values: { name: settings.name },
          },
          getText(input, 'task'),
        ),
        tool: call.name,
        allowKey: `task:${id}`,
      };
      return requestCallApproval(turn, card, call);
    },
    // Checks the task before looking for the bot, then lets delegate start the work through begin.
    // The helper gets the full request; the shortened title is a separate value.
    run: async (turn, input) => {
      const { w } = turn;
      const request = getText(input, 'task');
      if (!request) throw new Error('Say what the other bot should do.');
      const helper = findTeammate(turn, getText(input, 'bot'));
      // Without a title, the request itself serves as one. Vault values are hidden before the text
      // is cut to 48: cut first, half of a value could remain at the end and no longer be
      // recognized.
      const title = toSingleLine(hideVaultValues(w, getText(input, 'title') || request), 48);
      const begin = (threadId: string) => w.turns.answer(w, helper.id, threadId, request);
      const task = { helper, title, request, start: begin };
      const { state, text, storeAnswer } = await delegate(turn, task);
      const { name } = helper.settings;
      // The answer is stored here because the error leaves the method without a result, and
      // storeBelow could not carry it. On success the caller gets storeAnswer instead and decides
      // when to call it.
      if (state !== 'done') {
        storeAnswer();
        throw new Error(`${name} could not finish: ${text}`);
      }
      return {
        text: text || `${name} has finished without an answer.`,
        storeBelow: storeAnswer,
      };
    },
  },
  {
    name: 'propose_team_setup',
    isLasting: () => true,
    description:
      'Makes a new bot, once the user agrees. Ask first what it is for. The description tells it fully what to do and how.',
    parameters: { name: text, description: text },
    required: ['name', 'description'],
    describeStep: (input) => getText(input, 'name'),
    askFirst: (turn, input, call) => {
      // Name and description are cut to 80 and 4000 characters before the card is made, so the
      // user sees the same values that the proposal carries.
      const teamSetupRequest: ProposedBot = {
        name: getText(input, 'name').slice(0, 80),
        description: getText(input, 'description').slice(0, 4000),
      };
      const { name, description } = teamSetupRequest;
      if (!name) throw new Error('A bot needs a name.');
      const allowKey = 'bot:create';
      // The same card serves before and after the approval: once one is found for this call, the
      // title changes from a question to a statement.
      const isDone = findCallApproval(turn, allowKey, call) !== null;
      const text = isDone ? 'Created the bot “{name}”' : 'Create the bot “{name}”?';
      const card = {
        ...createCardText(turn.w, { text, values: { name } }, description),
        tool: 'propose_team_setup',
        allowKey,
        teamSetupRequest,
      };
      return proposeToolChange(turn, card, call);
    },
    // Does not create the bot. It passes the agreed input to noteAgreedAddresses and tells the
    // model how to go on, so it must not run before the proposal is accepted.
    run: async ({ w }, input) => {
      await noteAgreedAddresses(w, input);
      return `The bot "${getText(input, 'name')}" exists now. Give it tasks with coordinate_bots.`;
    },
  },
];
