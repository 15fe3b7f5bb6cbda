/*
 * Finds English versions of connector texts, mostly with the Russian text itself as the key, so a
 * reworded Russian text loses its translation until the table is changed too. Form messages are
 * tried as a whole and then against patterns; for catalogue texts, a value in the spec's own `en`
 * comes before the shared tables.
 */
import type { ConnectorSpec } from '../../engine/connectors/types';
import { CONNECTOR_FORM_PATTERNS_EN } from './englishMessages';
import {
  CONNECTOR_CATEGORY_EN,
  CONNECTOR_FIELD_TEXT_EN,
  CONNECTOR_NAME_EN,
  CONNECTOR_NOTICE_EN,
  CONNECTOR_SUBTITLE_EN,
} from './englishTexts';
import { CONNECTOR_FORM_TEXT_EN } from './messages';

// The catalogue is written in Russian. The functions in this file return its texts in the user's
// language, or in Russian if there is no translation.

function translateFormMessage(message: string): string {
  const exactText = CONNECTOR_FORM_TEXT_EN.get(message);
  if (exactText !== undefined) return exactText;
  // The first pattern that matches wins, so their order matters.
  for (const [russian, english] of CONNECTOR_FORM_PATTERNS_EN) {
    const found = russian.exec(message);
    // Element 0 is the whole match. Only the captured parts, such as a name or a count, are passed
    // on, in their order in the pattern.
    if (found) return english(...found.slice(1));
  }
  return message;
}

export const translateConnectorText = (message: string, language: string): string =>
  language === 'en' ? translateFormMessage(message) : message;

export const localizedConnectorName = ({ name }: ConnectorSpec, language: string): string =>
  (language === 'en' && CONNECTOR_NAME_EN.get(name)) || name;

export function connectorSubtitleText(
  { subtitle, en }: ConnectorSpec,
  language: string,
): string | undefined {
  // Without a Russian subtitle nothing is shown, even if `en` has one.
  if (!subtitle || language !== 'en') return subtitle;
  return en?.subtitle ?? CONNECTOR_SUBTITLE_EN.get(subtitle) ?? subtitle;
}

export const connectorCategoryText = ({ category, en }: ConnectorSpec, language: string): string =>
  language === 'en' ? (en?.category ?? CONNECTOR_CATEGORY_EN.get(category) ?? category) : category;

/**
 * Notices are found by connector id, so a changed Russian notice keeps its old translation.
 */
export const connectorNoticeText = ({ id, notice, en }: ConnectorSpec, language: string): string =>
  language === 'en' ? (en?.notice ?? CONNECTOR_NOTICE_EN[id] ?? notice) : notice;

export const connectorFieldText = (text = '', language = 'ru'): string =>
  language === 'en' ? (CONNECTOR_FIELD_TEXT_EN.get(text) ?? text) : text;
