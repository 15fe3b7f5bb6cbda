import { joinTableCells } from '../../../engine/plainText';
import { replaceLinksWithLabels } from './linkLabels';

const maxAnnouncementLength = 500;

/** Returns the text of an answer without Markdown syntax, for screen readers. */
export function getAnnouncementText(text: string): string {
  const plainText = joinTableCells(replaceLinksWithLabels(text.replace(/```[\s\S]*?(```|$)/g, ' ')))
    .replace(/[*_`#>|~]+/g, '')
    .replace(/\s+/g, ' ')
    .trim();
  return plainText.length > maxAnnouncementLength
    ? `${plainText.slice(0, maxAnnouncementLength)}…`
    : plainText;
}
