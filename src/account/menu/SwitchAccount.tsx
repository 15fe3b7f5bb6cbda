/*
 * Leads the user through two or three steps: a mail address, the code for it and, if the account
 * asks for one, a second-factor code. `step` selects the form that is drawn, and `run` wraps each
 * request and supplies the busy state and the error text. The requests use a client of their own.
 * Only `completeSwitch` turns to the workspace's engine, which must confirm the session before
 * `onSwitched` is called.
 */
import { type FormEvent, useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { startEmailAuth, verifyEmailAuth } from '../../engine/signIn';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { codeInLogText } from '../cloud/codeInLogText';
import { SecondFactorForm } from '../security/SecondFactorForm';
import { pendingChallenge, sendSecondFactor } from '../security/secondFactor';
import { lastSignInMethod } from '../session/lastSignInMethod';

/**
 * Keyed by the `code` of an `EngineError`. The values are source texts that go through `translate`
 * before they are shown.
 */
const errorTexts: Record<string, string> = {
  bad_email: 'Проверьте адрес почты.',
  email_code_wrong: 'Код не подошёл. Проверьте последнее письмо и введите код ещё раз.',
  email_code_expired: 'Код больше не действует. Запросите новый.',
  invalid_totp_code: 'Код не совпал. Проверьте время на устройстве и введите новый 6-значный код.',
  second_factor_expired: 'Вход занял слишком много времени. Запросите новый код.',
  too_many_tries: 'Слишком много попыток входа. Подождите несколько минут и повторите.',
  too_many_this_hour: 'Слишком много неверных кодов. Повторите через час.',
  too_many_letters: 'Писем с кодом уже много. Введите код из последнего или повторите через час.',
};

/** `engineErrorText` alone would report an expired session for a rejected code. */
function signInErrorText(failure: unknown): string {
  // Failures of another class, such as a rejected fetch, have no code to look up and go straight
  // to the general text.
  const code = failure instanceof EngineError ? failure.code : undefined;
  // `Object.hasOwn` keeps inherited names out: a code of "constructor" would otherwise find a
  // function on the prototype and count as a text. "bad_email" finds its entry, while an unlisted
  // code gives false and falls back to `engineErrorText`.
  const text = code && Object.hasOwn(errorTexts, code) && errorTexts[code];
  return text ? translate(text) : engineErrorText(failure);
}

/**
 * Each step carries just the data it needs, so the second-factor form cannot be drawn without its
 * `challengeId`.
 */
type Step =
  { ask: 'email' } | { ask: 'code'; isInLog: boolean } | { ask: 'app'; challengeId: string };

/** Signs in this browser to another account with a code from a mail. */
export function SwitchAccount({ onSwitched }: { onSwitched: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const session = useStore(engine, (state) => state.session);
  // A separate client: a wrong code must not end the current session.
  const [client] = useState(() => new EngineClient());
  const { running, run, error, clear } = useAction(signInErrorText);
  const [step, setStep] = useState<Step>({ ask: 'email' });
  const [email, setEmail] = useState('');
  const [code, setCode] = useState('');
  const isBusy = running !== null;
  // The trimmed address is what gets sent, shown and checked. An entry of spaces alone counts as
  // empty and keeps the buttons disabled.
  const address = email.trim();

  // Shared by both ways to finish, with and without a second factor. The throw happens inside
  // `run` and skips the rest, so an unconfirmed session neither changes the remembered method nor
  // calls `onSwitched`.
  const completeSwitch = async () => {
    if (!(await engine.checkSession())) throw new EngineError('The session did not open', 200);
    lastSignInMethod.set('email');
    engine.setNotice(t('Аккаунт подключён'));
    onSwitched();
  };
  const sendCode = () =>
    run('start', async () => {
      // The step changes only after the request has succeeded, so a refused address leaves the
      // user at the address field. The answer becomes `isInLog`, which selects between the texts
      // for a code in the log and a code in a letter.
      setStep({ ask: 'code', isInLog: await startEmailAuth(client, address) });
    });
  const verify = () =>
    run('verify', async () => {
      // A challenge id means that the mail code was accepted but the sign-in still needs a second
      // factor. The switch must then wait for the next form; without an id it is completed right
      // here.
      const challengeId = pendingChallenge(await verifyEmailAuth(client, address, code.trim()));
      if (challengeId) setStep({ ask: 'app', challengeId });
      else await completeSwitch();
    });
  // The address is kept, so the user can correct it instead of typing it again. The code is
  // dropped because it belongs to the earlier attempt.
  const startAgain = () => {
    setStep({ ask: 'email' });
    setCode('');
    clear();
  };
  // Serves both the address form and the code form. Both conditions read the `step` of the current
  // render, so one submit cannot send a code and verify it in the same pass.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (step.ask === 'email' && address) void sendCode();
    if (step.ask === 'code' && code.trim()) void verify();
  };

  // The introduction depends on whether the session has a `codesInLog` key at all, not on its
  // value. Both buttons of the address form submit the same way; they differ only in label and
  // look.
  return (
    <section className="account-dialog__part">
      <span className="eyebrow">{t('Без пароля')}</span>
      <h3>{t('Добавить или сменить аккаунт')}</h3>
      <p>
        {session && 'codesInLog' in session
          ? t(
              'Укажите Gmail или другую почту. Писем этот Tolva пока не отправляет: одноразовый код увидит на своём экране его владелец. После проверки эта сессия перейдёт в выбранный аккаунт.',
            )
          : t(
              'Укажите Gmail или другую почту. Tolva пришлёт одноразовый код; после проверки эта сессия перейдёт в выбранный аккаунт.',
            )}
      </p>
      {step.ask === 'app' && (
        <SecondFactorForm
          isBusy={isBusy}
          onBack={startAgain}
          onCode={(appCode) =>
            run('app', async () => {
              // Must use the same client that verified the mail code and received the challenge.
              // If this call throws, the switch is not completed and the form stays for another
              // try.
              await sendSecondFactor(client, step.challengeId, appCode);
              await completeSwitch();
            })
          }
        />
      )}
      {step.ask === 'email' && (
        <form onSubmit={submit}>
          <TextField
            id="account-email"
            label={t('Почта')}
            type="email"
            inputMode="email"
            autoComplete="email"
            placeholder="anna@example.com"
            value={email}
            onChange={({ target }) => setEmail(target.value)}
          />
          <div className="account-dialog__actions">
            <Button variant="primary" type="submit" disabled={!address || isBusy}>
              {isBusy && <Spinner />}
              {t('Продолжить с Gmail')}
            </Button>
            <Button type="submit" disabled={!address || isBusy}>
              {t('Другая почта')}
            </Button>
          </div>
        </form>
      )}
      {step.ask === 'code' && (
        <form onSubmit={submit}>
          <p role="status">
            {step.isInLog
              ? codeInLogText(address)
              : t('Код отправлен на {value0}', { value0: address })}
          </p>
          <TextField
            id="account-code"
            label={step.isInLog ? t('Код для входа') : t('Код из письма')}
            inputMode="numeric"
            autoComplete="one-time-code"
            autoFocus
            maxLength={12}
            placeholder="••••••"
            value={code}
            onChange={({ target }) => setCode(target.value)}
          />
          <div className="account-dialog__actions">
            <Button variant="primary" type="submit" disabled={!code.trim() || isBusy}>
              {isBusy && <Spinner />}
              {t('Подтвердить и перейти')}
            </Button>
            <Button variant="ghost" disabled={isBusy} onClick={startAgain}>
              {t('Изменить почту')}
            </Button>
          </div>
        </form>
      )}
      {error && (
        <>
          <FormError>{error}</FormError>
          <p>{t('Если вход по почте здесь ещё не включён, подключите устройство по QR-коду.')}</p>
        </>
      )}
    </section>
  );
}
