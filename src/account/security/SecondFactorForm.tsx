/*
 * Shows a form for a single code and gives the trimmed value to `onCode`. The parent does the
 * actual sign-in and reports progress through `isBusy`, which locks both buttons while it is true.
 */
import { type FormEvent, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { lostAuthenticatorHint } from './authenticatorCode';

interface SecondFactorFormProps {
  isBusy: boolean;
  /**
   * Receives a trimmed code that is never empty, but its length and characters are not checked
   * here.
   */
  onCode: (code: string) => void;
  onBack: () => void;
}

/** Asks for the authenticator code after the code from the mail. */
export function SecondFactorForm({ isBusy, onCode, onBack }: SecondFactorFormProps) {
  const { t } = useI18n();
  const [code, setCode] = useState('');
  // The field keeps the raw text, and only this copy is trimmed: ` 123456 ` is sent as `123456`,
  // and spaces alone count as empty.
  const typed = code.trim();
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // Repeats the condition of the button, so a submit event from elsewhere cannot send an empty
    // code or a second request.
    if (typed && !isBusy) onCode(typed);
  };
  return (
    <form className="second-factor" data-second-factor="" onSubmit={submit}>
      <TextField
        id="second-factor-code"
        label={t('Код из приложения-аутентификатора')}
        hint={lostAuthenticatorHint()}
        autoFocus
        autoComplete="one-time-code"
        placeholder="000000"
        maxLength={20}
        value={code}
        onChange={({ target }) => setCode(target.value)}
      />
      <div className="second-factor__actions">
        <Button variant="primary" type="submit" disabled={!typed || isBusy}>
          {isBusy && <Spinner />}
          {t('Войти')}
        </Button>
        <Button variant="ghost" disabled={isBusy} onClick={onBack}>
          {t('Изменить почту')}
        </Button>
      </div>
    </form>
  );
}
