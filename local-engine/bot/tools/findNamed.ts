import { foldText } from '../../../src/i18n/holdsText';

export interface Named {
  name: string;
  /** What else it is known by. */
  about?: string;
}

/** These only join the others, or say what kind of thing is meant. */
const joining = new Set(
  'a an and about all at called every for from in is my named of on that the this to one which with automation automations bot chat routine routines thread webhook и в во для из к мой моя мою на о об по про с со тот эта эту этот который автоматизацию бота рутина рутину вебхук диалог чат'.split(
    ' ',
  ),
);

const wordsIn = (text: string): string[] => foldText(text).match(/[\p{L}\p{N}]+/gu) ?? [];

/** Whether two words differ only in their endings: "order" and "orders", "заказы" and "заказах". */
function isSameWord(one: string, other: string): boolean {
  if (one === other) return true;
  const shorter = Math.min(one.length, other.length);
  if (shorter < 4 || Math.abs(one.length - other.length) > 3) return false;
  let same = 0;
  while (same < shorter && one[same] === other[same]) same += 1;
  return same >= Math.max(4, shorter - 2);
}

/** All that a person can mean by some words: the whole name, a part of it, or words of it in any order. */
export function findNamed<T>(items: T[], words: string, read: (item: T) => Named): T[] {
  const wanted = foldText(words.trim());
  const telling = wordsIn(words).filter((word) => !joining.has(word));
  if (!wanted) return [];
  const holdsAll = (text: string) => {
    const known = wordsIn(text);
    return (
      telling.length > 0 && telling.every((word) => known.some((one) => isSameWord(word, one)))
    );
  };
  const ways: ((item: Named) => boolean)[] = [
    ({ name }) => foldText(name) === wanted,
    ({ name }) => foldText(name).includes(wanted),
    ({ name }) => holdsAll(name),
    ({ name, about = '' }) => holdsAll(`${name} ${about}`),
  ];
  for (const fits of ways) {
    const found = items.filter((item) => fits(read(item)));
    if (found.length > 0) return found;
  }
  return [];
}

const TOLD = 8;

/** Nobody can tell which one is meant. */
export class Unclear extends Error {
  /** Those that it can be. */
  readonly names: string[];

  constructor(names: string[]) {
    const told = names.slice(0, TOLD);
    const list = told.map((name) => `"${name}"`).join(', ');
    super(
      list
        ? `It is not clear which one is meant. Give the whole name, or ask the user. There are: ${list}.`
        : 'There is none yet.',
    );
    this.names = told;
  }
}

/** The only one that fits the words. */
export function findOne<T>(items: T[], words: string, read: (item: T) => Named): T {
  const found = findNamed(items, words, read);
  const [one, ...others] = found;
  if (one !== undefined && others.length === 0) return one;
  throw new Unclear((one === undefined ? items : found).map((item) => read(item).name));
}
