import { removeImages, replaceLinksWithLabels } from '../../../content/markdown/text/linkLabels';
import type { Message } from '../../../engine/records/types';
import { defaultGreetingText } from '../../../i18n/botText';
import { translate } from '../../../i18n/translate';
import { chooseRenderer } from '../../message/chooseRenderer';

const searchableRenderers = ['message', 'agent', 'agent-with-changes'];

/**
 * Estimates the visible texts of a message that is not rendered. Returns each text in lower case,
 * with and without characters that may be Markdown marks.
 */
export function getSearchableTexts(message: Message): string[][] {
  if (!searchableRenderers.includes(chooseRenderer(message, 'hidden') ?? '')) return [];
  const { text, card } = message;
  const shown = text === defaultGreetingText ? translate(text) : text;
  const words = replaceLinksWithLabels(removeImages(shown));
  return [words, card?.title, card?.subtitle].flatMap((part) => {
    if (!part) return [];
    const lower = part.toLocaleLowerCase();
    return [/[*_~`]/.test(lower) ? [lower, lower.replace(/[*_~`]+/g, '')] : [lower]];
  });
}

function countIn(text: string, query: string): number {
  let count = 0;
  for (let at = text.indexOf(query); at >= 0; at = text.indexOf(query, at + query.length)) {
    count += 1;
  }
  return count;
}

/**
 * Estimates the number of matches. The result may be too high and is corrected when the message
 * is rendered.
 */
export const countMatches = (texts: string[][], query: string): number =>
  texts.reduce(
    (sum, variants) => sum + Math.max(...variants.map((text) => countIn(text, query))),
    0,
  );
