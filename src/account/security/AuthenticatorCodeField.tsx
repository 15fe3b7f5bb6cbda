/*
 * Renders the code input shared by the passkey form and the confirmation dialog. Both keep the
 * code themselves and check it with `needsAuthenticatorCode`, so this component only displays and
 * reports it.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { TextField } from '../../shell/kit/TextField';
import type { PasskeyStatus } from '../passkeys/listPasskeys';
import { lostAuthenticatorHint } from './authenticatorCode';

interface AuthenticatorCodeFieldProps {
  recovery: PasskeyStatus['recovery2fa'];
  value: string;
  onChange: (code: string) => void;
  autoFocus?: boolean;
  disabled?: boolean;
}

/**
 * The field for the authenticator code that confirms a change. Hidden if the account has no
 * authenticator app.
 */
export function AuthenticatorCodeField({
  recovery,
  onChange,
  ...input
}: AuthenticatorCodeFieldProps) {
  const { t } = useI18n();
  // Parents can render the field without checking for an app first. The limit of 20 characters
  // leaves room for more than a six-digit code.
  if (!recovery.totpEnabled) return null;
  return (
    <TextField
      {...input}
      label={t('Код из приложения-аутентификатора')}
      hint={
        recovery.passkeyEnabled
          ? t('Нужен, если под рукой нет ни одного Passkey.')
          : lostAuthenticatorHint()
      }
      autoComplete="one-time-code"
      maxLength={20}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}
