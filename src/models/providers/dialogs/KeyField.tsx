import type { ReactNode } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { TextField } from '../../../shell/kit/TextField';

interface KeyFieldProps {
  label: string;
  value: string;
  onChange: (value: string) => void;
  /** True if the engine already has a key, which the typed one replaces. */
  isReplacing?: boolean;
  hint?: ReactNode;
}

/** A field for an API key. The browser neither suggests nor saves the value. */
export function KeyField({ label, value, onChange, isReplacing = false, hint }: KeyFieldProps) {
  const { t } = useI18n();
  return (
    <TextField
      label={label}
      type="password"
      autoComplete="new-password"
      data-autofocus=""
      placeholder={t('Вставьте ключ провайдера')}
      hint={
        isReplacing
          ? t('Ключ уже сохранён. Новый заменит его, только когда движок его примет.')
          : hint
      }
      value={value}
      onChange={(event) => onChange(event.target.value)}
    />
  );
}
