/*
 * Shows a controlled text field for an authenticator code, or nothing if the account has no such
 * app. The parent holds the code and decides whether it is needed.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { TextField } from '../../shell/kit/TextField';
import type { PasskeyStatus } from '../passkeys/listPasskeys';
import { lostAppHint } from './appCode';

interface AppCodeFieldProps {
  recovery: PasskeyStatus['recovery2fa'];
  value: string;
  onChange: (code: string) => void;
  autoFocus?: boolean;
  disabled?: boolean;
}

/** For a code of the authenticator app, which confirms a change where there is one. */
export function AppCodeField({ recovery, onChange, ...input }: AppCodeFieldProps) {
  const { t } = useI18n();
  // With a passkey as well, the hint presents the code as a fallback; without one, it tells what
  // to do about a lost app.
  if (!recovery.totpEnabled) return null;
  return (
    <TextField
      {...input}
      label={t('Код из приложения-аутентификатора')}
      hint={
        recovery.passkeyEnabled ? t('Нужен, если под рукой нет ни одного Passkey.') : lostAppHint()
      }
      autoComplete="one-time-code"
      maxLength={20}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}
