/*
 * Collects a name for a new passkey and, if the account requires it, an authenticator code, then
 * passes both to `add`. The state of the attempt lives in `security.adding`; the form itself holds
 * only the two inputs. An error replaces the hint under the button, except for the request to
 * press again, which appears as a normal status.
 */
import { type FormEvent, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { AuthenticatorCodeField } from './AuthenticatorCodeField';
import { needsAuthenticatorCode } from './authenticatorCode';
import { PasskeyAlternatives } from './PasskeyAlternatives';
import { securityCodeText } from './securityErrors';
import type { Security } from './useSecurity';

/**
 * With these errors, trying again in the same window may not help, so the form also offers
 * `PasskeyAlternatives`.
 */
const wrongAddressCodes = ['passkey_origin_unsupported', 'passkey_timeout'];

export function AddPasskeyForm({ security, onDone }: { security: Security; onDone: () => void }) {
  const { t } = useI18n();
  const { adding, add, isBusy, status } = security;
  const [label, setLabel] = useState('');
  const [code, setCode] = useState('');
  const name = label.trim();
  // Locks the fields only while a passkey is being added, whereas `isBusy` blocks the button.
  const isAdding = adding.running !== null;
  const recovery = status?.recovery2fa;
  // A name of spaces alone is not enough, because `name` is trimmed. Until `status` has loaded
  // there is no `recovery`, so no code field is shown and none is demanded.
  const isReady = name !== '' && !isBusy && !(recovery && needsAuthenticatorCode(recovery, code));
  // This is not an error: the browser shows only one prompt per click, so the user must click
  // again.
  const needsPress = adding.error === 'passkey_press_needed';
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // `onDone` runs only after `add` reports success. Otherwise the form stays open with its
    // inputs, which the second press needs.
    if (isReady && (await add(name, code.trim()))) onDone();
  };
  return (
    <form className="passkeys496__form" onSubmit={submit}>
      <TextField
        id="passkey496-label"
        label={t('Название устройства')}
        placeholder={t('Например, MacBook Pro · Touch ID')}
        maxLength={80}
        autoFocus
        disabled={isAdding}
        value={label}
        onChange={({ target }) => setLabel(target.value)}
      />
      {recovery && (
        <AuthenticatorCodeField
          recovery={recovery}
          value={code}
          disabled={isAdding}
          onChange={setCode}
        />
      )}
      <Button variant="primary" type="submit" disabled={!isReady}>
        {isAdding && <Spinner />}
        {t('Создать Passkey')}
      </Button>
      {adding.error && !needsPress ? (
        <div data-passkey-add-error={adding.error}>
          <FormError>{securityCodeText(adding.error)}</FormError>
          {wrongAddressCodes.includes(adding.error) && (
            <PasskeyAlternatives security={security} place="form" />
          )}
        </div>
      ) : (
        <p role="status">
          {needsPress
            ? t('Вы подтвердили, что это вы. Нажмите «Создать Passkey» ещё раз.')
            : t('Браузер откроет системное окно Face ID, Touch ID или Windows Hello.')}
        </p>
      )}
    </form>
  );
}
