export type Forms = readonly [one: string, few: string, many: string];

/** The form that a Russian noun takes after a whole number. */
export function russianForm(count: number, [one, few, many]: Forms): string {
  const [last, lastTwo] = [count % 10, count % 100];
  if (last === 1 && lastTwo !== 11) return one;
  return last >= 2 && last <= 4 && (lastTwo < 12 || lastTwo > 14) ? few : many;
}

const english = new Set(
  'agents apps assignments bots characters chats connections days departments dialogs entries files keys libraries lines logins messages minutes models msgs notes paths people responses routines rows schedules services sessions skills steps tasks things threads tokens'.split(
    ' ',
  ),
);

let russian: readonly Forms[] = [];

/** The Russian nouns come with the texts that hold them. */
export const learnRussianNouns = (nouns: readonly Forms[]): void => {
  russian = nouns;
};

/** Numbers come as they are, or already written with spaces or commas between the thousands. */
const countOf = (value: string | number): number =>
  typeof value === 'number' || /^\d[\d\s,]*$/.test(value)
    ? Number(String(value).replace(/[\s,]/g, ''))
    : Number.NaN;

/** In Russian the word before one thing follows its gender. */
const beforeOne = (gap: string, noun: string): string =>
  gap.replace(/ых $/, /[ая]$/.test(noun) ? 'ая ' : /[ое]$/.test(noun) ? 'ое ' : 'ый ');

/**
 * The catalogue knows one wording for all numbers. This puts the noun behind one into its form, and
 * what stands between them.
 */
export function nounAfter(value: string | number, noun: string, gap = ''): string {
  const count = countOf(value);
  if (!Number.isInteger(count)) return gap + noun;
  if (english.has(noun)) {
    if (count !== 1) return gap + noun;
    return gap + (noun === 'people' ? 'person' : noun.replace(/ies$/, 'y').replace(/s$/, ''));
  }
  const forms = russian.find((known) => known.includes(noun));
  if (!forms) return gap + noun;
  const form = russianForm(count, forms);
  return (form === forms[0] ? beforeOne(gap, form) : gap) + form;
}
