import { useI18n } from '../../i18n/I18nProvider';
import { TextField } from '../../shell/kit/TextField';

interface AppCodeFieldProps {
  value: string;
  onChange: (code: string) => void;
}

/** For a code of the authenticator app, which stands for a passkey. */
export function AppCodeField({ value, onChange }: AppCodeFieldProps) {
  const { t } = useI18n();
  return (
    <TextField
      label={t('Код из приложения-аутентификатора')}
      hint={t('Нужен, если под рукой нет ни одного Passkey.')}
      autoComplete="one-time-code"
      maxLength={20}
      value={value}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}
