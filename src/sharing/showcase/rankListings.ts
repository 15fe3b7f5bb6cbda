import type { CatalogListing } from '../../engine/records/listing';
import { CONCIERGE_SLUG } from './listing';
import { SEARCH_STOP_WORDS, showcaseIntents } from './showcaseIntents';

export interface RankedListings {
  /** Whether the query contains words to search for. */
  isSearch: boolean;
  relevant: CatalogListing[];
  others: CatalogListing[];
}

export function listingSearchTokens(query: string): string[] {
  const words = query
    .toLowerCase()
    .split(/[^\p{L}\p{N}@-]+/u)
    .filter((word) => word.length >= 2);
  const significantWords = words.filter((word) => !SEARCH_STOP_WORDS.has(word));
  return significantWords.length > 0 ? significantWords : words;
}

const removeAt = (token: string) => token.replace(/^@/, '');

/**
 * Returns whether a search word matches a word stem. One may be the beginning of the other if it
 * has at least four characters.
 */
export function tokenMatches(token: string, stem: string): boolean {
  const word = removeAt(token);
  return (
    word === stem ||
    (stem.length >= 4 && word.startsWith(stem)) ||
    (word.length >= 4 && stem.startsWith(word))
  );
}

const SLUG_SCORE = 18;

function textScorer(listing: CatalogListing): (token: string) => number {
  const slug = listing.slug.toLowerCase();
  const title = listing.title.toLowerCase();
  const tags = listing.tags.join(' ').toLowerCase();
  const useCases = listing.useCases.filter((text) => typeof text === 'string');
  const about = [listing.tagline, ...useCases].join(' ').toLowerCase();
  return (token) => {
    const word = removeAt(token);
    if (word === slug) return SLUG_SCORE;
    if (word.length < 4) return 0;
    if (slug.includes(word)) return SLUG_SCORE;
    if (title.includes(word)) return 5;
    if (tags.includes(word)) return 3;
    return word.length >= 5 && about.includes(word) ? 1 : 0;
  };
}

export const mainBotListingFirst = (listings: CatalogListing[]): CatalogListing[] => [
  ...listings.filter((listing) => listing.slug === CONCIERGE_SLUG),
  ...listings.filter((listing) => listing.slug !== CONCIERGE_SLUG),
];

/** Sorts the matching listings by relevance and separates them from the others. */
export function rankListings(listings: CatalogListing[], query: string): RankedListings {
  const tokens = listingSearchTokens(query);
  if (tokens.length === 0) {
    return { isSearch: false, relevant: mainBotListingFirst(listings), others: [] };
  }
  const intents = showcaseIntents.filter(({ stems }) =>
    tokens.some((token) => stems.some((stem) => tokenMatches(token, stem))),
  );
  const getScore = (listing: CatalogListing): number => {
    const scoreToken = textScorer(listing);
    const textScore = tokens.reduce((sum, token) => sum + scoreToken(token), 0);
    if (intents.length === 0) return textScore;
    const slug = listing.slug;
    const intentScore = intents.reduce(
      (sum, { weights }) => sum + (Object.hasOwn(weights, slug) ? (weights[slug] ?? 0) : 0),
      0,
    );
    // If the query matches a known topic, only a strong text match adds to the score.
    return intentScore + (textScore >= SLUG_SCORE ? textScore : 0);
  };
  const scored = listings.map((listing) => ({ listing, score: getScore(listing) }));
  const relevant = scored
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || a.listing.slug.localeCompare(b.listing.slug))
    .map(({ listing }) => listing);
  const slugs = new Set(relevant.map(({ slug }) => slug));
  const others = listings.filter((listing) => !slugs.has(listing.slug));
  return { isSearch: true, relevant, others };
}

/** Joins two lists. If both contain the same listing, the first one is kept. */
export function mergeListings(first: CatalogListing[], second: CatalogListing[]): CatalogListing[] {
  const merged = new Map<string, CatalogListing>();
  for (const listing of [...first, ...second]) {
    const key = listing.slug || listing.id;
    if (key && !merged.has(key)) merged.set(key, listing);
  }
  return [...merged.values()];
}
