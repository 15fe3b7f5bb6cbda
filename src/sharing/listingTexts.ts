/*
 * Turns a catalog record into the listing that the showcase displays, with each text resolved for
 * the current language. Built-in bots get their English title and tagline from a table here, and
 * other texts go through the shared catalog helpers. Examples are localized first and filtered
 * afterwards, so that entries without any text don't reach the showcase. The language is read on
 * every call, so a result must be computed again after the language changes.
 */
import type { CatalogExample, CatalogListing } from '../engine/records/listing';
import { currentLanguage } from '../i18n/translate';
import { localizeCatalogText, localizeExamples, resolveCatalogText } from './catalogTexts';
import type { Listing, ListingExample } from './showcase/listing';

/** The English texts of the built-in showcase bots, by slug. */
const catalogEnglishTexts: Record<string, [title: string, tagline: string]> = {
  'tolva-concierge': [
    'Tolva Concierge',
    'A single entry point that knows which specialist agent to delegate each task to, returning a ready answer instead of a menu of ten bots.',
  ],
  'travel-architect': [
    'Travel & Tax Residency Architect',
    "Builds your itinerary and tracks Schengen stay days and tax-residency thresholds — without buying tickets on Tolva's behalf.",
  ],
  'contract-nda-reviewer': [
    'Contract & NDA Reviewer',
    'Reads your contract and highlights what stands out from a standard NDA or short vendor agreement, referencing open EU law — without giving sign-off legal advice.',
  ],
  'invoice-vat-month-end': [
    'Invoices, VAT & Month-End Close',
    "Reconciles a small business's month from bank exports and PDF invoices: what is paid, what is missing a document, and whether VAT IDs match open EU checks.",
  ],
  'country-launch-pack': [
    'Country Launch Pack: EU/Estonia, UAE & US',
    'A pre-first-client checklist for Estonia, the UAE, and the US based on official public sources — without promising you are already clear to incorporate.',
  ],
  'founders-chief-of-staff': [
    "Founder's Chief of Staff",
    'Every morning gathers your email, meetings, and open commitments into a single “what to move today” brief and remembers people and deals across days.',
  ],
  'spend-saas-auditor': [
    'Subscriptions & Spend Auditor',
    'Reviews your card exports and service list to spot duplicate charges and tools untouched for 60 days — focused on cutting your bill, not tax optimization.',
  ],
  'growth-content-studio': [
    'Growth & Content Studio',
    'Turns a single product fact into a draft post, a short landing page, and a pre-publish checklist — with no auto-posting.',
  ],
  'hr-hiring-copilot': [
    'Hiring Without an ATS',
    'Collects interview slots and builds a concise candidate brief from the materials you share, without needing a separate HR platform.',
  ],
  'engineering-pack': [
    'Engineering Pack: Review, Secrets & Launch',
    'Before shipping, checks code style, scans for leaked keys in the repo, and compiles a short manual pre-release checklist.',
  ],
};

const localizeExample = ({ prompt, answer }: CatalogExample): ListingExample => ({
  prompt: resolveCatalogText(prompt),
  answer: resolveCatalogText(answer),
});

/**
 * One filled side is enough: an example with a prompt but no answer is kept.
 */
const isFilled = ({ prompt, answer }: ListingExample) => prompt !== '' || answer !== '';

/** Returns a showcase listing with its texts in the interface language. */
export function localizeListing(listing: CatalogListing): Listing {
  const { slug, badge, disclosureLine } = listing;
  const language = currentLanguage();
  // The own-property check matters because the slug is data. A slug such as "constructor" would
  // otherwise find an inherited function, and destructuring that as an array would throw.
  const isKnown = language === 'en' && Object.hasOwn(catalogEnglishTexts, slug);
  // For other languages and unknown slugs the empty array leaves both names undefined, so
  // `translated` falls back to the general translation.
  const [title, tagline] = (isKnown && catalogEnglishTexts[slug]) || [];
  // The built-in English replaces only text that contains Cyrillic letters. For
  // "travel-architect", a Russian title becomes "Travel & Tax Residency Architect", while a
  // tagline of "Own words" passes through `localizeCatalogText` instead.
  const translated = (text: string, english: string | undefined) =>
    english && /[А-яЁё]/.test(text) ? english : localizeCatalogText(text);
  const featured = listing.featured && localizeExample(listing.featured);
  const disclosed = disclosureLine[language];
  // Localized before the comparison with `disclosed`, so that both are in the same language.
  // Otherwise "Только чат" would not match "Chat only", and the same statement would appear twice.
  // A disclosure that isn't among the rights goes first.
  const rights = localizeExamples(listing.rightsLines);
  return {
    ...listing,
    title: translated(listing.title, title),
    tagline: translated(listing.tagline, tagline),
    author: localizeCatalogText(listing.author),
    status: badge[language],
    examples: listing.examples.map(localizeExample).filter(isFilled),
    featured: featured && isFilled(featured) ? featured : null,
    useCases: localizeExamples(listing.useCases),
    rights: disclosed && !rights.includes(disclosed) ? [disclosed, ...rights] : rights,
    price: localizeCatalogText(listing.price),
    paymentNote: localizeCatalogText(listing.paymentNote),
  };
}
