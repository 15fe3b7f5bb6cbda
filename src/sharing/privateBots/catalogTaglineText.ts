/*
 * Chooses the text shown for a bot's tagline: a fixed translation for two known slugs, otherwise
 * the result of `localizeCatalogText`.
 */
import { translate } from '../../i18n/translate';
import { localizeCatalogText } from '../catalogTexts';
import type { CatalogBot } from './botCatalog';

/** The engine sends the taglines of these two bots in English only. */
const translatedTaglines: Record<string, [tagline: string, key: string]> = {
  vantrel: ['Personal concierge & lifestyle assistant (code required)', 'r20e.cat_tagline_vantrel'],
  tolvaagent: [
    'Connect your Telegram @tolvaagent via /connect code',
    'r20e.cat_tagline_tolvaagent',
  ],
};

export function catalogTaglineText({ slug, tagline }: CatalogBot): string {
  const [line, key] = (Object.hasOwn(translatedTaglines, slug) && translatedTaglines[slug]) || [];
  // The translation applies only while the tagline equals the known English line. If the engine
  // sends a new text, that text is used instead.
  return key && line === tagline.trim() ? translate(key) : localizeCatalogText(tagline);
}
