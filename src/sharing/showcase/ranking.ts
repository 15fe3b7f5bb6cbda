/*
 * Orders catalogue listings by how well they suit a query. The query becomes tokens, which are
 * compared with the stems of known topics and with the texts of each listing; both results form
 * one score that splits the list into relevant and others. Without tokens there is no ranking, and
 * the product's own bot simply goes first. mergeListings is independent of the search and joins
 * lists without duplicates.
 */
import type { CatalogListing } from '../../engine/records/listing';
import { SEARCH_STOP_WORDS, showcaseIntents } from './intents';
import { CONCIERGE_SLUG } from './listing';

export interface RankedListings {
  /** The query says something by which bots can be chosen. */
  isSearch: boolean;
  relevant: CatalogListing[];
  others: CatalogListing[];
}

export function listingSearchTokens(query: string): string[] {
  // Hyphens and @ do not separate words, so "travel-architect" stays one token and can equal a
  // slug. Single characters are dropped.
  const words = query
    .toLowerCase()
    .split(/[^\p{L}\p{N}@-]+/u)
    .filter((word) => word.length >= 2);
  const telling = words.filter((word) => !SEARCH_STOP_WORDS.has(word));
  // A query made only of stop words keeps them, so it still counts as a search.
  return telling.length > 0 ? telling : words;
}

const withoutHandle = (token: string) => token.replace(/^@/, '');

/** Either may be the beginning of the other, unless it is too short to say anything. */
export function handleMatches(token: string, stem: string): boolean {
  const word = withoutHandle(token);
  // With the stem "contract", both "contracts" and "cont" match, but "con" does not. A stem under
  // four characters needs an equal word or a longer word that is its beginning.
  return (
    word === stem ||
    (stem.length >= 4 && word.startsWith(stem)) ||
    (word.length >= 4 && stem.startsWith(word))
  );
}

const SLUG_SCORE = 18;

/**
 * Prepares the lower-case texts once per listing and returns a function for the tokens. A token
 * scores only in the strongest field that contains it.
 */
function textScorer(listing: CatalogListing): (token: string) => number {
  const slug = listing.slug.toLowerCase();
  const title = listing.title.toLowerCase();
  const tags = listing.tags.join(' ').toLowerCase();
  // Anything but a string would put meaningless words into the joined text.
  const useCases = listing.useCases.filter((text) => typeof text === 'string');
  const about = [listing.tagline, ...useCases].join(' ').toLowerCase();
  return (token) => {
    const word = withoutHandle(token);
    if (word === slug) return SLUG_SCORE;
    // A short word counts only as the whole slug, because inside longer texts it would match by
    // chance, as "art" does in "smart".
    if (word.length < 4) return 0;
    if (slug.includes(word)) return SLUG_SCORE;
    if (title.includes(word)) return 5;
    if (tags.includes(word)) return 3;
    return word.length >= 5 && about.includes(word) ? 1 : 0;
  };
}

/** The product's own bot leads the catalogue. */
export const mainBotListingFirst = (listings: CatalogListing[]): CatalogListing[] => [
  ...listings.filter((listing) => listing.slug === CONCIERGE_SLUG),
  ...listings.filter((listing) => listing.slug !== CONCIERGE_SLUG),
];

/** Puts the bots that suit a task before the others. */
export function rankListings(listings: CatalogListing[], query: string): RankedListings {
  const tokens = listingSearchTokens(query);
  if (tokens.length === 0) {
    return { isSearch: false, relevant: mainBotListingFirst(listings), others: [] };
  }
  const intents = showcaseIntents.filter(({ stems }) =>
    tokens.some((token) => stems.some((stem) => handleMatches(token, stem))),
  );
  const scoreOf = (listing: CatalogListing): number => {
    const scoreToken = textScorer(listing);
    // Scores add up over the tokens, so four title matches (4 × 5 = 20) also reach SLUG_SCORE.
    const text = tokens.reduce((sum, token) => sum + scoreToken(token), 0);
    if (intents.length === 0) return text;
    const slug = listing.slug;
    // The own-property check keeps a slug such as "constructor" from picking up an inherited
    // member, which would spoil the sum.
    const wanted = intents.reduce(
      (sum, { weights }) => sum + (Object.hasOwn(weights, slug) ? (weights[slug] ?? 0) : 0),
      0,
    );
    // A word in passing says less than the task does.
    return wanted + (text >= SLUG_SCORE ? text : 0);
  };
  const scored = listings.map((listing) => ({ listing, score: scoreOf(listing) }));
  // Equal scores are ordered by slug, so the result does not depend on the input order.
  const relevant = scored
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || a.listing.slug.localeCompare(b.listing.slug))
    .map(({ listing }) => listing);
  const slugs = new Set(relevant.map(({ slug }) => slug));
  // Keeps the input order. The comparison by slug relies on slugs being unique in the list.
  const others = listings.filter((listing) => !slugs.has(listing.slug));
  return { isSearch: true, relevant, others };
}

/** Both lists without repetitions; of two that are the same, the first stays. */
export function mergeListings(first: CatalogListing[], second: CatalogListing[]): CatalogListing[] {
  const merged = new Map<string, CatalogListing>();
  for (const listing of [...first, ...second]) {
    const key = listing.slug || listing.id;
    // A listing without slug and id cannot be identified and is left out. The map keeps insertion
    // order, so new entries of the second list follow the first list.
    if (key && !merged.has(key)) merged.set(key, listing);
  }
  return [...merged.values()];
}
