/*
 * Recognises a few typed requests to the main bot and answers them without a model. findWish picks
 * the script of the first matching pattern, and most scripts pass through withTool, so a bot
 * without the matching tool declines. Creating a bot takes two stages: the script only shows a
 * form, and makeWishedBot acts later on the values the person sent.
 */
import { phrase } from '../../base/words/language';
import { makeBot } from '../../homes/bots/newBot';
import { withoutTags } from '../../homes/threads/attachments';
import type { WidgetRecord } from '../../wire';
import { offerSummary } from '../asking/cards';
import { describeHealth, describeWork } from '../turn/overview';
import type { Answer, Script, Turn } from '../turn/turn';
import { withTool } from './withTool';

/**
 * Runs the work as a recorded step of the turn and passes its text on, so the look-up shows as a
 * tool step.
 */
const lookAround = (turn: Turn, work: () => string): Promise<string> =>
  turn.steps.run({ name: 'list_bots', detail: 'Tolva', work });

/**
 * Marks the form as the one for a new bot; the form below carries it as its ref.
 */
export const NEW_BOT = 'new-bot';

const newBotForm: Script = async () => ({
  text: 'Gladly. Tell me what it is for, and it appears in your list at once:',
  widget: {
    rev: 1,
    root: {
      type: 'form',
      ref: NEW_BOT,
      title: 'A new bot',
      children: [
        { type: 'input', name: 'name', label: 'Its name' },
        { type: 'textarea', name: 'job', label: 'What it should do for you' },
        { type: 'button', label: 'Create the bot', submit: true },
      ],
    },
  },
});

/** Makes the bot that the form asks for. */
export function makeWishedBot({ w, botId }: Turn, { settled }: WidgetRecord): Answer {
  const values = (settled?.values ?? {}) as Record<string, unknown>;
  // The field names must equal those of the form's inputs. A missing field reads as '', so an
  // unsettled form still gives usable strings.
  const read = (field: string) => String(values[field] ?? '').trim();
  // Trimming comes before the cut, so blanks do not use up the 80 characters. A name of blanks
  // only becomes the translated "New bot".
  const name = read('name').slice(0, 80) || phrase(w, 'New bot');
  makeBot(w, botId, { name, description: read('job').slice(0, 4000) });
  const text =
    'Done: **{name}** stands in your list of bots and knows its task. Open it there and say hello. For real answers it needs a model: you connect one under “AI & Models”.';
  return { text: phrase(w, text, { name }) };
}

/** What the main bot offers as its first buttons, however a person puts it. */
const wishes: [RegExp, Script][] = [
  [
    /\bwhat (are|do) my bots do(ing)?\b|чем .*занят\S* .*бот/i,
    withTool('list_bots', async (turn) => ({
      text: await lookAround(turn, () => describeWork(turn.w, turn.threadId)),
    })),
  ],
  [
    /\bcheck (the |my )?(errors|limits|subscriptions)\b|проверь\S* .*(ошибк|лимит|подписк)/i,
    withTool('list_bots', async (turn) => ({
      text: await lookAround(turn, () => describeHealth(turn.w)),
    })),
  ],
  [
    /\b(create|make) (me )?a (new )?bot\b|созда\S* .*бота(?!\p{L})/iu,
    withTool('propose_team_setup', newBotForm),
  ],
  [/\b(set up|plan) a morning routine\b|настро\S* утренн\S+ рутин/i, offerSummary],
];

export function findWish(text: string): Script | undefined {
  // Tags are removed first so that their content cannot trigger a wish. The order of the list
  // decides when several patterns fit.
  const words = withoutTags(text);
  return wishes.find(([pattern]) => pattern.test(words))?.[1];
}
