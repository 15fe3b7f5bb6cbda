import { normalizeForSearch } from '../../../src/i18n/includesText';
import { MAX_QUERY_LENGTH } from '../../workspaces/search/searchQuery';

export interface Named {
  name: string;
  /** Further text that may match, such as the task of a routine. */
  about?: string;
}

/**
 * These words don't help to find an item: they are function words such as "the", or kinds of
 * items such as "chat" and "routine".
 */
const stopWords = new Set(
  'a an and about all at called every for from in is my named of on that the this to one which with automation automations bot chat routine routines thread webhook и в во для из к мой моя мою на о об по про с со тот эта эту этот который автоматизацию бота рутина рутину вебхук диалог чат'.split(
    ' ',
  ),
);

const wordsIn = (text: string): string[] => normalizeForSearch(text).match(/[\p{L}\p{N}]+/gu) ?? [];

/**
 * Returns whether two words differ only in their endings, such as "order" and "orders" or
 * "заказы" and "заказах".
 */
function isSameWord(one: string, other: string): boolean {
  if (one === other) return true;
  const shorter = Math.min(one.length, other.length);
  if (shorter < 4 || Math.abs(one.length - other.length) > 3) return false;
  let same = 0;
  while (same < shorter && one[same] === other[same]) same += 1;
  return same >= Math.max(4, shorter - 2);
}

/**
 * Finds the items that a person may mean. It tries the exact name, a part of the name, its words
 * in any order, and finally the description.
 */
export function findByName<T>(items: T[], query: string, getNames: (item: T) => Named): T[] {
  const name = query.trim().slice(0, MAX_QUERY_LENGTH);
  const foldedQuery = normalizeForSearch(name);
  const keywords = wordsIn(name).filter((word) => !stopWords.has(word));
  if (!foldedQuery) return [];
  const hasAllKeywords = (text: string) => {
    const textWords = wordsIn(text);
    return (
      keywords.length > 0 &&
      keywords.every((word) => textWords.some((one) => isSameWord(word, one)))
    );
  };
  const matchers: ((item: Named) => boolean)[] = [
    ({ name }) => normalizeForSearch(name) === foldedQuery,
    ({ name }) => normalizeForSearch(name).includes(foldedQuery),
    ({ name }) => hasAllKeywords(name),
    ({ name, about = '' }) => hasAllKeywords(`${name} ${about}`),
  ];
  for (const matches of matchers) {
    const found = items.filter((item) => matches(getNames(item)));
    if (found.length > 0) return found;
  }
  return [];
}

const MAX_LISTED = 8;

/** Thrown if a name matches several items or none. */
export class NoSingleMatch extends Error {
  readonly names: string[];

  constructor(names: string[]) {
    const listed = names.slice(0, MAX_LISTED);
    const list = listed.map((name) => `"${name}"`).join(', ');
    super(
      list
        ? `It is not clear which one is meant. Give the whole name, or ask the user. There are: ${list}.`
        : 'There is none yet.',
    );
    this.names = listed;
  }
}

/** Returns the only matching item, or throws `AmbiguousName`. */
export function findOneByName<T>(items: T[], query: string, getNames: (item: T) => Named): T {
  const found = findByName(items, query, getNames);
  const [one, ...others] = found;
  if (one !== undefined && others.length === 0) return one;
  throw new NoSingleMatch((one === undefined ? items : found).map((item) => getNames(item).name));
}
