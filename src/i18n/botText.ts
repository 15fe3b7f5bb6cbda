import { renameProducts } from './messageText';

export { isAuthErrorLine, isAuthNotice, isQuotaErrorLine, isQuotaNotice } from './errorLines';
export { replaceAttachmentTags } from './messageText';

/** The main bot's greeting as it is stored. It is translated when it is displayed. */
export const defaultGreetingText =
  'Здравствуйте. Я Tolva — ваш личный консьерж. Помогу разобраться в задачах, отвечу на вопросы и спокойно проведу к следующему шагу.';

/**
 * Replaces old product names in a display name, and removes extra spaces. Do not use it for ids,
 * keys, paths and URLs, which must stay unchanged.
 */
export function cleanDisplayName(value: unknown, fallback = ''): string {
  if (typeof value !== 'string') return fallback;
  return renameProducts(value)
    .replace(/[ \t]{2,}/g, ' ')
    .trim();
}

export const isPredecessorAgentName = (value: unknown): boolean =>
  typeof value === 'string' && /^(?:open\s*)?kova\s*bot$/i.test(value.trim());
