import { joinTexts, PRESSED, type Text } from './listTexts';

/** Names, amounts, dates and headings are shorter. Of a longer text, the first words say what it is. */
const MAX_TEXT = 100;
/** The same where so much stands that else a name far from the button would be left out. */
const MAX_TEXT_AMONG_MANY = 40;

/** Returns the first words of a long text. Half a number would say something else. */
export function cut(words: string, maxLength = MAX_TEXT): string {
  if (words.length <= maxLength) return words;
  const start = words
    .slice(0, words.lastIndexOf(' ', maxLength) + 1)
    .trim()
    .split(' ');
  const end = start.findLastIndex((word) => !/^\d/.test(word)) + 1;
  return `${start.slice(0, end).join(' ')} …`;
}

/** Sorts texts by how far they stand from the pressed element, the start of all or of the headings. */
function sortByDistance(
  texts: Text[],
  isHeading: (text: Text) => boolean,
  maxText: number,
): Text[] {
  const pressedAt = texts.findIndex(({ words }) => words === PRESSED);
  const before = texts.slice(0, Math.max(0, pressedAt)).reverse();
  const distances = new Map<Text, number>();
  const note = (way: Text[], weight = 1) => {
    let distance = 0;
    for (const text of way) {
      distances.set(text, Math.min(distance, distances.get(text) ?? distance));
      distance += weight * (cut(text.words, maxText).length + 1);
    }
  };
  note(texts.filter(isHeading));
  note(before);
  note(texts.slice(pressedAt + 1));
  // Whoever writes a long text there could else hide what the page itself says above it.
  note(texts, 2);
  return [...distances].sort(([, one], [, other]) => one - other).map(([text]) => text);
}

/**
 * Returns what a card says of the texts around a pressed element: all short ones that stand near it or
 * at the start, where most places say what they are about, and at least the first words of the long
 * ones. Headings stay however far away they are.
 */
export function shortenTexts(
  texts: Text[],
  maxLength: number,
  isHeading: (text: Text) => boolean,
): Text[] {
  if (joinTexts(texts).length <= maxLength) return texts;
  const needed = texts.reduce((sum, { words }) => sum + cut(words).length + 1, 0);
  const maxText = needed <= maxLength ? MAX_TEXT : MAX_TEXT_AMONG_MANY;
  const shown = new Map<Text, string>();
  let length = 0;
  for (const text of sortByDistance(texts, isHeading, maxText)) {
    const words = cut(text.words, maxText);
    length += words.length + 1;
    if (length > maxLength) break;
    shown.set(text, words);
  }
  // The sentence to which a button agrees often stands right before it.
  for (const [text, words] of shown) {
    length += text.words.length - words.length;
    if (length > maxLength) break;
    shown.set(text, text.words);
  }
  const shortened = texts.map((text) =>
    text.words === PRESSED ? text : { ...text, words: shown.get(text) ?? '…' },
  );
  return shortened.filter(
    ({ words }, index) => words !== '…' || !shortened[index - 1]?.words.endsWith('…'),
  );
}

/** Returns the texts of which a card says something, each whole: its picture can show the rest. */
export const listWhole = (texts: Text[], shortened: Text[]): Text[] =>
  shortened.flatMap((one) => {
    const whole = texts.find(({ node }) => node === one.node) ?? one;
    const isCut = one.words !== '…' && one.words !== whole.words;
    return isCut ? [whole, { ...one, words: '…' }] : [one];
  });
