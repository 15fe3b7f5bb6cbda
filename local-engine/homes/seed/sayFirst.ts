import type { Language } from '../../base/words/language';
import { russian } from '../../base/words/samples/russian';
import { russianImports } from '../../base/words/samples/russianImports';
import { guestTour, tour, tourWithModel } from '../../base/words/samples/texts';
import type { BotSettings } from '../bots/bots';
import { firstBots, firstConversation } from './texts';

const isFirst = (text: string | undefined, first: string): boolean =>
  text === first || text === russian[first];

const say = (language: Language, first: string): string =>
  (language === 'ru' && russian[first]) || first;

const broughtTexts = Object.keys(russianImports);

/** The words about a bot; those that nobody has written, because an account opens with them or an import
 * brought them, follow the reader until they are changed. */
export function sayBot(
  language: Language,
  { name, title, description }: BotSettings,
): Pick<BotSettings, 'title' | 'description'> {
  const first = firstBots.find((bot) => bot.name === name);
  const brought = broughtTexts.find((text) => isFirst(description, text));
  const inWords = (text: string | undefined, given = '') =>
    given && isFirst(text, given) ? say(language, given) : text;
  return {
    title: inWords(title, first?.title),
    description: inWords(description, brought ?? first?.description),
  };
}

const firstTexts = [
  ...[false, true].flatMap(firstConversation).map(({ text }) => text),
  // Accounts of earlier versions open with this too.
  'What can you show me?',
];

interface Said {
  text: string;
  sendId?: string;
  turnId?: string;
}

const tours = [tour, guestTour];

/** Earlier versions began in the same way and went on in other words. */
const findTour = (text: string): string | undefined =>
  tours.find((one) =>
    [one, russian[one]].some((words = '') =>
      text.startsWith(words.slice(0, words.indexOf('. ') + 1)),
    ),
  );

/**
 * A message of the conversation with which an account opens, in the reader's language. It speaks of
 * practising only for as long as its bot does.
 */
export function sayMessage<Message extends Said>(
  language: Language,
  message: Message,
  practises: () => boolean,
): Message {
  // What somebody has really written or answered keeps its words.
  if (message.sendId || message.turnId) return message;
  const first = firstTexts.find((text) => isFirst(message.text, text)) ?? findTour(message.text);
  if (first === undefined) return message;
  const current = tours.includes(first) && !practises() ? tourWithModel : first;
  return { ...message, text: say(language, current) };
}
