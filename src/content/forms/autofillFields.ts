/** Keeps browsers and password managers from filling a person's data into a field. */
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

/** Browsers read words by their letters; people do not see the space without width. */
export const breakWords = (text: string, words: RegExp): string =>
  text.replace(words, (word) => `${word[0]}\u200b${word.slice(1)}`);

/** For labels and placeholders of a component's own fields. */
export const breakNameWords = (text: string): string =>
  breakWords(text, /name|имя|название|role|роль/gi);
