import { linksToLabels, withoutImages } from '../../../content/markdown/text/linkLabels';
import type { Message } from '../../../engine/records/types';
import { defaultGreetingText } from '../../../i18n/botText';
import { translate } from '../../../i18n/translate';
import { chooseRenderer } from '../../message/chooseRenderer';

const drawnAsText = ['message', 'agent', 'agent-with-changes'];

/**
 * What a message will show as text, as far as that can be told without drawing it: each of its
 * texts in lower case, with and without the signs that may be formatting.
 */
export function readableTexts(message: Message): string[][] {
  if (!drawnAsText.includes(chooseRenderer(message, 'hidden') ?? '')) return [];
  const { text, card } = message;
  const shown = text === defaultGreetingText ? translate(text) : text;
  const words = linksToLabels(withoutImages(shown));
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

/** Rather one too many: that shows as soon as the message is drawn. */
export const countMatches = (texts: string[][], query: string): number =>
  texts.reduce((sum, ways) => sum + Math.max(...ways.map((text) => countIn(text, query))), 0);
