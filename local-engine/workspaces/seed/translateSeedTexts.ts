import type { Language } from '../../base/texts/language';
import { guestTour, tour, tourWithModel } from '../../base/texts/practice/texts';
import { russian } from '../../base/texts/russian/russian';
import { russianImports } from '../../base/texts/russian/russianImports';
import type { BotSettings } from '../bots/bots';
import { createWelcomeMessages, seedBots } from './seedTexts';

const isSeedText = (text: string | undefined, first: string): boolean =>
  text === first || text === russian[first];

const translateSeedText = (language: Language, first: string): string =>
  (language === 'ru' && russian[first]) || first;

const importedTexts = Object.keys(russianImports);

/**
 * Translates the title and description of a bot for the reader, unless the user has changed them.
 * Only texts that come with a new account or an import are translated.
 */
export function translateBot(
  language: Language,
  { name, title, description }: BotSettings,
): Pick<BotSettings, 'title' | 'description'> {
  const first = seedBots.find((bot) => bot.name === name);
  const importedText = importedTexts.find((text) => isSeedText(description, text));
  const translateIfUnchanged = (text: string | undefined, given = '') =>
    given && isSeedText(text, given) ? translateSeedText(language, given) : text;
  return {
    title: translateIfUnchanged(title, first?.title),
    description: translateIfUnchanged(description, importedText ?? first?.description),
  };
}

const seedMessages = [
  ...[false, true].flatMap(createWelcomeMessages).map(({ text }) => text),
  // Accounts of earlier versions contain this message too.
  'What can you show me?',
];

interface SeedMessage {
  text: string;
  sendId?: string;
  turnId?: string;
}

const tours = [tour, guestTour];

/**
 * Returns the current form of the message in which the bot introduces what it can do. Earlier
 * versions used other texts that begin with the same sentence.
 */
const findTour = (text: string): string | undefined =>
  tours.find((one) =>
    [one, russian[one]].some((words = '') =>
      text.startsWith(words.slice(0, words.indexOf('. ') + 1)),
    ),
  );

/**
 * Translates a message of the welcome conversation for the reader. While the bot has no model,
 * the text also says so.
 */
export function translateSeedMessage<Message extends SeedMessage>(
  language: Language,
  message: Message,
  hasNoModel: () => boolean,
): Message {
  // Messages that a person or a model has written keep their text.
  if (message.sendId || message.turnId) return message;
  const first =
    seedMessages.find((text) => isSeedText(message.text, text)) ?? findTour(message.text);
  if (first === undefined) return message;
  const current = tours.includes(first) && !hasNoModel() ? tourWithModel : first;
  return { ...message, text: translateSeedText(language, current) };
}
