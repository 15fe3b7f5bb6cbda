/*
 * Checks the search over showcase listings from the words of a query to the order of the results,
 * and the merging of pages. The listings pass through normalizeListing first, so that fields left
 * out here have the form that the ranking reads.
 */
import { expect, it } from 'vitest';
import { normalizeListing } from '../../engine/records/listing';
import { listingSearchTokens, mergeListings, rankListings } from './rankListings';

/**
 * "tolvaagent" is fourth here, so its first place without a search must come from the ranking.
 */
const slugs = [
  'zebra',
  'tolva-concierge',
  'travel-architect',
  'tolvaagent',
  'contract-nda-reviewer',
  'founders-chief-of-staff',
  'spend-saas-auditor',
];
const listings = [
  ...slugs.map((slug) => ({ slug, title: slug })),
  { slug: 'weather', title: 'Hotel weather', tags: ['forecast'], tagline: 'Umbrella or not' },
].map(normalizeListing);

// "Hotel weather" is missing from the hotel results although its title matches: the query hits a
// known topic, and a title match of 5 is below the 18 needed to count there. Without a topic,
// weaker matches suffice, such as the tag "forecast" (3) or the tagline word "umbrella" (1). "the
// bot" is still a search, but its words are too short to match inside a text.
it.each([
  ['Find a hotel', ['tolvaagent', 'travel-architect', 'tolva-concierge']],
  ['Найти отель и рейс', ['tolvaagent', 'travel-architect', 'tolva-concierge']],
  ['Review a contract', ['contract-nda-reviewer', 'tolva-concierge']],
  ['Проверить договор', ['contract-nda-reviewer', 'tolva-concierge']],
  ['Check stock levels', ['spend-saas-auditor']],
  ['Проверить остатки на складе', ['spend-saas-auditor']],
  ['Sort my email', ['founders-chief-of-staff']],
  ['Разобрать почту', ['founders-chief-of-staff']],
  ['@tolvaagent', ['tolvaagent']],
  ['ZEBRA, please!', ['zebra']],
  ['forecast', ['weather']],
  ['umbrella', ['weather']],
  ['the bot', []],
])('a search for "%s" finds the bots %j', (query, expected) => {
  const { isSearch, relevant, others } = rankListings(listings, query);
  expect(isSearch).toBe(true);
  expect(relevant.map(({ slug }) => slug)).toEqual(expected);
  // No listing may get lost or appear in both groups.
  expect(relevant.length + others.length).toBe(listings.length);
});

it('without a search, shows all listings with the Tolva bot first', () => {
  // "!?" contains no letters or digits, so it leaves no words and counts as no search.
  for (const query of ['', '  ', '!?']) {
    const { isSearch, relevant } = rankListings(listings, query);
    expect([isSearch, relevant.length, relevant[0]?.slug]).toEqual([
      false,
      listings.length,
      'tolvaagent',
    ]);
  }
});

it('ignores small words in a search unless there are no others', () => {
  expect(listingSearchTokens('Find a hotel')).toEqual(['hotel']);
  expect(listingSearchTokens('the bot')).toEqual(['the', 'bot']);
});

// The entry with only a title has neither slug nor id and is dropped.
it('merges pages of listings by slug or id, and keeps the first entry', () => {
  const [first, second] = [
    [{ slug: 'a', title: 'new' }, { listing_id: '1' }],
    [{ slug: 'a', title: 'old' }, { listing_id: '1' }, { title: 'nobody' }, { slug: 'b' }],
  ].map((page) => page.map(normalizeListing));
  const merged = mergeListings(first ?? [], second ?? []);
  expect(merged.map(({ slug, id, title }) => [slug, id, title])).toEqual([
    ['a', '', 'new'],
    ['', '1', ''],
    ['b', '', ''],
  ]);
});
