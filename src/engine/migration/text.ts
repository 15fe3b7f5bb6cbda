export { shortenText as cutText } from '../records/coerce';

/** Line ends as LF, nothing around the text. */
export const normalizeMessageText = (text: string): string => text.replace(/\r\n?/g, '\n').trim();

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for.
const controls = /[\u0000-\u001f\u007f-\u009f\u2028\u2029]+/g;

/** The text as one line. */
export const collapseText = (text: string): string =>
  text.replace(controls, ' ').replace(/\s+/g, ' ').trim();

/** A key of Latin letters and digits; a name in another script gives an empty one. */
export const slugify = (text: string, most = 60): string =>
  text
    .normalize('NFKD')
    .replace(/\p{M}+/gu, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, most)
    .replace(/-+$/, '');

/** A quick number for a text, for ids and colours that need no secrecy. */
export function fnv1a32(text: string): number {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  }
  return hash >>> 0;
}
