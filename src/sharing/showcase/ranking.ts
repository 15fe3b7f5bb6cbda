import { asList, asSentText, type RawRecord } from '../../engine/records/coerce';
import { SEARCH_STOP_WORDS, showcaseIntents } from './intents';
import { CONCIERGE_SLUG } from './listing';

export interface RankedListings {
  /** The query says something by which bots can be chosen. */
  isSearch: boolean;
  relevant: RawRecord[];
  others: RawRecord[];
}

const slugOf = ({ slug }: RawRecord) => asSentText(slug);

export function listingSearchTokens(query: string): string[] {
  const words = query
    .toLowerCase()
    .split(/[^\p{L}\p{N}@-]+/u)
    .filter((word) => word.length >= 2);
  const telling = words.filter((word) => !SEARCH_STOP_WORDS.has(word));
  return telling.length > 0 ? telling : words;
}

const withoutHandle = (token: string) => token.replace(/^@/, '');

/** Either may be the beginning of the other, unless it is too short to say anything. */
export function handleMatches(token: string, stem: string): boolean {
  const word = withoutHandle(token);
  return (
    word === stem ||
    (stem.length >= 4 && word.startsWith(stem)) ||
    (word.length >= 4 && stem.startsWith(word))
  );
}

const SLUG_SCORE = 18;

function textScorer(listing: RawRecord): (token: string) => number {
  const join = (...lists: unknown[]) =>
    lists
      .flatMap(asList)
      .map((text) => asSentText(text))
      .join(' ')
      .toLowerCase();
  const slug = slugOf(listing).toLowerCase();
  const title = asSentText(listing.title).toLowerCase();
  const tags = join(listing.tags);
  const about = join([listing.tagline], listing.use_cases);
  return (token) => {
    const word = withoutHandle(token);
    if (word === slug) return SLUG_SCORE;
    if (word.length < 4) return 0;
    if (slug.includes(word)) return SLUG_SCORE;
    if (title.includes(word)) return 5;
    if (tags.includes(word)) return 3;
    return word.length >= 5 && about.includes(word) ? 1 : 0;
  };
}

/** The product's own bot leads the catalogue. */
export const mainBotListingFirst = (listings: RawRecord[]): RawRecord[] => [
  ...listings.filter((listing) => slugOf(listing) === CONCIERGE_SLUG),
  ...listings.filter((listing) => slugOf(listing) !== CONCIERGE_SLUG),
];

/** Puts the bots that suit a task before the others. */
export function rankListings(listings: RawRecord[], query: string): RankedListings {
  const tokens = listingSearchTokens(query);
  if (tokens.length === 0) {
    return { isSearch: false, relevant: mainBotListingFirst(listings), others: [] };
  }
  const intents = showcaseIntents.filter(({ stems }) =>
    tokens.some((token) => stems.some((stem) => handleMatches(token, stem))),
  );
  const scoreOf = (listing: RawRecord): number => {
    const scoreToken = textScorer(listing);
    const text = tokens.reduce((sum, token) => sum + scoreToken(token), 0);
    if (intents.length === 0) return text;
    const slug = slugOf(listing);
    const wanted = intents.reduce(
      (sum, { weights }) => sum + (Object.hasOwn(weights, slug) ? (weights[slug] ?? 0) : 0),
      0,
    );
    // A word in passing says less than the task does.
    return wanted + (text >= SLUG_SCORE ? text : 0);
  };
  const scored = listings.map((listing) => ({ listing, score: scoreOf(listing) }));
  const relevant = scored
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || slugOf(a.listing).localeCompare(slugOf(b.listing)))
    .map(({ listing }) => listing);
  const slugs = new Set(relevant.map(slugOf));
  const others = listings.filter((listing) => !slugs.has(slugOf(listing)));
  return { isSearch: true, relevant, others };
}

/** Both lists without repetitions; of two that are the same, the first stays. */
export function mergeListings(first: RawRecord[], second: RawRecord[]): RawRecord[] {
  const merged = new Map<string, RawRecord>();
  for (const listing of [...first, ...second]) {
    const key = slugOf(listing) || asSentText(listing.listing_id);
    if (key && !merged.has(key)) merged.set(key, listing);
  }
  return [...merged.values()];
}
