/*
 * Shows one button for each choice and marks the one that equals the language in the context. A
 * click hands the choice to setLanguage, and the provider then renders this component again with
 * the new language and a new t. The compact form leaves out the visible label, but the group keeps
 * its aria-label.
 */
import { Languages } from 'lucide-react';
import { useI18n } from './I18nProvider';
import './LanguageSwitcher.css';

/**
 * The names are not translated, so each language can be found by users who cannot read the current
 * one.
 */
const choices = [
  { language: 'en', label: 'EN', name: 'English' },
  { language: 'ru', label: 'RU', name: 'Русский' },
] as const;

export function LanguageSwitcher({ compact = false }: { compact?: boolean }) {
  const { language, setLanguage, t } = useI18n();
  return (
    <div className={compact ? 'language-switcher language-switcher--compact' : 'language-switcher'}>
      {!compact && (
        <span className="language-switcher__label">
          <Languages size={17} strokeWidth={1.75} aria-hidden />
          {t('Язык')}
        </span>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this group has only buttons */}
      <div className="language-switcher__options" role="group" aria-label={t('Язык интерфейса')}>
        {choices.map((choice) => (
          <button
            key={choice.language}
            type="button"
            lang={choice.language}
            aria-label={choice.name}
            aria-pressed={choice.language === language}
            className={choice.language === language ? 'is-active' : undefined}
            onClick={() => {
              // Without this check, a click on the active button would write the language to the
              // storage.
              if (choice.language !== language) setLanguage(choice.language);
            }}
          >
            {choice.label}
          </button>
        ))}
      </div>
    </div>
  );
}
