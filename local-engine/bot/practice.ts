/*
 * Answers messages without a model, by the words found in them. `answerTo` tries a handover first,
 * then a request to continue, and then plays each word it finds in order. Results that fit
 * together are merged by `joinAnswers`; otherwise the earlier one is sent with `turn.say`, and the
 * last one is returned. Attachments and `plainAnswer` matter only when no word was found.
 */
import { attachmentsIn, withoutTags } from '../workspace/attachments';
import { findBot } from '../workspace/bots';
import { findThread } from '../workspace/threads';
import { handoverScript } from './handover';
import type { Answer, Script, Turn } from './turn';
import { words, wordsIn } from './words';

/**
 * Three items give "a, b and c", one item stays as it is, and none gives an empty string, which
 * `answerTo` relies on to choose its other sentence.
 */
const list = (items: string[]): string =>
  items.length < 2 ? items.join('') : `${items.slice(0, -1).join(', ')} and ${items.at(-1)}`;

const help = (): string => {
  const rows = words.map(({ word, about }) => `| **${word}** | ${about} |`).join('\n');
  return `I am a practice bot: I answer on this computer, without a model and without any outside service. Use one of these words in a message, or several at once:\n\n| Word | You get |\n| --- | --- |\n${rows}`;
};

const excerpt = (text: string): string => {
  const line = text.replace(/\s+/g, ' ').trim();
  // The ellipsis takes the 80th place, so 79 characters of a longer line remain at most.
  return line.length > 80 ? `${line.slice(0, 79).trimEnd()}…` : line;
};

/**
 * The Russian word has no `\b`, because that boundary knows only ASCII letters and would not match
 * around Cyrillic ones.
 */
export const asksForHelp = (text: string): boolean => /\bhelp\b|помощь/i.test(text);

/** What to say when no word asks for anything in particular. */
export function plainAnswer(text: string): string {
  if (/^\s*(hi|hello|hey|good (morning|evening|day)|привет|здравствуй)/i.test(text)) {
    return 'Hello! Good to see you. I am a practice bot, so I have no model behind me, but I can show you around. Write **help** to see what I know, or try **page** for a start.';
  }
  if (/\b(thanks|thank you)\b|спасибо/i.test(text)) {
    return 'You are welcome. I am here whenever you need me.';
  }
  if (asksForHelp(text)) return help();
  return `You wrote “${excerpt(text)}”. I keep that here, but I cannot think about it: I am a practice bot and answer on this computer, without a model or any outside service.\n\nWhat I can do is show you how everything works. Try **table**, **page** or **ask**, or write **help** for the whole list.`;
}

const thanksFor = (files: string[]): string =>
  `Thank you, ${list(files)} arrived. You find ${files.length > 1 ? 'them' : 'it'} in your message whenever you like. I am a practice bot and cannot look inside.`;

/** Two answers as one message, or nothing when both want the same place in it. */
export function joinAnswers(first: Answer, second: Answer): Answer | null {
  // Texts never collide, since they are put one below the other. Two answers that both have a
  // `card`, for example, do collide: the spread would silently drop the first card.
  const taken = Object.keys(first).filter((part) => part !== 'text' && part in second);
  if (taken.length > 0 || first.breaksOff || first.takes || second.takes) return null;
  return { ...first, ...second, text: `${first.text}\n\n${second.text}` };
}

const usesQuickModel = ({ w, botId, threadId }: Turn): boolean => {
  const own = findThread(w, threadId).settings.modelSelection;
  return (own ?? findBot(w, botId).settings.modelSelection).model === 'practice-quick';
};

const wantsTheRest = /^\s*(please )?(continue|go on)\b|^\s*продолж(и|ай)/i;
const nothingLeft =
  'There is nothing I could go on with. Ask me again, and I answer from the beginning.';

/** Answers a message by the words in it. */
export const answerTo =
  (text: string): Script =>
  async (turn) => {
    const handover = handoverScript(text);
    if (handover) return handover(turn);
    // Tested before the words are searched, so a message that begins with "continue" plays none of
    // the words that follow.
    if (wantsTheRest.test(text)) {
      return turn.w.turns.takeLeftOver(turn.threadId) ?? { text: nothingLeft };
    }
    const asked = wordsIn(withoutTags(text));
    if (!usesQuickModel(turn)) {
      const wish = list(asked.map(({ word }) => word));
      await turn.think(
        wish
          ? `The message asks for ${wish}. I have that ready, so I only put it in order.`
          : 'No word here asks for anything in particular. I answer briefly and say what I can do.',
      );
    }
    let answer: Answer | null = null;
    for (const { play } of asked) {
      const next = await play(turn);
      const joined: Answer | null = answer ? joinAnswers(answer, next) : next;
      // When the two cannot be joined, the earlier answer must be sent now, or the next line would
      // overwrite it. If A and B fit but C does not, A and B go out as one message and C is
      // returned.
      if (!joined && answer) await turn.say(answer);
      answer = joined ?? next;
    }
    if (answer) return answer;
    const files = attachmentsIn(turn.w, text).map(({ name }) => `**${name}**`);
    return { text: files.length > 0 ? thanksFor(files) : plainAnswer(withoutTags(text)) };
  };
