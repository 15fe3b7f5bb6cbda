import { escapeMarkdown } from './escapeMarkdown';
import { collapseText } from './migration/text';

/**
 * Writes a name or other foreign text into a line of Markdown. Addresses in it do not become links,
 * because our Markdown looks for links first and removes the zero-width character afterwards.
 */
export const toMarkdown = (text: string): string =>
  escapeMarkdown(collapseText(text)).replace(/https?:(?=\/\/)|www(?=\.)/gi, '$&\ufeff');
