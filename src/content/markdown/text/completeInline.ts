interface OpenMark {
  mark: string;
  count: number;
}

const isSpace = (character: string | undefined) => !character || /\s/.test(character);
const isWord = (character: string | undefined) => !!character && /[\p{L}\p{N}]/u.test(character);

/**
 * The end of a link's address in parentheses, or -1 while it is being written. Where the words in
 * the parentheses are no address, that is their beginning.
 */
function endOfAddress(text: string, from: number): number {
  let depth = 0;
  for (let at = from; at < text.length; at++) {
    if (text[at] === '(') depth++;
    if (text[at] === ')' && --depth === 0) return at;
    if (isSpace(text[at]) && !/["'(]/.test(text[at + 1] ?? '"')) return from;
  }
  return -1;
}

/** The end of inline code, behind its closing backticks, or -1 while it is being written. */
function endOfCode(text: string, from: number, ticks: string): number {
  const runs = /`+/g;
  runs.lastIndex = from + ticks.length;
  for (let run = runs.exec(text); run; run = runs.exec(text)) {
    if (run[0] === ticks) return runs.lastIndex;
  }
  return -1;
}

/** Takes closing marks off the open ones; gives back how many were left over. */
function closeMarks(open: OpenMark[], mark: string, count: number): number {
  let left = count;
  while (left > 0) {
    const at = open.findLastIndex((entry) => entry.mark === mark);
    const entry = open[at];
    if (!entry) break;
    const closed = Math.min(entry.count, left);
    entry.count -= closed;
    left -= closed;
    open.length = entry.count ? at + 1 : at;
  }
  return left;
}

/** Nobody nests so many; a text made of marks is left alone. */
const mostOpenMarks = 30;

/** Closes or takes back what is unfinished at the end of one growing paragraph. */
export function completeInline(text: string): string {
  const open: OpenMark[] = [];
  let label = -1;
  let end = text;

  for (let at = 0; at < text.length; at++) {
    const character = text[at] ?? '';
    if (character === '\\') {
      at++;
    } else if (character === '`') {
      const ticks = /^`+/.exec(text.slice(at, at + 40))?.[0] ?? '`';
      const codeEnd = endOfCode(text, at, ticks);
      if (codeEnd < 0) {
        const code = text.slice(at + ticks.length).replace(/`+$/, '');
        end = text.slice(0, at) + (code.trim() ? ticks + code + ticks : '');
        break;
      }
      at = codeEnd - 1;
    } else if (character === '[') {
      label = at;
    } else if (character === ']' && label >= 0) {
      const content = text.slice(label + 1, at);
      let addressEnd = at;
      if (text[at + 1] === '(') addressEnd = endOfAddress(text, at + 1);
      // The name of an address that stands elsewhere.
      else if (text[at + 1] === '[') addressEnd = text.indexOf(']', at + 2);
      // A number in brackets is a reference to a source and no link.
      const isUnfinished = addressEnd < 0 || (at === text.length - 1 && !/^\^?\d*$/.test(content));
      if (isUnfinished) {
        end = text.slice(0, label).replace(/!$/, '') + content;
        label = -1;
        break;
      }
      at = addressEnd;
      label = -1;
    } else if ('*_~'.includes(character)) {
      let runEnd = at + 1;
      while (text[runEnd] === character) runEnd++;
      const before = text[at - 1];
      const after = text[runEnd];
      let count = runEnd - at;
      if (character === '~' && count === 1 && after) continue;
      if (!isSpace(before) && !(character === '_' && isWord(after))) {
        count = closeMarks(open, character, count);
      }
      if (!after) end = text.slice(0, text.length - count);
      else if (count && !isSpace(after) && !isWord(before)) open.push({ mark: character, count });
      if (open.length > mostOpenMarks) return text;
      at = runEnd - 1;
    }
  }
  if (label >= 0) {
    end = end.slice(0, label).replace(/!$/, '') + end.slice(label + 1);
  }
  const closing = open.toReversed().map(({ mark, count }) => mark.repeat(count));
  return open.length ? end.trimEnd() + closing.join('') : end;
}
