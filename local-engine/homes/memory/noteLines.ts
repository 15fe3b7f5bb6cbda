const listMark = /^\s*(?:[-*•]|\d+[.)])\s+/;
/** On which day a fact was noted. */
const dayMark = /(?<!\s)\s+\((\d{4}-\d\d-\d\d)\)\s*$/;

const unmarked = (line: string): string => line.replace(listMark, '');

/** What a line says, however it is marked. */
const plain = (line: string): string =>
  unmarked(line)
    .replace(dayMark, '')
    .replaceAll('**', '')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase();

const linesOf = (text: string): string[] => text.split('\n').filter((line) => line.trim());

export const hasLine = (note: string, words: string): boolean =>
  note.split('\n').some((line) => plain(line) === plain(words));

/** A sentence becomes an entry of the list, a longer text stays as it is. */
export const addLine = (note: string, words: string): string =>
  `${note.trimEnd()}\n${words.includes('\n') ? words : `- ${unmarked(words)}`}\n`.trimStart();

/** A fact with the day, such as 2026-12-31, since which it is known. */
export const dated = (fact: string, day: string): string =>
  fact && `${unmarked(fact).replace(dayMark, '').trim()} (${day})`;

export const dayOf = (line: string): string | undefined => dayMark.exec(line)?.[1];

const LONGEST_FACT = 300;
const MOST_FACTS = 5;

/** The short facts that a text consists of; none when it is a longer note. */
export function factsIn(text: string): string[] {
  const lines = linesOf(text);
  const isList = lines.length <= MOST_FACTS && lines.every((line) => listMark.test(line));
  const areShort = lines.every((line) => line.length <= LONGEST_FACT);
  return areShort && (lines.length === 1 || isList) ? lines.map(unmarked) : [];
}

/** What the one line says that these words mean; null when none does, or when several do. */
export function findMeant(notes: string[], words: string): string | null {
  const wanted = plain(words);
  const said = new Set(notes.flatMap(linesOf).map(plain));
  if (said.has(wanted)) return wanted || null;
  const [line, ...others] = [...said].filter((one) => one.includes(wanted));
  return !wanted || others.length > 0 ? null : (line ?? null);
}

/** Puts other words in the place of what was meant. Where it is said again, it goes; without other
 * words all of it does. */
export function correctLine(note: string, meant: string, words: string): string {
  const lines = note.split('\n');
  const place = lines.findIndex((line) => plain(line) === meant);
  if (place === -1) return note;
  const old = [meant, ...(words ? [plain(words)] : [])];
  const corrected = `${listMark.exec(lines[place] ?? '')?.[0] ?? ''}${unmarked(words)}`;
  return lines
    .flatMap((line, index) => {
      if (index === place && words) return [corrected];
      return old.includes(plain(line)) ? [] : [line];
    })
    .join('\n');
}

const wordsOf = (line: string) => new Set(plain(line).match(/\p{L}{4,}/gu));

/** The lines that speak of nearly the same: one of them may no longer hold. */
export function findAlike(note: string, fact: string): string[] {
  const words = wordsOf(fact);
  return linesOf(note).filter((line) => {
    const others = wordsOf(line);
    const shared = [...words].filter((word) => others.has(word)).length;
    return shared > 0 && shared >= Math.max(words.size, others.size) / 2;
  });
}
