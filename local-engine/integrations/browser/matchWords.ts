import type { Words } from './labelWords';

const split = (words: string): string[] => words.split(',').map((word) => word.trim());

const join = (words: string): string =>
  split(words)
    .join('|')
    .replaceAll(' … ', " (?:\\p{L}+[ ’'])?")
    .replaceAll(' *', ' \\p{L}+')
    .replaceAll('*', '\\p{L}*');

/** Returns the part of a regular expression that finds words of all languages. */
export const toPattern = (words: Words): string =>
  `(?:${Object.values(words).map(join).join('|')})`;

/** Finds whole words. `\b` cannot be used, because it only knows Latin letters. */
export const matchWords = (words: Words): RegExp =>
  new RegExp(`(?<![\\p{L}\\d])${toPattern(words)}(?![\\p{L}\\d])`, 'iu');

/** Removes these words from a text. */
export const removeWords = (words: Words): ((text: string) => string) => {
  const all = new RegExp(matchWords(words).source, 'giu');
  return (text) => text.replace(all, ' ');
};

export const matchStart = (words: Words): RegExp =>
  new RegExp(`^${toPattern(words)}(?!\\p{L})`, 'iu');

export const matchWhole = (words: Words): RegExp => new RegExp(`^${toPattern(words)}$`, 'iu');

/**
 * Finds the verb of a button: its first word, and in German also its last one. Symbols, prices and
 * words such as "yes" or "all" may come before the first one.
 */
export const matchVerb = (words: Words): RegExp =>
  new RegExp(
    `^(?:[^\\p{L}]|(?:yes|ok|okay|ja|jetzt|sí|oui|tout|tous|toutes|да|please)(?!\\p{L}))*${toPattern(words)}(?!\\p{L})|(?<!\\p{L})(?:${join(words.de)})\\P{L}*$`,
    'iu',
  );

const listWords = (words: Words): Set<string> => new Set(Object.values(words).flatMap(split));

/** Tells whether a text has a word of each of some lists, and else only these small ones. */
export function matchOnly(lists: Words[], smallWords: Words): (text: string) => boolean {
  const needed = lists.map(listWords);
  const small = listWords(smallWords);
  return (text) => {
    const words =
      text
        .toLowerCase()
        .replace(/:.*/, '')
        .match(/\p{L}+/gu) ?? [];
    return (
      needed.every((list) => words.some((word) => list.has(word))) &&
      words.every((word) => small.has(word) || needed.some((list) => list.has(word)))
    );
  };
}
