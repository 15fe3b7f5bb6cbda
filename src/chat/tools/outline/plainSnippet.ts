/*
 * Turns Markdown into a short label through a chain of replacements, whose order matters.
 */
import { removeImages, replaceLinksWithLabels } from '../../../content/markdown/text/linkLabels';
import { joinTableCells } from '../../../engine/plainText';
import { fileMarkerPattern } from '../../../i18n/messageText';

/** Returns the text in one line, without Markdown marks, shortened at a word boundary. */
export function plainSnippet(text: string, limit = 55): string {
  // Fenced blocks go before inline code, whose pattern would otherwise consume the backticks of
  // the fences.
  const withoutCode = text
    .replace(fileMarkerPattern, '$1')
    .replace(/```[\s\S]*?```/g, ' ')
    .replace(/`([^`]*)`/g, '$1');
  const plain = joinTableCells(replaceLinksWithLabels(removeImages(withoutCode)))
    .replace(/^[>#*\-\s]+/gm, '')
    .replace(/^(\d+[.)] +)?\[[ x]\] +/gim, '$1')
    .replace(/[*_~]+/g, '')
    .replace(/\s+/g, ' ')
    .trim();
  if (plain.length <= limit) return plain;
  // Leaves one character for the ellipsis.
  const start = plain.slice(0, limit - 1);
  const space = start.lastIndexOf(' ');
  // With a limit of 55, only a space after index 33 is used. Otherwise the word itself is cut.
  const cut = space > limit * 0.6 ? start.slice(0, space) : start;
  return `${cut.replace(/[\s,.;:!?—-]+$/, '')}…`;
}
