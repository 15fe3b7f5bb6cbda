const listMarker = /^\s*(?:[-*•]|\d+[.)])\s+/;
/** The date on which a fact was noted, at the end of its line. */
const dateSuffix = /(?<!\s)\s+\((\d{4}-\d\d-\d\d)\)\s*$/;

const withoutListMarker = (line: string): string => line.replace(listMarker, '');

/** Removes the list marker, the date and the formatting, so that equal facts compare as equal. */
const normalizeLine = (line: string): string =>
  withoutListMarker(line)
    .replace(dateSuffix, '')
    .replaceAll('**', '')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase();

const nonEmptyLines = (text: string): string[] => text.split('\n').filter((line) => line.trim());

/** Returns a function that tells whether the note contains a text as a line. */
export function indexLines(note: string): (text: string) => boolean {
  const lines = new Set(note.split('\n').map(normalizeLine));
  return (text) => lines.has(normalizeLine(text));
}

/** Adds a single line as a list item, and a longer text as it is. */
export const addLine = (note: string, text: string): string =>
  `${note.trimEnd()}\n${text.includes('\n') ? text : `- ${withoutListMarker(text)}`}\n`.trimStart();

/** Adds the date since which the fact is known, such as 2026-12-31. */
export const addDate = (fact: string, day: string): string =>
  fact && `${withoutListMarker(fact).replace(dateSuffix, '').trim()} (${day})`;

export const getDate = (line: string): string | undefined => dateSuffix.exec(line)?.[1];

const MAX_FACT_LENGTH = 300;
const MAX_FACTS = 5;

/** Returns the short facts of which a text consists, or nothing if the text is a longer note. */
export function extractFacts(text: string): string[] {
  const lines = nonEmptyLines(text);
  const isList = lines.length <= MAX_FACTS && lines.every((line) => listMarker.test(line));
  const areShort = lines.every((line) => line.length <= MAX_FACT_LENGTH);
  return areShort && (lines.length === 1 || isList) ? lines.map(withoutListMarker) : [];
}

/**
 * Returns the normalized line that equals or contains the text. Returns null if no line does, or
 * several do.
 */
export function findMatchingLine(notes: string[], text: string): string | null {
  const wanted = normalizeLine(text);
  const lines = new Set(notes.flatMap(nonEmptyLines).map(normalizeLine));
  if (lines.has(wanted)) return wanted || null;
  const [line, ...others] = [...lines].filter((one) => one.includes(wanted));
  return !wanted || others.length > 0 ? null : (line ?? null);
}

/**
 * Replaces the line that equals `target` after normalization, and removes its duplicates. Without
 * a replacement all of them are removed.
 */
export function replaceLine(note: string, target: string, replacement: string): string {
  const lines = note.split('\n');
  const lineIndex = lines.findIndex((line) => normalizeLine(line) === target);
  if (lineIndex === -1) return note;
  const removed = [target, ...(replacement ? [normalizeLine(replacement)] : [])];
  const corrected = `${listMarker.exec(lines[lineIndex] ?? '')?.[0] ?? ''}${withoutListMarker(replacement)}`;
  return lines
    .flatMap((line, index) => {
      if (index === lineIndex && replacement) return [corrected];
      return removed.includes(normalizeLine(line)) ? [] : [line];
    })
    .join('\n');
}

const getLongWords = (line: string) => new Set(normalizeLine(line).match(/\p{L}{4,}/gu));

/**
 * Returns the lines that share at least half of their words with one of the facts. One of the two
 * may be outdated.
 */
export function findSimilarLines(note: string, facts: string[]): string[] {
  const wordsOfFacts = facts.map(getLongWords);
  return nonEmptyLines(note).filter((line) => {
    const others = getLongWords(line);
    return wordsOfFacts.some((words) => {
      const shared = [...words].filter((word) => others.has(word)).length;
      return shared > 0 && shared >= Math.max(words.size, others.size) / 2;
    });
  });
}
