interface OpenMarker {
  marker: string;
  count: number;
}

const isSpace = (character: string | undefined) => !character || /\s/.test(character);
const isWordCharacter = (character: string | undefined) =>
  !!character && /[\p{L}\p{N}]/u.test(character);

/**
 * Returns the index of the parenthesis that closes a link's URL, or -1 if the URL is incomplete.
 * If the parentheses contain normal text, it returns `from`.
 */
function findUrlEnd(text: string, from: number): number {
  let depth = 0;
  for (let at = from; at < text.length; at++) {
    if (text[at] === '(') depth++;
    if (text[at] === ')' && --depth === 0) return at;
    if (isSpace(text[at]) && !/["'(]/.test(text[at + 1] ?? '"')) return from;
  }
  return -1;
}

/**
 * Returns the index after the closing backticks of inline code, or -1 if the code is incomplete.
 */
function findCodeEnd(text: string, from: number, ticks: string): number {
  const runs = /`+/g;
  runs.lastIndex = from + ticks.length;
  for (let run = runs.exec(text); run; run = runs.exec(text)) {
    if (run[0] === ticks) return runs.lastIndex;
  }
  return -1;
}

/**
 * Matches `count` closing markers with the open ones, and returns how many closing markers are
 * left over.
 */
function closeMarkers(open: OpenMarker[], marker: string, count: number): number {
  let remaining = count;
  while (remaining > 0) {
    const at = open.findLastIndex((entry) => entry.marker === marker);
    const entry = open[at];
    if (!entry) break;
    const closed = Math.min(entry.count, remaining);
    entry.count -= closed;
    remaining -= closed;
    open.length = entry.count ? at + 1 : at;
  }
  return remaining;
}

/**
 * If a text has more open markers than this, they are not real formatting, so the text stays
 * unchanged.
 */
const maxOpenMarkers = 30;

/** Closes or removes the incomplete formatting at the end of a streamed paragraph. */
export function completeInline(text: string): string {
  const open: OpenMarker[] = [];
  let label = -1;
  let end = text;

  for (let at = 0; at < text.length; at++) {
    const character = text[at] ?? '';
    if (character === '\\') {
      at++;
    } else if (character === '`') {
      const ticks = /^`+/.exec(text.slice(at, at + 40))?.[0] ?? '`';
      const codeEnd = findCodeEnd(text, at, ticks);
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
      let urlEnd = at;
      if (text[at + 1] === '(') urlEnd = findUrlEnd(text, at + 1);
      // A reference link, such as `[text][name]`.
      else if (text[at + 1] === '[') urlEnd = text.indexOf(']', at + 2);
      // A number in brackets, such as [1], is a source reference and not an unfinished link.
      const isUnfinished = urlEnd < 0 || (at === text.length - 1 && !/^\^?\d*$/.test(content));
      if (isUnfinished) {
        end = text.slice(0, label).replace(/!$/, '') + content;
        label = -1;
        break;
      }
      at = urlEnd;
      label = -1;
    } else if ('*_~'.includes(character)) {
      let runEnd = at + 1;
      while (text[runEnd] === character) runEnd++;
      const before = text[at - 1];
      const after = text[runEnd];
      let count = runEnd - at;
      if (character === '~' && count === 1 && after) continue;
      if (!isSpace(before) && !(character === '_' && isWordCharacter(after))) {
        count = closeMarkers(open, character, count);
      }
      if (!after) end = text.slice(0, text.length - count);
      else if (count && !isSpace(after) && !isWordCharacter(before))
        open.push({ marker: character, count });
      if (open.length > maxOpenMarkers) return text;
      at = runEnd - 1;
    }
  }
  if (label >= 0) {
    end = end.slice(0, label).replace(/!$/, '') + end.slice(label + 1);
  }
  const closing = open.toReversed().map(({ marker, count }) => marker.repeat(count));
  return open.length ? end.trimEnd() + closing.join('') : end;
}
