import { type SearchEntry, type SearchFilter, searchResultKey, searchResultScore } from './entries';

export interface SearchSections {
  bots: SearchEntry[];
  threads: SearchEntry[];
  content: SearchEntry[];
  settings: SearchEntry[];
}

/** Joins what the page and the engine have found, each hit once. */
export function joinResults(
  local: SearchEntry[],
  engineHits: SearchEntry[],
  filter: SearchFilter,
): SearchSections {
  const known = new Set(local.map(searchResultKey));
  const further = engineHits.filter((hit) => !known.has(searchResultKey(hit)));
  const ofType = (list: SearchEntry[], ...types: SearchEntry['type'][]) =>
    list.filter(({ type }) => types.includes(type));
  const content = ofType(local, 'message', 'memory');
  return {
    bots: ofType(local, 'bot').slice(0, 8),
    threads: [...ofType(local, 'thread'), ...ofType(further, 'thread')]
      .sort((one, other) => searchResultScore(other) - searchResultScore(one))
      .slice(0, 16),
    content:
      filter === 'waiting'
        ? content
        : [...content.slice(0, 6), ...ofType(further, 'message', 'memory').slice(0, 12)],
    settings: ofType(local, 'setting').slice(0, filter === 'settings' ? 40 : 10),
  };
}

/** All rows in the order in which they stand on the screen. */
export const rowsOf = ({ bots, threads, content, settings }: SearchSections): SearchEntry[] => [
  ...bots,
  ...threads,
  ...content,
  ...settings,
];
