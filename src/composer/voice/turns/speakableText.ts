import { linksToLabels, withoutImages } from '../../../content/markdown/text/linkLabels';
import { joinTableCells } from '../../../engine/plainText';

const LONGEST = 600;

/** What of an answer can be said: no code, addresses or marks, and no more than one likes to hear. */
export function speakableText(text: string, limit = LONGEST): string {
  const plain = text.replace(/```[\s\S]*?```/g, ' ').replace(/`([^`]*)`/g, '$1');
  const words = joinTableCells(linksToLabels(withoutImages(plain)))
    .replace(/https?:\/\/\S+/gi, ' ')
    .replace(/[#*_>|~·]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  if (words.length <= limit) return words;
  const start = words.slice(0, limit);
  const lastEnd = Math.max(...['. ', '! ', '? '].map((end) => start.lastIndexOf(end)));
  return (lastEnd > limit / 2 ? start.slice(0, lastEnd + 1) : start).trim();
}
