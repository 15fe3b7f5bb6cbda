import {
  asList,
  asNumber,
  asRecord,
  asSentText,
  httpUrlOrNull,
  nonEmptyText,
  type RawRecord,
} from '../../engine/records/coerce';
import { localizeListing } from '../listingTexts';

interface ListingExample {
  prompt: string;
  answer: string;
}

/** An entry of the showcase in the language of the interface. */
export interface Listing {
  id: string;
  slug: string;
  title: string;
  tagline: string;
  author: string;
  trust: 'tolva_pick' | 'verified' | 'new';
  /** A line of the catalogue about the state of the bot. */
  status: string;
  category: string;
  examples: ListingExample[];
  featured: ListingExample | null;
  useCases: string[];
  rights: string[];
  /** Who can read what is written to the bot. */
  disclosure: string;
  price: string;
  paymentNote: string;
  website: string | null;
  cover: string;
  avatar: string;
  hasDemo: boolean;
  demoMessages: number;
  refCreator: string | null;
  /** The viewer has published it. */
  isMine: boolean;
}

const DEMO_MESSAGES = 3;

const readExample = (value: unknown): ListingExample => {
  const { prompt, answer } = asRecord(value);
  return { prompt: asSentText(prompt), answer: asSentText(answer) };
};

/** What the catalogue sent, as a card shows it. Read anew for each language. */
export function readListing(raw: RawRecord): Listing {
  const shown = localizeListing(raw);
  const text = (name: string) => asSentText(shown[name]);
  const badge = text('trust_badge');
  return {
    id: text('listing_id'),
    slug: text('slug'),
    title: text('title'),
    tagline: text('tagline'),
    author: text('creator_display_name'),
    trust: badge === 'tolva_pick' || badge === 'verified' ? badge : 'new',
    status: text('catalog_badge'),
    category: text('category'),
    examples: asList(shown.examples).map(readExample),
    featured: shown.featured_example ? readExample(shown.featured_example) : null,
    useCases: asList(shown.use_cases).map((one) => asSentText(one)),
    rights: asList(shown.rights_lines).map((one) => asSentText(one)),
    disclosure: text('disclosure_mode'),
    price: text('price_display_text'),
    paymentNote: text('payment_disclaimer'),
    website: httpUrlOrNull(shown.external_url),
    cover: text('cover_url'),
    avatar: text('avatar'),
    hasDemo: shown.demo_enabled === true,
    demoMessages: asNumber(shown.demo_max_turns) || DEMO_MESSAGES,
    refCreator: nonEmptyText(shown.ref_creator_id),
    isMine: shown.is_mine === true,
  };
}

/** The product's own bot, which leads the catalogue. */
export const CONCIERGE_SLUG = 'tolvaagent';
