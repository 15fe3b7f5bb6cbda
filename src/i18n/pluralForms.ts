export type PluralForms = readonly [one: string, few: string, many: string];

export function getRussianForm(count: number, [one, few, many]: PluralForms): string {
  const [last, lastTwo] = [count % 10, count % 100];
  if (last === 1 && lastTwo !== 11) return one;
  return last >= 2 && last <= 4 && (lastTwo < 12 || lastTwo > 14) ? few : many;
}

const englishPlurals = new Set(
  'agents apps assignments bots branches bytes characters chats cols connections conversations days departments dialogs entries files keys libraries lines logins messages minutes models msgs notes paths people responses routines rows schedules seconds services sessions skills steps tasks things threads tokens'.split(
    ' ',
  ),
);

let russianForms: readonly PluralForms[] = [];

/**
 * Sets the Russian nouns with their plural forms. They are loaded together with the texts, so
 * that they don't delay the first screen.
 */
export const setRussianNouns = (nouns: readonly PluralForms[]): void => {
  russianForms = nouns;
};

/** Accepts formatted numbers with spaces or commas between the thousands. */
const parseCount = (value: string | number): number =>
  typeof value === 'number' || /^\d[\d\s,]*$/.test(value)
    ? Number(String(value).replace(/[\s,]/g, ''))
    : Number.NaN;

/** Adjusts a Russian adjective to the gender of a singular noun. */
const adjustAdjective = (words: string, noun: string): string =>
  words.replace(/ых $/, /[ая]$/.test(noun) ? 'ая ' : /[ое]$/.test(noun) ? 'ое ' : 'ый ');

/**
 * Returns the noun in the form that fits the number, because the texts contain only one form for
 * all numbers. `words` are the words between the number and the noun.
 */
export function formatCountedNoun(value: string | number, noun: string, words = ''): string {
  const count = parseCount(value);
  if (!Number.isInteger(count)) return words + noun;
  if (englishPlurals.has(noun)) {
    if (count !== 1) return words + noun;
    return (
      words +
      (noun === 'people' ? 'person' : noun.replace(/ies$/, 'y').replace(/(?<=ch)es$|s$/, ''))
    );
  }
  const forms = russianForms.find((known) => known.includes(noun));
  if (!forms) return words + noun;
  const form = getRussianForm(count, forms);
  return (form === forms[0] ? adjustAdjective(words, form) : words) + form;
}
