import { decodeHtmlEntities } from './decodeHtmlEntities';
import { translate } from './translate';

const predecessorName = /(?:open\s*)?kova\s*bot/gi;
const vendorName = /composio/gi;

export const renamePredecessor = (text: string) => text.replace(predecessorName, 'Tolva');

export const renameProducts = (text: string) =>
  renamePredecessor(text).replace(vendorName, () => translate('Подключения'));

const needsReplacement = (text: string) => /<attached-|kova|composio/i.test(text);

/**
 * Matches code, URLs, attachment tags and product names. Product names are replaced only outside
 * code and URLs.
 */
const tokenPattern = new RegExp(
  [
    '^[ \\t>]*(?<fence>`{3,}|~{3,})[^`\\n]*$',
    '(?<ticks>`+)',
    '(?<address>https?://[^\\s<>"]+)',
    '(?<tag><attached-(?:image|file)\\b)',
    `(?<name>${predecessorName.source}|${vendorName.source})`,
  ].join('|'),
  'gim',
);

const getAttribute = (tag: string, name: string) => {
  const pattern = new RegExp(`(?<![\\w-])${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`, 'i');
  const [, double, single] = pattern.exec(tag) ?? [];
  return double ?? single;
};

/** The marker that replaces each attachment tag in the text of a message. */
export const fileMarkerPattern = /⟦📎 ([^\n⟧]{1,200})⟧/gu;

/** Prefers the name, because the path of a stored file ends with an internal id. */
function attachmentMarker(block: string): string {
  const name = decodeHtmlEntities(getAttribute(block, 'name') ?? getAttribute(block, 'path') ?? '')
    .replace(/^.*[/\\]/s, '')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern finds control characters
    .replace(/[\u0000-\u001f\u007f]/g, '')
    .trim()
    .slice(0, 160);
  return `⟦📎 ${name || translate('Файл')}⟧`;
}

/** Returns the first match at or after `from`. The pattern needs the `g` flag. */
function execFrom(pattern: RegExp, text: string, from: number): RegExpExecArray | null {
  pattern.lastIndex = from;
  return pattern.exec(text);
}

/**
 * Returns the index after the closing tag, or after the opening tag if there is none. Returns -1
 * while the tag is incomplete.
 */
function findAttachmentEnd(text: string, start: number): number {
  const tagEnd = text.indexOf('>', start) + 1;
  if (tagEnd === 0) return -1;
  if (text[tagEnd - 2] === '/') return tagEnd;
  const next = execFrom(
    /<attached-(?:image|file)\b|<\/attached-(?:image|file)\s*>/gi,
    text,
    tagEnd,
  );
  // Without its closing tag, an attachment must not include the text before the next attachment.
  return next?.[0].startsWith('</') ? next.index + next[0].length : tagEnd;
}

function findFenceEnd(text: string, fence: string, from: number): number {
  const closing = new RegExp(`^[ \\t>]*${fence[0]}{${fence.length},}[ \\t]*$`, 'gm');
  const end = execFrom(closing, text, from);
  return end ? end.index + end[0].length : -1;
}

function findInlineCodeEnd(text: string, ticks: string, from: number): number {
  const marks = /`+|\n[ \t]*\n/g;
  for (let mark = execFrom(marks, text, from); mark; mark = marks.exec(text)) {
    if (mark[0].startsWith('\n')) return -1;
    if (mark[0] === ticks) return marks.lastIndex;
  }
  return -1;
}

/**
 * True if the product name is part of a domain, an e-mail address or a file name without a
 * scheme.
 */
function isInUrl(text: string, start: number, end: number): boolean {
  const before = /[^\s<>"'`()[\]]*$/.exec(text.slice(Math.max(0, start - 100), start))?.[0] ?? '';
  const after = /^[^\s<>"'`()[\]]*/.exec(text.slice(end, end + 100))?.[0] ?? '';
  return /^(?:[\w.+-]+@)?(?:[\w-]+\.)+[a-z]{2,}(?:[/?#:].*)?$/.test(
    `${before}${text.slice(start, end)}${after}`.replace(/[.,;:!?*_]+$/, ''),
  );
}

/**
 * Prepares a message for display. It replaces attachment tags with markers and old product names
 * with the current ones. URLs and code stay unchanged, so that they still work. Pass the whole
 * text, not a streamed chunk, because a chunk lacks the context.
 */
export function replaceAttachmentTags(value: unknown): string {
  if (typeof value !== 'string') return '';
  if (!needsReplacement(value)) return value;
  let result = '';
  let copiedLength = 0;
  let isInOpenFence = false;
  const replace = (start: number, end: number, replacement: string) => {
    result += value.slice(copiedLength, start) + replacement;
    copiedLength = end;
    tokenPattern.lastIndex = end;
  };
  for (let match = execFrom(tokenPattern, value, 0); match; match = tokenPattern.exec(value)) {
    const { index: start } = match;
    const { fence, ticks, tag, name } = match.groups ?? {};
    const end = tokenPattern.lastIndex;
    if (tag) {
      const blockEnd = findAttachmentEnd(value, start);
      if (blockEnd > 0) replace(start, blockEnd, attachmentMarker(value.slice(start, blockEnd)));
    } else if (isInOpenFence) {
      // Inside an unclosed code block, only attachments are replaced. The engine appends them
      // after the message.
    } else if (fence) {
      const codeEnd = findFenceEnd(value, fence, end);
      if (codeEnd < 0) isInOpenFence = true;
      else tokenPattern.lastIndex = codeEnd;
    } else if (ticks) {
      tokenPattern.lastIndex = Math.max(end, findInlineCodeEnd(value, ticks, end));
    } else if (name && !isInUrl(value, start, end)) {
      replace(start, end, renameProducts(name));
    }
  }
  return result + value.slice(copiedLength);
}
