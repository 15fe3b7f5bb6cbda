const hidden = '[\\p{Default_Ignorable_Code_Point}\\p{Bidi_Control}]';

/** What emojis and some scripts join their signs by, and soft hyphens, which many web pages contain. */
const joiners =
  '\\u00AD|\\uFE0F|(?<=(?!\\p{Script=Latin}|\\p{Script=Cyrillic})[\\p{L}\\p{M}\\p{Extended_Pictographic}\\p{Emoji_Modifier}\\uFE0F])[\\u200C\\u200D]';

const hiddenCharacters = new RegExp(`(?!${joiners})${hidden}|(?<=${hidden})[\\u00AD\\uFE0F]`, 'gu');

/**
 * Makes invisible characters visible, such as those that reverse the direction of writing. Otherwise
 * a text could read differently from what is sent.
 */
export const showHiddenCharacters = (text: string): string =>
  text.replace(
    hiddenCharacters,
    (one) => `[U+${one.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}]`,
  );
