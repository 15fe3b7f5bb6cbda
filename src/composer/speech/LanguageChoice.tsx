/*
 * Offers the dictation language as a select, alone or under a compact label. Both components read
 * and write the shared dictationLanguage store, so a choice made in one place also applies in the
 * other.
 */
import { ChevronDown } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { DICTATION_LANGUAGES, dictationLanguage } from './languages';

export function LanguageChoice({ disabled }: { disabled?: boolean }) {
  const { t } = useI18n();
  const code = useStore(dictationLanguage, (value) => value);
  return (
    <select
      className="dictation-474__language"
      aria-label={t('Язык диктовки')}
      title={t('Язык диктовки')}
      disabled={disabled}
      value={code}
      onChange={({ target }) => dictationLanguage.set(target.value)}
    >
      {DICTATION_LANGUAGES.map(({ code, label }) => (
        <option key={code} value={code}>
          {label}
        </option>
      ))}
    </select>
  );
}

/** The language selection as a small label beside the microphone button. */
export function CompactLanguageChoice() {
  // The label shows the code in capitals, so 'en' becomes 'EN', while 'auto' shows an arrow. It is
  // hidden from screen readers, because the select already announces its value.
  const code = useStore(dictationLanguage, (value) => value);
  return (
    <div className="dictation-474__meta">
      <span aria-hidden="true">{code === 'auto' ? <ChevronDown /> : code.toUpperCase()}</span>
      <LanguageChoice />
    </div>
  );
}
