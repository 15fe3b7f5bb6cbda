import {
  moreEntry,
  type SearchEntry,
  type SearchFilter,
  searchResultKey,
  searchResultScore,
} from './entries';

/** Of what the page knows itself, and of what the engine has found in texts. */
const shownAtFirst = { near: 6, far: 12 };
export const shownPerPress = 50;

export interface SearchSections {
  bots: SearchEntry[];
  threads: SearchEntry[];
  content: SearchEntry[];
  settings: SearchEntry[];
}

export interface JoinedResults extends SearchSections {
  /** How many hits in texts are known, shown or not. */
  found: number;
  /** Of these, the user has to ask for the last ones. */
  hidden: number;
}

/** Joins what the page and the engine have found, each hit once. */
export function joinResults(
  local: SearchEntry[],
  engineHits: SearchEntry[],
  filter: SearchFilter,
  { presses = 0, hasNext = false } = {},
): JoinedResults {
  const ofType = (list: SearchEntry[], ...types: SearchEntry['type'][]) =>
    list.filter(({ type }) => types.includes(type));
  const content = ofType(local, 'message', 'memory');
  const isWhole = filter === 'waiting';
  const near = isWhole ? content : content.slice(0, shownAtFirst.near);
  // What the page found and does not show still comes from the engine.
  const known = new Set([...ofType(local, 'thread'), ...near].map(searchResultKey));
  const further = engineHits.filter((hit) => !known.has(searchResultKey(hit)));
  const far = isWhole ? [] : ofType(further, 'message', 'memory', 'skill');
  const shown = far.slice(0, shownAtFirst.far + presses * shownPerPress);
  const hidden = far.length - shown.length;
  return {
    found: near.length + far.length,
    hidden,
    bots: ofType(local, 'bot').slice(0, 8),
    threads: [...ofType(local, 'thread'), ...ofType(further, 'thread')]
      .sort((one, other) => searchResultScore(other) - searchResultScore(one))
      .slice(0, 16),
    content: [...near, ...shown, ...(hidden > 0 || hasNext ? [moreEntry] : [])],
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
