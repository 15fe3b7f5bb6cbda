import {
  type SearchEntry,
  type SearchFilter,
  searchResultKey,
  searchResultScore,
  showMoreEntry,
} from './searchEntries';

/**
 * The number of messages and notes that are shown at first. `near` are those that are loaded in
 * the page, `far` those that the engine has found.
 */
const initialLimits = { near: 6, far: 12 };
export const PAGE_SIZE = 50;

export interface SearchSections {
  bots: SearchEntry[];
  threads: SearchEntry[];
  content: SearchEntry[];
  settings: SearchEntry[];
}

export interface JoinedResults extends SearchSections {
  /** The number of known matches in messages and notes, including hidden ones. */
  found: number;
  /** The number of known matches that "Show more" reveals. */
  hidden: number;
}

/** Merges the results of the page and of the engine, without duplicates. */
export function joinResults(
  local: SearchEntry[],
  engineHits: SearchEntry[],
  filter: SearchFilter,
  { presses = 0, hasNext = false } = {},
): JoinedResults {
  const ofType = (list: SearchEntry[], ...types: SearchEntry['type'][]) =>
    list.filter(({ type }) => types.includes(type));
  const content = ofType(local, 'message', 'memory');
  const isUnlimited = filter === 'waiting';
  const localContent = isUnlimited ? content : content.slice(0, initialLimits.near);
  // Results that the page has found but does not show may still come from the engine.
  const localKeys = new Set([...ofType(local, 'thread'), ...localContent].map(searchResultKey));
  const otherHits = engineHits.filter((hit) => !localKeys.has(searchResultKey(hit)));
  const engineContent = isUnlimited ? [] : ofType(otherHits, 'message', 'memory', 'skill');
  const visibleContent = engineContent.slice(0, initialLimits.far + presses * PAGE_SIZE);
  const hidden = engineContent.length - visibleContent.length;
  return {
    found: localContent.length + engineContent.length,
    hidden,
    bots: ofType(local, 'bot').slice(0, 8),
    threads: [...ofType(local, 'thread'), ...ofType(otherHits, 'thread')]
      .sort((one, other) => searchResultScore(other) - searchResultScore(one))
      .slice(0, 16),
    content: [
      ...localContent,
      ...visibleContent,
      ...(hidden > 0 || hasNext ? [showMoreEntry] : []),
    ],
    settings: ofType(local, 'setting').slice(0, filter === 'settings' ? 40 : 10),
  };
}

/** Returns all rows in display order. */
export const getRows = ({ bots, threads, content, settings }: SearchSections): SearchEntry[] => [
  ...bots,
  ...threads,
  ...content,
  ...settings,
];
