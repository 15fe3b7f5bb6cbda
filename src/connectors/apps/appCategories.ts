/**
 * Sorts services into categories by searching lower-cased text for word fragments, with separate
 * rules for catalogue texts and for connection ids. Rules are tried in order, and text that
 * matches none of them becomes 'productivity'. The rules never yield 'multi' or 'mcp'.
 */
export type AppCategory =
  'multi' | 'productivity' | 'communication' | 'dev' | 'finance' | 'travel' | 'automation' | 'mcp';

type CategoryRule = [words: RegExp, category: AppCategory];

const findCategory = (rules: readonly CategoryRule[], text: string): AppCategory =>
  rules.find(([words]) => words.test(text.toLowerCase()))?.[1] ?? 'productivity';

/** Derives the category from the service's Russian category text in the catalogue. */
export const guessAppCategory = (russianCategory: string): AppCategory =>
  findCategory(
    [
      [/travel|lifestyle|рейс|событ/, 'travel'],
      [/финанс|платеж|билл/, 'finance'],
      [/разработ|деплой|инфраструкт|код/, 'dev'],
      [/поддержк|встреч/, 'communication'],
      [/автоматиз|аналитик/, 'automation'],
    ],
    russianCategory,
  );

/**
 * The first match wins: 'github-chat' contains "chat", so it becomes 'communication' and not
 * 'dev'.
 */
export const connectionCategory = (connectionId: string): AppCategory =>
  findCategory(
    [
      [/mail|outlook|telegram|slack|chat|whatsapp|discord/, 'communication'],
      [/github|gitlab|vercel|cloudflare/, 'dev'],
      [/stripe|bank|pay/, 'finance'],
    ],
    connectionId,
  );
