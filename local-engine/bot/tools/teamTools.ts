/*
 * Gives a bot tools to see how its workspace stands, to hand a task to another bot and to propose
 * a new one. For the last two, ask decides whether the user gets a card, and work holds what the
 * model is told afterwards. Handing over a task goes through delegate, which receives the function
 * that starts the other bot's turn. Errors thrown here say in plain words what was missing or went
 * wrong.
 */
import { foldText } from '../../../src/i18n/holdsText';
import { textIn } from '../../base/http/input';
import { cardWords } from '../../base/words/wording';
import type { Bot } from '../../homes/bots/bots';
import type { BotRequest } from '../../homes/bots/newBot';
import { isWorkingForOther } from '../../homes/routines/jobs';
import { inOneLine } from '../../homes/threads/oneLine';
import { isAtGuest } from '../../sharing/loan';
import type { ToolCall } from '../../wire';
import { askForCall, proposeCall, whoAllows } from '../asking/permission';
import { ranBefore } from '../asking/ranBefore';
import { describeHealth, describeWork } from '../turn/overview';
import type { Turn } from '../turn/turn';
import { delegate } from './delegate';
import { othersOf } from './elsewhere';
import { findOne } from './findNamed';
import type { OwnTool } from './tools';

const text = { type: 'string' } as const;

/**
 * An equal id or an equal folded name wins, and the first such bot is taken. Otherwise findOne
 * searches the names. Both ask and work look up the bot here from the same input, so that the card
 * and the task concern the same one.
 */
function findHelper(turn: Turn, wanted: string): Bot {
  const others = othersOf(turn);
  // Several may have the same name, and a model knows no other of them.
  const named = others.find(
    ({ id, settings }) => id === wanted || foldText(settings.name) === foldText(wanted),
  );
  return named ?? findOne(others, wanted, ({ settings }) => ({ name: settings.name }));
}

/** With these a bot knows how the others stand, and can bring in a new one. */
export const teamTools: OwnTool[] = [
  {
    name: 'list_bots',
    isReading: true,
    description:
      'Tells how this workspace stands: what each bot does and waits for, which routines come next or have failed, which models are connected, and what is used of the limits.',
    fields: {},
    needed: [],
    detail: () => 'Tolva',
    work: ({ w, threadId }) => `${describeWork(w, threadId)}\n\n${describeHealth(w)}`,
  },
  {
    name: 'coordinate_bots',
    // Whoever works for another bot does it alone, so that no two wait for each other.
    isReady: (w, turn) => othersOf(turn).length > 0 && !isWorkingForOther(w, turn.threadId),
    description:
      'Gives a task to another bot of this workspace, by its name, and brings back its answer. That bot knows nothing of this conversation, so write down all that it needs. The title says in a few words what it does.',
    fields: { bot: text, title: text, task: text },
    needed: ['bot', 'title', 'task'],
    detail: (input) => textIn(input, 'bot'),
    // Returns null where no card is needed: the bot is not a lent one, or a call like this ran
    // before.
    ask(turn, input, call) {
      const { w } = turn;
      const { id, settings } = findHelper(turn, textIn(input, 'bot'));
      // Title and task are left out of the comparison, so a further task for the same bot counts
      // as the same call. The bot is compared as the model wrote it, so "Anna" and "anna" count as
      // different.
      const isSame = (before: ToolCall) =>
        before.name === call.name && before.input.bot === input.bot;
      // What a lent bot is told, whoever lends it may read.
      if (!isAtGuest({ w, botId: id }) || ranBefore(turn, isSame)) return null;
      // The card shows the task in full, because that is what the lender may read. The key holds
      // the id, since several bots may share a name.
      const card = {
        ...cardWords(
          w,
          { text: 'Tell this to {name}, which is lent to you?', values: { name: settings.name } },
          textIn(input, 'task'),
        ),
        tool: call.name,
        allowKey: `task:${id}`,
      };
      return askForCall(turn, card, call);
    },
    work: async (turn, input) => {
      const { w } = turn;
      const request = textIn(input, 'task');
      // Checked before delegate is called, so an empty task never reaches another bot.
      if (!request) throw new Error('Say what the other bot is to do.');
      const helper = findHelper(turn, textIn(input, 'bot'));
      // Without a title the task itself serves as one, brought onto one line with a limit of 48.
      const title = inOneLine(textIn(input, 'title') || request, 48);
      const begin = (threadId: string) => w.turns.answer(w, helper.id, threadId, request);
      const { state, text } = await delegate(turn, { helper, title, request, begin });
      // The model gets a failure as an error with whatever text came back, so it cannot take that
      // text for a finished answer.
      if (state !== 'done') throw new Error(`${helper.settings.name} could not finish: ${text}`);
      // An empty answer is replaced by a sentence, so the model can tell that the work is done.
      return text || `${helper.settings.name} has finished without a word.`;
    },
  },
  {
    name: 'propose_team_setup',
    description:
      'Makes a new bot, once the user agrees. Ask first what it is for. The description tells it in full what it is to do and how.',
    fields: { name: text, description: text },
    needed: ['name', 'description'],
    detail: (input) => textIn(input, 'name'),
    ask: (turn, input, call) => {
      // Name and description are cut to 80 and 4000 characters here, and the card is built from
      // the cut values. So the user agrees to exactly what the request holds.
      const teamSetupRequest: BotRequest = {
        name: textIn(input, 'name').slice(0, 80),
        description: textIn(input, 'description').slice(0, 4000),
      };
      const { name, description } = teamSetupRequest;
      if (!name) throw new Error('A bot needs a name.');
      const allowKey = 'bot:create';
      // If something already allows new bots, the card has no question left to ask, so its title
      // reports the creation instead.
      const isDone = whoAllows(turn, allowKey) !== null;
      const text = isDone ? 'Created the bot “{name}”' : 'Create the bot “{name}”?';
      const card = {
        ...cardWords(turn.w, { text, values: { name } }, description),
        tool: 'propose_team_setup',
        allowKey,
        teamSetupRequest,
      };
      return proposeCall(turn, card, call);
    },
    // Makes no bot itself. It tells the model that the bot exists and which tool gives it work.
    work: (_, input) =>
      `The bot "${textIn(input, 'name')}" exists now. Give it tasks with coordinate_bots.`,
  },
];
