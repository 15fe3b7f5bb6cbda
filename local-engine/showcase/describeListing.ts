/*
 * Builds the description of a showcase listing that the client displays, in the language asked
 * for. Texts come from the listing itself or, if it has none, from the built-in bots, and the
 * fields around them depend on whether the showcase account or another author owns it. Nothing is
 * stored or changed.
 */
import type { Language } from '../base/texts/language';
import type { Workspace } from '../context';
import { getPersonName } from '../rooms/roomMembers';
import { SHOWCASE_ACCOUNT } from '../sharing/hostModel';
import { builtInPriceTexts, findBuiltInListing } from './builtInListings';
import { MAX_DEMO_TURNS } from './demoLimits';
import type { Listing, ListingTexts } from './listings';

const permissionLines: Record<Language, string[]> = {
  en: ['With the bot · Chat', 'This computer · access off'],
  ru: ['С ботом · Чат', 'Этот компьютер · доступ выключен'],
};

const noPriceTexts: Record<Language, string> = {
  en: 'The author has not set a price. Asking for access is free.',
  ru: 'Автор не назвал цену. Заявка на доступ ничего не стоит.',
};

/**
 * The listing's own texts win over built-in ones. If there are neither, the slug serves as the
 * title and the demo is off, so the listing can still be shown.
 */
function getListingTexts(language: Language, { slug, texts }: Listing): ListingTexts {
  const builtIn = findBuiltInListing(slug)?.texts[language];
  if (texts || !builtIn)
    return texts ?? { title: slug, tagline: '', useCases: [], examples: [], hasDemo: false };
  const { title, tagline, useCase, request: prompt, answer } = builtIn;
  return { title, tagline, useCases: [useCase], examples: [{ prompt, answer }], hasDemo: true };
}

/** Describes a listing for the client. `reader` is the account of the signed-in person, if any. */
export function describeListing(
  w: Workspace,
  listing: Listing,
  language: Language,
  reader?: string,
) {
  const { id, slug, ownerId, createdAt } = listing;
  const isOwn = ownerId === SHOWCASE_ACCOUNT;
  const { title, tagline, useCases, examples, price, website, hasDemo } = getListingTexts(
    language,
    listing,
  );
  // Price, website and disclaimer are left out entirely when they do not apply, rather than sent
  // as null. The two disclaimer conditions exclude each other, and a listing by another author
  // that names a price gets neither.
  return {
    listing_id: id,
    slug,
    title,
    tagline,
    creator_display_name: isOwn ? 'Tolva' : getPersonName({ ...w, language }, ownerId),
    trust_badge: isOwn ? 'tolva_pick' : 'new',
    category: findBuiltInListing(slug)?.category ?? '',
    tags: [],
    use_cases: useCases,
    featured_example: examples[0] ?? null,
    examples,
    rights_lines: permissionLines[language],
    ...(price && { price_display_text: price }),
    ...(website && { external_url: website }),
    ...(isOwn && { payment_disclaimer: builtInPriceTexts[language] }),
    ...(!isOwn && !price && { payment_disclaimer: noPriceTexts[language] }),
    is_mine: ownerId === reader,
    demo_enabled: hasDemo,
    demo_max_turns: MAX_DEMO_TURNS,
    ref_creator_id: null,
    created_at: createdAt,
  };
}
