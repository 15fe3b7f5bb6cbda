import { type FormEvent, useRef, useState } from 'react';
import { onCloudHost } from '../../engine/client/addresses';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { reveal } from '../../shell/kit/reveal';
import {
  completeStarterEmailCode,
  isEmailCode,
  normalizeEmail,
  signInErrorText,
  startEmailSignIn,
  startStarterEmailCode,
  verifyEmailCode,
} from './emailCode';
import type { StarterStatus } from './status';
import './EmailCodeSignIn.css';

const MAX_DIGITS = 8;

interface Message {
  text: string;
  isError?: true;
  /** True if the code was correct but the sign-in failed anyway. */
  isIncomplete?: true;
}

interface EmailCodeSignInProps {
  /**
   * Called with the new allowance after the code was accepted. Returns false if the sign-in
   * failed anyway.
   */
  onSignedIn: (status: StarterStatus) => unknown;
}

/** The address and the engine's id of the sign-in. */
interface Flow {
  email: string;
  id: string;
}

/** Signs in with a code from a mail, which raises the free allowance. */
export function EmailCodeSignIn({ onSignedIn }: EmailCodeSignInProps) {
  const { t } = useI18n();
  const [email, setEmail] = useState('');
  const [code, setCode] = useState('');
  const [flow, setFlow] = useState<Flow | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [message, setMessage] = useState<Message | null>(null);
  // A ref and not a state, because a second click may arrive before the next render.
  const isRunning = useRef(false);
  // On the cloud's own pages the allowance belongs to the cloud account, so the user signs in to
  // that account.
  const usesAccount = onCloudHost();

  async function run(work: () => Promise<void>): Promise<void> {
    if (isRunning.current) return;
    isRunning.current = true;
    setIsBusy(true);
    try {
      await work();
    } catch (error) {
      setMessage({ text: signInErrorText(error), isError: true });
    } finally {
      isRunning.current = false;
      setIsBusy(false);
    }
  }

  const sendCode = () =>
    run(async () => {
      const address = normalizeEmail(email);
      if (!address) {
        setMessage({ text: t('Проверьте адрес почты.'), isError: true });
        return;
      }
      if (usesAccount) await startEmailSignIn(address);
      setFlow({ email: address, id: usesAccount ? '' : await startStarterEmailCode(address) });
      setCode('');
      setMessage({
        text: t('Мы отправили код на {value0}. Он действует 10 минут.', { value0: address }),
      });
    });

  const signIn = (to: Flow) =>
    run(async () => {
      if (!isEmailCode(code)) {
        setMessage({ text: t('Введите код из письма — от 4 до 8 цифр.'), isError: true });
        return;
      }
      if (usesAccount) {
        await verifyEmailCode(to.email, code);
        // Reloads the allowance, because the response to this sign-in does not contain it.
        emitPageEvent('tolva:starter-refresh');
      } else if ((await onSignedIn(await completeStarterEmailCode(to.id, code))) === false) {
        const text = t('Вход не завершён — попробуйте Passkey или код подключения');
        setMessage({ text, isError: true, isIncomplete: true });
        return;
      }
      setCode('');
      setMessage(null);
    });

  const submit = (event: FormEvent) => {
    event.preventDefault();
    void (flow ? signIn(flow) : sendCode());
  };
  const startAgain = () => {
    setFlow(null);
    setCode('');
    setMessage(null);
  };

  return (
    <form
      className="starter-signin83 is-compact"
      noValidate
      onSubmit={submit}
      data-starter-email-signin={flow ? 'code' : 'email'}
    >
      {flow ? (
        <div className="starter-signin83__row">
          <label className="visually-hidden" htmlFor="starter-choice83-code">
            {t('Код из письма')}
          </label>
          <input
            // biome-ignore lint/a11y/noAutofocus: the field appears after the user has requested the code
            autoFocus
            id="starter-choice83-code"
            className="text-input"
            inputMode="numeric"
            autoComplete="one-time-code"
            pattern="[0-9]*"
            placeholder="123456"
            value={code}
            onChange={({ target }) => setCode(target.value.replace(/\D/g, '').slice(0, MAX_DIGITS))}
            data-starter-otp=""
          />
          <Button
            type="submit"
            variant="primary"
            size="sm"
            disabled={isBusy || code === ''}
            data-starter-email-complete=""
          >
            {t('Войти')}
          </Button>
          <Button variant="ghost" size="sm" disabled={isBusy} onClick={startAgain}>
            {t('Другая почта')}
          </Button>
        </div>
      ) : (
        <div className="starter-signin83__row">
          <label className="visually-hidden" htmlFor="starter-choice83-email">
            {t('Почта')}
          </label>
          <input
            // biome-ignore lint/a11y/noAutofocus: the form appears because the user wants to sign in
            autoFocus
            id="starter-choice83-email"
            className="text-input"
            type="email"
            inputMode="email"
            autoComplete="email"
            placeholder="you@example.com"
            value={email}
            onChange={({ target }) => setEmail(target.value)}
            data-starter-email=""
          />
          <Button
            type="submit"
            variant="primary"
            size="sm"
            disabled={isBusy || email.trim() === ''}
            data-starter-email-start=""
          >
            {usesAccount ? t('Продолжить по почте') : t('Получить код')}
          </Button>
        </div>
      )}
      {message && (
        <p
          key={message.text}
          ref={reveal}
          className={`${message.isError ? 'form-error' : 'form-hint'} starter-signin83__message`}
          role={message.isError ? 'alert' : 'status'}
          data-signin-incomplete={message.isIncomplete}
        >
          {message.text}
        </p>
      )}
    </form>
  );
}
