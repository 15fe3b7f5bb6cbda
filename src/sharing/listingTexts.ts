import { asRecord, asSentText, isRecord, type RawRecord } from '../engine/records/coerce';
import { currentLanguage } from '../i18n/translate';
import {
  fieldInLanguage,
  localizeCatalogText,
  localizeExamples,
  localizePrompt,
} from './catalogTexts';

/** English names of the bots that every showcase has, by their slugs. */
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

interface ListingExample {
  prompt: string;
  answer: string;
}

export const localizeListingExample = (example: unknown): ListingExample => ({
  prompt: localizePrompt(example),
  answer: fieldInLanguage(
    example,
    ['outcome_ru', 'answer', 'result'],
    ['outcome_en', 'answer', 'result'],
  ),
});

const isFilled = ({ prompt, answer }: ListingExample) => prompt !== '' || answer !== '';

/** A text that the engine may have in both languages and in one that serves for both. */
function inLanguage(listing: RawRecord, name: string): string {
  return asSentText(listing[`${name}_${currentLanguage()}`]) || asSentText(listing[name]);
}

/** An entry of the showcase with its texts in the language of the interface. */
export function localizeListing(listing: RawRecord): RawRecord {
  const slug = asSentText(listing.slug);
  const isKnown = currentLanguage() === 'en' && Object.hasOwn(catalogEnglishTexts, slug);
  const [title, tagline] = (isKnown && catalogEnglishTexts[slug]) || [];
  const translated = (text: unknown, english: string | undefined) =>
    english && /[А-яЁё]/.test(asSentText(text)) ? english : localizeCatalogText(text);
  const featured = localizeListingExample(listing.featured_example);
  const disclosure = inLanguage(listing, 'disclosure_line');
  const badge = inLanguage(listing, 'badge');
  const rights = localizeExamples(listing.rights_lines);
  const further = ['price_display_text', 'payment_disclaimer']
    .filter((name) => listing[name] !== undefined && listing[name] !== null)
    .map((name) => [name, localizeCatalogText(listing[name])]);
  return {
    ...listing,
    ...Object.fromEntries(further),
    title: translated(listing.title, title),
    tagline: translated(listing.tagline, tagline),
    featured_example: isRecord(listing.featured_example) && isFilled(featured) ? featured : null,
    ...(Array.isArray(listing.examples) && {
      examples: listing.examples.map(asRecord).map(localizeListingExample).filter(isFilled),
    }),
    disclosure_line: disclosure,
    ...(badge && { catalog_badge: badge }),
    rights_lines: disclosure && !rights.includes(disclosure) ? [disclosure, ...rights] : rights,
    creator_display_name: localizeCatalogText(listing.creator_display_name),
    use_cases: localizeExamples(listing.use_cases),
  };
}
