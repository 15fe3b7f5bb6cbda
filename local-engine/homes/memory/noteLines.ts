const listMark = /^\s*(?:[-*•]|\d+[.)])\s+/;

const unmarked = (line: string): string => line.replace(listMark, '');

/** What a line says, however it is marked. */
const plain = (line: string): string =>
  unmarked(line).replaceAll('**', '').replace(/\s+/g, ' ').trim().toLowerCase();

export const hasLine = (note: string, words: string): boolean =>
  note.split('\n').some((line) => plain(line) === plain(words));

/** A sentence becomes an entry of the list, a longer text stays as it is. */
export const addLine = (note: string, words: string): string =>
  `${note.trimEnd()}\n${words.includes('\n') ? words : `- ${unmarked(words)}`}\n`.trimStart();

/** Puts other words into the one line that says the old ones; without words that line goes. Null
 * when none says them, or when several do. */
export function correctLine(note: string, old: string, words: string): string | null {
  const lines = note.split('\n');
  const find = (fits: (line: string) => boolean) => lines.filter((line) => fits(plain(line)));
  const same = find((line) => line === plain(old));
  const [line, ...others] = same.length > 0 ? same : find((line) => line.includes(plain(old)));
  if (line === undefined || others.length > 0 || !plain(old)) return null;
  const place = lines.indexOf(line);
  lines.splice(place, 1, ...(words ? [`${listMark.exec(line)?.[0] ?? ''}${unmarked(words)}`] : []));
  return lines.join('\n');
}
