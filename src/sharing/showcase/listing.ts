import type { CatalogListing } from '../../engine/records/listing';

export interface ListingExample {
  prompt: string;
  answer: string;
}

type InManyWords =
  'badge' | 'tags' | 'examples' | 'featured' | 'useCases' | 'rightsLines' | 'disclosureLine';

/** An entry of the showcase in the language of the interface. */
export interface Listing extends Omit<CatalogListing, InManyWords> {
  /** A line of the catalogue about the state of the bot. */
  status: string;
  examples: ListingExample[];
  featured: ListingExample | null;
  useCases: string[];
  rights: string[];
}

/** The product's own bot, which leads the catalogue. */
export const CONCIERGE_SLUG = 'tolvaagent';
