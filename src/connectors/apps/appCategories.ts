export type AppCategory =
  'multi' | 'productivity' | 'communication' | 'dev' | 'finance' | 'travel' | 'automation' | 'mcp';

type Guess = [words: RegExp, category: AppCategory];

const firstOf = (guesses: readonly Guess[], text: string): AppCategory =>
  guesses.find(([words]) => words.test(text.toLowerCase()))?.[1] ?? 'productivity';

/** From the words in which the catalogue describes a service. */
export const guessAppCategory = (russianCategory: string): AppCategory =>
  firstOf(
    [
      [/travel|lifestyle|рейс|событ/, 'travel'],
      [/финанс|платеж|билл/, 'finance'],
      [/разработ|деплой|инфраструкт|код/, 'dev'],
      [/поддержк|встреч/, 'communication'],
      [/автоматиз|аналитик/, 'automation'],
    ],
    russianCategory,
  );

export const connectionCategory = (connectionId: string): AppCategory =>
  firstOf(
    [
      [/mail|outlook|telegram|slack|chat|whatsapp|discord/, 'communication'],
      [/github|gitlab|vercel|cloudflare/, 'dev'],
      [/stripe|bank|pay/, 'finance'],
    ],
    connectionId,
  );
