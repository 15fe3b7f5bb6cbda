/*
 * Shows the setup link of an authenticator app as a QR code and as text, then takes the six-digit
 * code that the app produces. The link comes from the parent, and `connectApp` does the
 * verification. The form's `data-totp-setup-panel` attribute is also how `PasskeyAlternatives`
 * finds an open setup, so the two must change together.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { QrCode } from '../qr/QrCode';
import type { Security } from './useSecurity';

/** Connects an authenticator app and verifies its first code. */
export function AuthenticatorSetup({ security, uri }: { security: Security; uri: string }) {
  const { t } = useI18n();
  const { action, isBusy, connectApp } = security;
  // Holds digits only, six at most: the input handler turns a pasted `123 456` into `123456` and
  // drops a seventh digit.
  const [code, setCode] = useState('');
  const block = useRef<HTMLFormElement>(null);
  // Scrolls the form into view, because the button that opens it may be far above it.
  useEffect(() => {
    // The method itself is called optionally, because some environments, such as jsdom, do not
    // implement it.
    block.current?.scrollIntoView?.({ behavior: 'smooth', block: 'nearest' });
  }, []);
  // Tells this verification from other security actions: it shows the spinner and locks the field,
  // while `isBusy` blocks the button during any of them.
  const isVerifying = action.running === 'totp:verify';
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Uses the same conditions as the button, so an incomplete code is not sent and a second
    // submit does not start another request.
    if (code.length === 6 && !isBusy) void connectApp(code);
  };
  return (
    <form ref={block} className="passkeys496__setup" data-totp-setup-panel="" onSubmit={submit}>
      <QrCode text={uri} title={t('QR-код для приложения')} size={168} color="#111111" />
      <div>
        <p>{t('1. Отсканируйте QR-код в приложении-аутентификаторе')}</p>
        <p>
          {t(
            'Или скопируйте ссылку настройки вручную. Она показывается один раз и нигде не сохраняется в браузере.',
          )}
        </p>
        <code>{uri}</code>
        <TextField
          id="totp496-code"
          label={t('2. Введите 6-значный код')}
          inputMode="numeric"
          autoComplete="one-time-code"
          placeholder="000000"
          disabled={isVerifying}
          value={code}
          onChange={({ target }) => setCode(target.value.replace(/\D/g, '').slice(0, 6))}
        />
        <Button
          variant="primary"
          type="submit"
          data-totp-verify=""
          disabled={code.length !== 6 || isBusy}
        >
          {isVerifying && <Spinner />}
          {t('Подтвердить')}
        </Button>
      </div>
    </form>
  );
}
