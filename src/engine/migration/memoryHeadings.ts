import type { CardCategory } from './migrationDocument';

/** The headings of the sections in an agent's memory file, in their order. */
export const CARD_CATEGORY_HEADINGS: Record<CardCategory, string> = {
  fact: 'Facts',
  decision: 'Decisions',
  project: 'Projects',
  style: 'Style',
  handover: 'Where things stand',
};

export const CARD_CATEGORIES = Object.keys(CARD_CATEGORY_HEADINGS) as CardCategory[];

/** The headings in the notes of a bot that comes from Grok Bot. */
export const GROK_BOT_HEADINGS = {
  all: 'Notes from Grok Bot',
  memories: 'What I remember',
  userFacts: 'About the person',
  handover: 'Where things stand',
};

const ownHeadings = new Set([
  ...Object.values(CARD_CATEGORY_HEADINGS),
  ...Object.values(GROK_BOT_HEADINGS),
  'Work that began by events',
]);

/**
 * Whether Tolva writes this heading itself. Such headings only arrange the notes, while those of
 * people belong to what stands below them.
 */
export const isOwnHeading = (heading: string): boolean =>
  ownHeadings.has(heading) ||
  /^(?:Starting memory|Brought over) from |: routines to recreate$/.test(heading);
