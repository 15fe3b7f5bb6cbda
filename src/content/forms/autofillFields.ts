/** The attributes that keep browsers and password managers from autofilling a field. */
export const autofillOffField = (id: string) =>
  ({
    id,
    name: id,
    autoComplete: 'off',
    autoCorrect: 'off',
    autoCapitalize: 'off',
    spellCheck: false,
    'data-1p-ignore': 'true',
    'data-lpignore': 'true',
    'data-form-type': 'other',
    'data-bwignore': 'true',
    'data-no-autofill-seq77': '',
  }) as const;

export const autofillOffForm = {
  autoComplete: 'off',
  'data-form-type': 'other',
  'data-lpignore': 'true',
  'data-1p-ignore': 'true',
} as const;

/**
 * Browsers detect fields for personal data by words such as "name". An invisible zero-width space
 * inside the word prevents that.
 */
export const insertZeroWidthSpaces = (text: string, words: RegExp): string =>
  text.replace(words, (word) => `${word[0]}\u200b${word.slice(1)}`);

/**
 * Hides words such as "name" from browsers in the labels and placeholders of fields that must not
 * be autofilled.
 */
export const breakNameWords = (text: string): string =>
  insertZeroWidthSpaces(text, /name|имя|название|role|роль/gi);
