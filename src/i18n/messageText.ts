import { readReferences } from './characterReferences';
import { translate } from './translate';

const predecessorName = /(?:open\s*)?kova\s*bot/gi;
const vendorName = /composio/gi;

export const renamePredecessor = (text: string) => text.replace(predecessorName, 'Tolva');

export const renameProducts = (text: string) =>
  renamePredecessor(text).replace(vendorName, () => translate('Подключения'));

const isWorthReading = (text: string) => /<attached-|kova|composio/i.test(text);

/** Everything that decides what happens to the characters behind it. */
const landmark = new RegExp(
  [
    '^[ \\t>]*(?<fence>`{3,}|~{3,})[^`\\n]*$',
    '(?<ticks>`+)',
    '(?<address>https?://[^\\s<>"]+)',
    '(?<tag><attached-(?:image|file)\\b)',
    `(?<name>${predecessorName.source}|${vendorName.source})`,
  ].join('|'),
  'gim',
);

const readAttribute = (tag: string, name: string) => {
  const pattern = new RegExp(`(?<![\\w-])${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`, 'i');
  const [, double, single] = pattern.exec(tag) ?? [];
  return double ?? single;
};

/** Stands in a message's text in place of each file. */
export const fileMarker = /⟦📎 ([^\n⟧]{1,200})⟧/gu;

/** The path of a stored file ends in the engine's own id, so the name goes first. */
function attachmentMarker(block: string): string {
  const name = readReferences(readAttribute(block, 'name') ?? readAttribute(block, 'path') ?? '')
    .replace(/^.*[/\\]/s, '')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go
    .replace(/[\u0000-\u001f\u007f]/g, '')
    .trim()
    .slice(0, 160);
  return `⟦📎 ${name || translate('Файл')}⟧`;
}

/** The first match of `pattern` (with the flag g) at or after `from`. */
function findFrom(pattern: RegExp, text: string, from: number): RegExpExecArray | null {
  pattern.lastIndex = from;
  return pattern.exec(text);
}

/** Behind the closing tag, or behind the tag itself; -1 while the tag is not complete. */
function endOfAttachment(text: string, start: number): number {
  const tagEnd = text.indexOf('>', start) + 1;
  if (tagEnd === 0) return -1;
  if (text[tagEnd - 2] === '/') return tagEnd;
  const next = findFrom(
    /<attached-(?:image|file)\b|<\/attached-(?:image|file)\s*>/gi,
    text,
    tagEnd,
  );
  // A tag that nobody closed must not swallow what was written before the next attachment.
  return next?.[0].startsWith('</') ? next.index + next[0].length : tagEnd;
}

function endOfFence(text: string, fence: string, from: number): number {
  const closing = new RegExp(`^[ \\t>]*${fence[0]}{${fence.length},}[ \\t]*$`, 'gm');
  const end = findFrom(closing, text, from);
  return end ? end.index + end[0].length : -1;
}

function endOfInlineCode(text: string, ticks: string, from: number): number {
  const marks = /`+|\n[ \t]*\n/g;
  for (let mark = findFrom(marks, text, from); mark; mark = marks.exec(text)) {
    if (mark[0].startsWith('\n')) return -1;
    if (mark[0] === ticks) return marks.lastIndex;
  }
  return -1;
}

/** Whether a name is part of an address without a scheme: a domain, an e-mail address, a file. */
function isInAddress(text: string, start: number, end: number): boolean {
  const before = /[^\s<>"'`()[\]]*$/.exec(text.slice(Math.max(0, start - 100), start))?.[0] ?? '';
  const after = /^[^\s<>"'`()[\]]*/.exec(text.slice(end, end + 100))?.[0] ?? '';
  return /^(?:[\w.+-]+@)?(?:[\w-]+\.)+[a-z]{2,}(?:[/?#:].*)?$/.test(
    `${before}${text.slice(start, end)}${after}`.replace(/[.,;:!?*_]+$/, ''),
  );
}

/**
 * Readies a message for the screen: attachment tags become markers, and product names change in
 * running text only. Web addresses and code stay as they were sent, so that they still work.
 * Takes the whole text, never one streamed piece: a piece cannot show what it stands in.
 */
export function replaceAttachmentTags(value: unknown): string {
  if (typeof value !== 'string') return '';
  if (!isWorthReading(value)) return value;
  let result = '';
  let copied = 0;
  let isInOpenFence = false;
  const replace = (start: number, end: number, replacement: string) => {
    result += value.slice(copied, start) + replacement;
    copied = end;
    landmark.lastIndex = end;
  };
  for (let found = findFrom(landmark, value, 0); found; found = landmark.exec(value)) {
    const { index: start } = found;
    const { fence, ticks, tag, name } = found.groups ?? {};
    const end = landmark.lastIndex;
    if (tag) {
      const blockEnd = endOfAttachment(value, start);
      if (blockEnd > 0) replace(start, blockEnd, attachmentMarker(value.slice(start, blockEnd)));
    } else if (isInOpenFence) {
      // Only attachments, which the engine adds behind whatever was written, count in here.
    } else if (fence) {
      const codeEnd = endOfFence(value, fence, end);
      if (codeEnd < 0) isInOpenFence = true;
      else landmark.lastIndex = codeEnd;
    } else if (ticks) {
      landmark.lastIndex = Math.max(end, endOfInlineCode(value, ticks, end));
    } else if (name && !isInAddress(value, start, end)) {
      replace(start, end, renameProducts(name));
    }
  }
  return result + value.slice(copied);
}
