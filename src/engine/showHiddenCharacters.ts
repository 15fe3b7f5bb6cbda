/** What prints nothing or only a blank. The last ones are empty signs of Braille, music and hieroglyphs. */
const hidden =
  '[\\p{Z}\\p{Cc}\\p{Default_Ignorable_Code_Point}\\uFFF9-\\uFFFC\\u2800\\u{1D159}\\u{13430}-\\u{13442}]';
const letter = '[\\p{L}\\p{M}\\p{N}]';
const joiner = '[\\u200B-\\u200D]';
const otherScript = '(?!\\p{Script=Latin}|\\p{Script=Cyrillic})';
const emoji = '[\\p{Extended_Pictographic}\\p{Emoji_Modifier}]';
/** Letters, digits, and signs that mean something in a sentence, but not in a command */
const prose =
  '[\\p{L}\\p{M}\\p{N}\\p{Sc}\\p{Extended_Pictographic}.,:;!?%()«»‹›“”„‘’…–—№§°•·×÷±≈≤≥→「」『』（）【】、。，：]';

/** What honest texts contain, and where. */
const usual = [
  '[ \\t\\n]|\\r\\n',
  // Other spaces, as French and Russian texts have them around short words and signs
  // and at both ends of a line, also several
  `(?<=(?:^|\\n|${prose})\\p{Zs}{0,3})\\p{Zs}(?=\\p{Zs}{0,3}(?:${prose}|\\r?\\n|$))`,
  // Soft hyphens, which many web pages contain
  `(?<=${letter})\\u00AD(?=${letter})`,
  // What some scripts join or part their signs by, also before the ending of an English word
  `(?<=${otherScript}[\\p{L}\\p{M}])${joiner}(?=${letter})`,
  `(?<=${letter})${joiner}(?=${otherScript}\\p{L})`,
  // Whether a sign is an emoji, and what joins several to one
  `(?<=${emoji})[\\uFE0E\\uFE0F]|(?<=[#*\\d])\\uFE0F(?=\\u20E3)`,
  `(?<=${emoji}\\uFE0F?)\\u200D(?=${emoji})`,
].join('|');

/** England, Scotland and Wales */
const flag = '\\u{1F3F4}\\u{E0067}\\u{E0062}[\\u{E0061}-\\u{E007A}]{3}\\u{E007F}';

const hiddenCharacters = new RegExp(`${flag}|((?!${usual})${hidden})`, 'gu');

/** Some programs begin a new line at these, and others read on. */
const otherBreaks = /[\r\v\f\x85\u2028\u2029]/;

/**
 * Makes characters visible that print nothing, or that look like a space and are none, such as those that
 * reverse the direction of writing. Otherwise a text could read differently from what is sent.
 */
export const showHiddenCharacters = (text: string): string =>
  text.replace(hiddenCharacters, (match, one?: string) => {
    if (!one) return match;
    const code = one.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0');
    return `[U+${code}]${otherBreaks.test(one) ? '\n' : ''}`;
  });

/**
 * Marks the further lines of a value on a card, so that none of them looks like another value, or like the
 * rest of a long line above it.
 */
export const markLineBreaks = (text: string): string => text.replace(/\r?\n(│ )?/g, '\n│ ');
