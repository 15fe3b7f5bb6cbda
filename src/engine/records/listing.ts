/*
 * Turns a raw showcase entry from the engine into a listing in which every field is set, so that
 * readers do not have to handle missing ones. The value is first coerced to a record, then each
 * field is read by a helper that brings its own fallback. Texts in two languages and examples have
 * small readers of their own. No state is kept between calls.
 */
import {
  type BilingualText,
  type CatalogText,
  normalizeCatalogTexts,
  readBilingualText,
  readPrompt,
} from './catalogText';
import {
  asList,
  asNumber,
  asRecord,
  asSentText,
  asTrue,
  httpUrlOrNull,
  isRecord,
  nonEmptyText,
  oneOf,
  type RawRecord,
} from './coerce';

export interface CatalogExample {
  prompt: BilingualText;
  answer: BilingualText;
}

/** An entry of the showcase, with its original texts. */
export interface CatalogListing {
  id: string;
  slug: string;
  title: string;
  tagline: string;
  author: string;
  /**
   * An entry with a missing or unrecognized badge counts as `new`.
   */
  trust: 'tolva_pick' | 'verified' | 'new';
  /** A short line about the state of the bot. */
  badge: BilingualText;
  category: string;
  tags: string[];
  examples: CatalogExample[];
  featured: CatalogExample | null;
  useCases: CatalogText[];
  rightsLines: CatalogText[];
  disclosureLine: BilingualText;
  /** Who can read the messages to the bot. */
  disclosure: string;
  price: string;
  paymentNote: string;
  website: string | null;
  cover: string;
  avatar: string;
  hasDemo: boolean;
  /**
   * Never 0, because a sent 0 is replaced by the default too. Whether there is a demo is told by
   * `hasDemo`, not by this number.
   */
  demoMessages: number;
  refCreator: string | null;
  /** The current user has published the entry. */
  isMine: boolean;
}

const DEFAULT_DEMO_MESSAGES = 3;

/**
 * The names `answer` and `result` are passed for both languages, after the field of the language
 * itself.
 */
const readExample = (example: unknown): CatalogExample => ({
  prompt: readPrompt(example),
  answer: readBilingualText(
    asRecord(example),
    ['outcome_ru', 'answer', 'result'],
    ['outcome_en', 'answer', 'result'],
  ),
});

/** The engine may send a text in both languages, or one text for both. */
function readTranslatedText(raw: RawRecord, name: string, fallback = ''): BilingualText {
  const text = asSentText(raw[name]) || fallback;
  // An empty translation falls back as well as a missing one. With only `badge_ru` and `badge`
  // sent, `ru` is the first and `en` is the second.
  return { ru: asSentText(raw[`${name}_ru`]) || text, en: asSentText(raw[`${name}_en`]) || text };
}

export function normalizeListing(value: unknown): CatalogListing {
  const raw = asRecord(value);
  const text = (name: string) => asSentText(raw[name]);
  return {
    id: text('listing_id'),
    slug: text('slug'),
    title: text('title'),
    tagline: text('tagline'),
    author: text('creator_display_name'),
    trust: oneOf(raw.trust_badge, ['tolva_pick', 'verified']) ?? 'new',
    badge: readTranslatedText(raw, 'badge', text('catalog_badge')),
    category: text('category'),
    tags: asList(raw.tags).map((tag) => asSentText(tag)),
    examples: asList(raw.examples).map(readExample),
    featured: isRecord(raw.featured_example) ? readExample(raw.featured_example) : null,
    useCases: normalizeCatalogTexts(raw.use_cases),
    rightsLines: normalizeCatalogTexts(raw.rights_lines),
    disclosureLine: readTranslatedText(raw, 'disclosure_line'),
    disclosure: text('disclosure_mode'),
    price: text('price_display_text'),
    paymentNote: text('payment_disclaimer'),
    website: httpUrlOrNull(raw.external_url),
    cover: text('cover_url'),
    avatar: text('avatar'),
    hasDemo: asTrue(raw.demo_enabled),
    demoMessages: asNumber(raw.demo_max_turns) || DEFAULT_DEMO_MESSAGES,
    refCreator: nonEmptyText(raw.ref_creator_id),
    isMine: asTrue(raw.is_mine),
  };
}
