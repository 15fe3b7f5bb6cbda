import { joinTableCells } from '../../../engine/plainText';
import { linksToLabels } from './linkLabels';

const longestAnnouncement = 500;

/** The words of an answer without the signs of its markup, for those who hear the page. */
export function readable(text: string): string {
  const words = joinTableCells(linksToLabels(text.replace(/```[\s\S]*?(```|$)/g, ' ')))
    .replace(/[*_`#>|~]+/g, '')
    .replace(/\s+/g, ' ')
    .trim();
  return words.length > longestAnnouncement ? `${words.slice(0, longestAnnouncement)}…` : words;
}
