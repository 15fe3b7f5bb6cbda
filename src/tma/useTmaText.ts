import { useCallback } from 'react';
import { useI18n } from '../i18n/I18nProvider';
import rows from '../i18n/telegramPhrases.json';

const englishTexts = new Map(rows.map(([source = '', text = '']) => [source, text]));

/**
 * Returns the translation function of the Mini App and its link dialog, which have a translation
 * table of their own.
 */
export function useTmaText(): (source: string) => string {
  const { language } = useI18n();
  return useCallback(
    (source) => (language === 'ru' ? source : (englishTexts.get(source) ?? source)),
    [language],
  );
}
