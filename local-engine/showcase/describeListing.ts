import type { Language } from '../base/words/language';
import type { Workspace } from '../context';
import { nameOfPerson } from '../rooms/people';
import { MOST_TURNS } from './demoLimits';
import { type Listing, type ListingTexts, SHOWCASE } from './listings';
import { findOwn, ownTerms } from './ownListings';

const rightsLines: Record<Language, string[]> = {
  en: ['With the bot · Chat', 'This computer · access off'],
  ru: ['С ботом · Чат', 'Этот компьютер · доступ выключен'],
};

/** Stands where nobody names a price. */
const withoutPrice: Record<Language, string> = {
  en: 'The author names no price. Asking for access costs nothing.',
  ru: 'Автор не назвал цену. Заявка на доступ ничего не стоит.',
};

function textsIn(language: Language, { slug, texts }: Listing): ListingTexts {
  const own = findOwn(slug)?.texts[language];
  if (texts || !own)
    return texts ?? { title: slug, tagline: '', useCases: [], examples: [], hasDemo: false };
  const { title, tagline, useCase, request: prompt, answer } = own;
  return { title, tagline, useCases: [useCase], examples: [{ prompt, answer }], hasDemo: true };
}

/** An entry of the showcase as its cards read it; `reader` is nobody without a session. */
export function describeListing(
  w: Workspace,
  listing: Listing,
  language: Language,
  reader?: string,
) {
  const { id, slug, ownerId, createdAt } = listing;
  const isOwn = ownerId === SHOWCASE;
  const { title, tagline, useCases, examples, price, website, hasDemo } = textsIn(
    language,
    listing,
  );
  return {
    listing_id: id,
    slug,
    title,
    tagline,
    creator_display_name: isOwn ? 'Tolva' : nameOfPerson({ ...w, language }, ownerId),
    trust_badge: isOwn ? 'tolva_pick' : 'new',
    category: findOwn(slug)?.category ?? '',
    tags: [],
    use_cases: useCases,
    featured_example: examples[0] ?? null,
    examples,
    rights_lines: rightsLines[language],
    ...(price && { price_display_text: price }),
    ...(website && { external_url: website }),
    ...(isOwn && { payment_disclaimer: ownTerms[language] }),
    ...(!isOwn && !price && { payment_disclaimer: withoutPrice[language] }),
    is_mine: ownerId === reader,
    demo_enabled: hasDemo,
    demo_max_turns: MOST_TURNS,
    ref_creator_id: null,
    created_at: createdAt,
  };
}
