import {
  formatLine,
  formatMarkdown,
  type TranslatableText,
} from '../../base/texts/translatableText';
import { getHostedPlace } from '../../sharing/loan';
import type { Turn } from './turn';

/** Formats a text of the engine in a bot's answer. Rooms show plain text, and chats Markdown. */
export const formatAnswer = (
  turn: Pick<Turn, 'w' | 'botId'>,
  text: string,
  values: TranslatableText['values'],
): string =>
  (getHostedPlace(turn) === 'room' ? formatLine : formatMarkdown)(turn.w, { text, values });

/** Lists names in bold, for a value of `formatAnswer`. */
export const listInBold = (names: string[]): TranslatableText => ({
  text: names.map((_, index) => `**{${index}}**`).join(', '),
  values: Object.fromEntries(names.entries()),
});
