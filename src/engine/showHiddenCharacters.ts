const hidden = '[\\p{Default_Ignorable_Code_Point}\\p{Bidi_Control}]';
const joiner = '[\\u200B-\\u200D]';
const otherScript = '(?!\\p{Script=Latin}|\\p{Script=Cyrillic})';

/** What honest texts contain, though never two in a row. */
const usual = [
  // Soft hyphens, which many web pages contain, and whether a sign is an emoji
  '[\\u00AD\\uFE0E\\uFE0F]',
  // What emojis and some scripts join or part their signs by
  `(?<=${otherScript}[\\p{L}\\p{M}\\p{Extended_Pictographic}\\p{Emoji_Modifier}])${joiner}`,
  // The same before the ending of a number or of an English word
  `(?<!${hidden})${joiner}(?=${otherScript}\\p{L})`,
].join('|');

/** England, Scotland and Wales */
const flag = '\\u{1F3F4}\\u{E0067}\\u{E0062}[\\u{E0061}-\\u{E007A}]{3}\\u{E007F}';

const hiddenCharacters = new RegExp(
  `${flag}|((?!${usual})${hidden}|(?<=${hidden})[\\u00AD\\uFE0E\\uFE0F])`,
  'gu',
);

/**
 * Makes invisible characters visible, such as those that reverse the direction of writing. Otherwise
 * a text could read differently from what is sent.
 */
export const showHiddenCharacters = (text: string): string =>
  text.replace(hiddenCharacters, (match, one?: string) =>
    one ? `[U+${one.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}]` : match,
  );
