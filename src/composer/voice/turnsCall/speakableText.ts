import { removeImages, replaceLinksWithLabels } from '../../../content/markdown/text/linkLabels';
import { joinTableCells } from '../../../engine/plainText';

const MAX_LENGTH = 600;

/**
 * Converts an answer to a text that can be read aloud: without code, URLs and Markdown, and
 * shortened at the end of a sentence.
 */
export function speakableText(text: string, limit = MAX_LENGTH): string {
  const plain = text.replace(/```[\s\S]*?```/g, ' ').replace(/`([^`]*)`/g, '$1');
  const spoken = joinTableCells(replaceLinksWithLabels(removeImages(plain)))
    .replace(/https?:\/\/\S+/gi, ' ')
    .replace(/[#*_>|~·]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  if (spoken.length <= limit) return spoken;
  const start = spoken.slice(0, limit);
  const lastEnd = Math.max(...['. ', '! ', '? '].map((end) => start.lastIndexOf(end)));
  return (lastEnd > limit / 2 ? start.slice(0, lastEnd + 1) : start).trim();
}
