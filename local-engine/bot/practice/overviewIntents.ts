/*
 * Answers the suggested first messages of the main bot: what the bots are doing, whether anything
 * is wrong, a new bot and a morning routine. findOverviewHandler picks the handler by pattern.
 * Creating a bot takes two turns: one shows a form, and once that is settled createBotFromForm
 * reads its values.
 */
import { translate } from '../../base/texts/language';
import type { WidgetRecord } from '../../wire';
import { createProposedBot } from '../../workspaces/bots/proposedBot';
import { withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { describeHealth, describeWork } from '../turn/describeHealth';
import { formatAnswer } from '../turn/formatAnswer';
import type { Answer, Turn, TurnHandler } from '../turn/turn';
import { proposeMorningSummary } from './practiceCards';
import { withTool } from './withTool';

/**
 * Runs the work inside a visible step and passes its text on as the answer.
 */
const runOverviewStep = (turn: Turn, work: () => string): Promise<string> =>
  turn.steps.run({ name: 'list_bots', detail: 'Tolva', work });

/**
 * The form carries this as its ref, which lets other modules tell it from other forms.
 */
export const NEW_BOT_FORM = 'new-bot';

/**
 * The field names name and job have to match those read in createBotFromForm.
 */
const showNewBotForm: TurnHandler = async () => ({
  text: "Gladly. Tell me what it's for, and it will appear in your list right away:",
  widget: {
    rev: 1,
    root: {
      type: 'form',
      ref: NEW_BOT_FORM,
      title: 'A new bot',
      children: [
        { type: 'input', name: 'name', label: 'Its name' },
        { type: 'textarea', name: 'job', label: 'What it should do for you' },
        { type: 'button', label: 'Create the bot', submit: true },
      ],
    },
  },
});

export function createBotFromForm(turn: Turn, { settled }: WidgetRecord): Answer {
  const { w, botId } = turn;
  // A form without settled values is read as empty, which still creates a bot, with the default
  // name and no description.
  const values = (settled?.values ?? {}) as Record<string, unknown>;
  // Turns a missing field into an empty string, so that it never becomes the text “undefined”.
  const read = (field: string) => String(values[field] ?? '').trim();
  // Cut to 80 characters after trimming. A name of spaces only is empty by then and gets the
  // translated default.
  const name = read('name').slice(0, 80) || translate(w, 'New bot');
  createProposedBot(w, botId, { name, description: read('job').slice(0, 4000) });
  const text =
    'Done: **{name}** is now in your list of bots and knows its task. Open it there and say hello. It needs a model for real answers: you can connect one under “AI & Models”.';
  return { text: formatAnswer(turn, text, { name }) };
}

/** The suggested first messages of the main bot, in the many ways in which users type them. */
const overviewPatterns: [RegExp, TurnHandler][] = [
  [
    /\bwhat (are|do) my bots do(ing)?\b|чем .*занят\S* .*бот/i,
    withTool('list_bots', async (turn) => ({
      text: await runOverviewStep(turn, () => describeWork(turn.w, turn.threadId)),
    })),
  ],
  [
    /\bcheck (the |my )?(errors|limits|subscriptions)\b|проверь\S* .*(ошибк|лимит|подписк)/i,
    withTool('list_bots', async (turn) => ({
      text: await runOverviewStep(turn, () => describeHealth(turn.w)),
    })),
  ],
  [
    /\b(create|make) (me )?a (new )?bot\b|созда\S* .*бота(?!\p{L})/iu,
    withTool('propose_team_setup', showNewBotForm),
  ],
  [/\b(set up|plan) a morning routine\b|настро\S* утренн\S+ рутин/i, proposeMorningSummary],
];

export function findOverviewHandler(text: string): TurnHandler | undefined {
  const plainText = withoutAttachmentTags(text);
  // The first matching pattern wins. The patterns are not tied to the start of the message, and
  // they have no g flag, so test keeps no position from one message to the next.
  return overviewPatterns.find(([pattern]) => pattern.test(plainText))?.[1];
}
