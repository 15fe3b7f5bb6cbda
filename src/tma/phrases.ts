import { useCallback } from 'react';
import { useI18n } from '../i18n/I18nProvider';
import rows from '../i18n/telegramPhrases.json';

const english = new Map(rows.map(([source = '', text = '']) => [source, text]));

/** The texts of the Mini App and of its link dialog, which have a table of their own. */
export function useTmaText(): (source: string) => string {
  const { language } = useI18n();
  return useCallback(
    (source) => (language === 'ru' ? source : (english.get(source) ?? source)),
    [language],
  );
}
