export { shortenText as cutText } from '../shortenText';

/** Converts line ends to LF and trims the text. */
export const normalizeMessageText = (text: string): string => text.replace(/\r\n?/g, '\n').trim();

// biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern finds control characters
const controls = /[\u0000-\u001f\u007f-\u009f\u2028\u2029]+/g;

/** These invisible characters can reverse the direction of the text after them. */
const directionMarks = /[\u202a-\u202e\u2066-\u2069]/g;

/**
 * Converts the text to a single line without control characters. All names and titles from outside
 * go through it.
 */
export const collapseText = (text: string): string =>
  text.replace(directionMarks, '').replace(controls, ' ').replace(/\s+/g, ' ').trim();

/** Returns a key of Latin letters and digits. It is empty for a name in another script. */
export const slugify = (text: string, maxLength = 60): string =>
  text
    .normalize('NFKD')
    .replace(/\p{M}+/gu, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, maxLength)
    .replace(/-+$/, '');
