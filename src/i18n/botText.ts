import { renameProducts } from './messageText';

export { isAuthErrorLine, isAuthNotice, isQuotaErrorLine, isQuotaNotice } from './failureLines';
export { replaceAttachmentTags } from './messageText';

/** The main bot's greeting as it is stored; whoever shows it translates it. */
export const defaultGreetingText =
  'Здравствуйте. Я Tolva — ваш личный консьерж. Помогу разобраться в задачах, отвечу на вопросы и спокойно проведу к следующему шагу.';

/** For labels only: ids, keys, paths and addresses must stay as the engine sent them. */
export function cleanDisplayName(value: unknown, fallback = ''): string {
  if (typeof value !== 'string') return fallback;
  return renameProducts(value)
    .replace(/[ \t]{2,}/g, ' ')
    .trim();
}

export const isPredecessorAgentName = (value: unknown): boolean =>
  typeof value === 'string' && /^(?:open\s*)?kova\s*bot$/i.test(value.trim());
