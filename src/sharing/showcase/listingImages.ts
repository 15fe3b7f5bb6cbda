import type { Listing } from './listing';

/**
 * The icon for a listing without a picture. The first row with a matching word wins, wherever the
 * word occurs.
 */
const themes = {
  compass: ['travel', 'hotel', 'flight', 'concierge', 'tolvaagent'],
  shield: ['contract', 'nda', 'legal'],
  receipt: ['invoice', 'vat', 'account', 'tax', 'month'],
  globe: ['country', 'launch', 'global'],
  briefcase: ['chief', 'founder', 'exec', 'office'],
  wallet: ['spend', 'saas', 'finance', 'budget'],
  sparkles: ['growth', 'content', 'market'],
  users: ['hr', 'hiring', 'recruit', 'team'],
  code: ['engineer', 'code', 'dev', 'sec'],
};

export type ListingTheme = keyof typeof themes | 'bot';

export function listingTheme({ slug, category }: Pick<Listing, 'slug' | 'category'>): ListingTheme {
  const text = `${slug} ${category}`.toLowerCase();
  const found = Object.entries(themes).find(([, words]) =>
    words.some((word) => text.includes(word)),
  );
  return (found?.[0] as ListingTheme | undefined) ?? 'bot';
}

/** The built-in showcase bots, whose covers are part of the client. */
const slugsWithCover = [
  'tolvaagent',
  'tolva-concierge',
  'travel-architect',
  'contract-nda-reviewer',
  'invoice-vat-month-end',
  'country-launch-pack',
  'founders-chief-of-staff',
  'spend-saas-auditor',
  'growth-content-studio',
  'hr-hiring-copilot',
  'engineering-pack',
];

export function listingCoverUrl({
  slug,
  cover,
  avatar,
}: Pick<Listing, 'slug' | 'cover' | 'avatar'>): string | null {
  if (slugsWithCover.includes(slug)) return `/marketplace/covers/cover-${slug}-v2.webp`;
  return [cover, avatar].find((address) => /^(https:\/\/|\/|data:image\/)/.test(address)) ?? null;
}
