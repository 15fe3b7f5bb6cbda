import type { CatalogListing } from '../../engine/records/listing';

export interface ListingExample {
  prompt: string;
  answer: string;
}

type LocalizedFields =
  'badge' | 'tags' | 'examples' | 'featured' | 'useCases' | 'rightsLines' | 'disclosureLine';

/** A showcase listing with its texts in the interface language. */
export interface Listing extends Omit<CatalogListing, LocalizedFields> {
  /** The engine's text about the state of the bot. */
  status: string;
  examples: ListingExample[];
  featured: ListingExample | null;
  useCases: string[];
  rights: string[];
}

/** The product's own bot, which comes first in the list. */
export const CONCIERGE_SLUG = 'tolvaagent';
