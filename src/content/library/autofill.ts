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

/** Browsers look for such words in the texts around a field; people do not see the difference. */
export const breakNameWords = (text: string): string =>
  text.replace(/name|имя|название|role|роль/gi, (word) => `${word[0]}\u200b${word.slice(1)}`);
