/*
 * Draws the two text fields for the Cartesia model and language. It holds no state: the values
 * come from the form of the parent, and every edit goes back up through the callback.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { TextField } from '../../shell/kit/TextField';
import type { ExtrasForm } from './voiceExtras';

interface CartesiaFieldsProps {
  form: ExtrasForm;
  /**
   * Worked out by the parent, which also blocks saving with it. Here it just decides whether the
   * hint about the language format appears.
   */
  isLanguageValid: boolean;
  /**
   * Gets an object with the one edited field, so the parent has to merge it into the form and not
   * replace the form.
   */
  onChange: (fields: Partial<ExtrasForm>) => void;
}

export function CartesiaFields({ form, isLanguageValid, onChange }: CartesiaFieldsProps) {
  const { t } = useI18n();
  return (
    <fieldset data-r19j-cartesia="">
      <legend>{t('Cartesia')}</legend>
      <div className="advanced-card__pair">
        <TextField
          label={t('Модель')}
          placeholder="sonic-3"
          maxLength={100}
          spellCheck={false}
          value={form.cartesiaModel}
          onChange={({ target }) => onChange({ cartesiaModel: target.value })}
        />
        <TextField
          label={t('Язык')}
          placeholder="ru, en, pt-BR"
          maxLength={6}
          spellCheck={false}
          hint={
            isLanguageValid ? undefined : t('Код языка: две-три буквы, при желании регион (pt-BR).')
          }
          value={form.cartesiaLanguage}
          onChange={({ target }) => onChange({ cartesiaLanguage: target.value })}
        />
      </div>
      <small>{t('После сохранения эти поля показываются пустыми, но действуют.')}</small>
    </fieldset>
  );
}
