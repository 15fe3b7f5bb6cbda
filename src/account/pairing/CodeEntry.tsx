/*
 * Draws the card on which a browser is connected with a pairing code, together with the other ways
 * to sign in. `usePairing` holds the code, its error and the submission, while this component
 * decides when pairing must wait and which methods are offered where. While the engine is
 * unreachable, a retry panel replaces the form and the sign-in buttons. The code form and the
 * owner, passkey and QR sign-ins share `onConnected`, whereas the mail ways only lead to other
 * pages through callbacks.
 */
import { ArrowLeft } from 'lucide-react';
import { type FormEvent, Fragment, type ReactNode, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { isMobileDevice } from '../../shell/device/installer';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { PasskeySignInButton } from '../passkeys/PasskeySignInButton';
import { CloudQrSignIn } from '../qr/CloudQrSignIn';
import { type LastSignInMethod, lastSignInMethod } from '../session/lastSignInMethod';
import { GuestSignIn } from './GuestSignIn';
import { OpenInApp } from './OpenInApp';
import { OwnerSignIn } from './OwnerSignIn';
import { ManualCodeNote, PairingHelp } from './PairingHelp';
import { buildPairDeepLink } from './pairingLinks';
import { usePairing } from './usePairing';

export interface CodeEntryProps {
  /** The code from the link that opened the page. */
  initialCode: string | null;
  /** The engine does not respond. The form waits until it does. */
  unreachable: boolean;
  /** The page was opened to enter a code by hand. */
  isManual: boolean;
  /**
   * Called after the sign-in. Reloads the session and resolves to whether this browser is signed
   * in.
   */
  onConnected: () => Promise<boolean>;
  /**
   * The result is not read here. The form comes back when `unreachable` turns false.
   */
  onRetry: () => Promise<boolean>;
  /**
   * Its presence also changes the layout: the QR sign-in is told that mail is available, and the
   * separate guest button is left out.
   */
  emailSignInR12?: () => void;
  onBack?: () => void;
  /** Opens the page for invited people, who have no device that could create a code. */
  onGuest?: () => void;
}

export function CodeEntry({
  initialCode,
  unreachable,
  isManual,
  onConnected,
  onRetry,
  emailSignInR12,
  onBack,
  onGuest,
}: CodeEntryProps) {
  const { t } = useI18n();
  // Worked out once, on the first render. A link exists only when the page was opened with a code
  // on a mobile device; it becomes null when the user chooses to stay in the browser, which also
  // ends this reason for the pause.
  const [appLink, setAppLink] = useState(() =>
    initialCode && isMobileDevice() ? buildPairDeepLink(window.location.origin, initialCode) : null,
  );
  // The code is one-time, so it should not be spent here while the user may still open the app
  // with it.
  const isPaused = unreachable || appLink !== null;
  // The code lives in this hook and not in the text field, so it is kept while the retry panel
  // replaces the form.
  const { code, setCode, isBusy, error, setError, submit } = usePairing({
    initialCode,
    isPaused,
    onConnected,
    onInvite: onGuest,
  });
  const [check, setCheck] = useState<'idle' | 'running' | 'failed'>('idle');
  // Read only once: signing in changes the value, and the layout must not move meanwhile.
  const [lastMethod] = useState(lastSignInMethod.get);
  // A control that is disabled or removed during the work can lose the focus. The ref goes to
  // `main`, whose `tabIndex` of -1 lets a script focus it without adding a tab stop.
  const card = useFocusAfterBusy<HTMLElement>(isBusy || check === 'running');

  // Without a callback the result is undefined, so the receiver can tell that the way is not
  // offered. Otherwise the typed code and its error are cleared before the user leaves, and
  // neither is there on return.
  const clearAndRun = (callback: (() => void) | undefined) =>
    callback &&
    (() => {
      setCode('');
      setError(null);
      callback();
    });
  const send = (event: FormEvent) => {
    event.preventDefault();
    void submit(code);
  };
  // "failed" is set whatever the outcome, because its message is drawn only in the unreachable
  // branch. If the engine answers and `unreachable` turns false, the message does not appear.
  const retry = async () => {
    setCheck('running');
    await onRetry();
    setCheck('failed');
  };

  // A falsy entry means that the method is not offered: QR is left out on mobile devices, and mail
  // needs `onGuest` without `emailSignInR12`. The keys match `LastSignInMethod`, so the remembered
  // method can be looked up directly.
  const signInButtons: Record<LastSignInMethod, ReactNode> = {
    passkey: <PasskeySignInButton compact onConnected={onConnected} />,
    qr: !isMobileDevice() && (
      <CloudQrSignIn
        onConnected={onConnected}
        hasEmail={emailSignInR12 !== undefined}
        onUseEmail={emailSignInR12}
      />
    ),
    email: onGuest && !emailSignInR12 && (
      <GuestSignIn isKnown={lastMethod === 'email'} onUseEmail={onGuest} />
    ),
  };
  // The passkey button always stays below the code field.
  const lastMethodButton =
    lastMethod && lastMethod !== 'passkey' && !initialCode && signInButtons[lastMethod];

  // The remembered method moves into the note above the form and is then skipped in the row below.
  // With "qr" on a desktop, the note holds QR and the row keeps passkey and mail. On a phone the
  // QR entry is false, so there is no note and nothing is skipped. A code from a link also
  // suppresses the note.
  return (
    <main ref={card} className="pairing-screen__card" tabIndex={-1}>
      {onBack && (
        <Button
          variant="ghost"
          size="sm"
          className="pairing-screen__back"
          onClick={clearAndRun(onBack)}
        >
          <ArrowLeft size={16} />
          {t('Назад')}
        </Button>
      )}
      <div>
        <span className="eyebrow">{t('Защищённое подключение')}</span>
        <h1>{t('Подключение к вашему Tolva')}</h1>
        <p>
          {t(
            'Введите одноразовый код из настроек Tolva. После подключения у этого браузера будет своя сессия.',
          )}
        </p>
      </div>
      {isManual && !initialCode && <ManualCodeNote onUseEmail={clearAndRun(emailSignInR12)} />}
      {appLink && <OpenInApp link={appLink} onStay={() => setAppLink(null)} />}
      {unreachable ? (
        <>
          <UnavailableState
            title={t('Tolva не отвечает')}
            description={t(
              'Проверьте, что движок запущен на этом устройстве, и повторите. Введённый код сохранится.',
            )}
            onRetry={retry}
            retryLabel={t('Проверить подключение')}
            busy={check === 'running'}
          />
          {check === 'failed' && (
            <FormError>
              {t('Движок всё ещё недоступен. Повторите через несколько секунд.')}
            </FormError>
          )}
          <p className="pairing-screen__hint">
            {t('Вход с Passkey появится, когда связь восстановится.')}
          </p>
        </>
      ) : (
        <>
          {lastMethodButton && (
            <section className="pairing-screen__note pairing-screen__usual">
              <p>{t('Так вы вошли здесь в прошлый раз:')}</p>
              {lastMethodButton}
            </section>
          )}
          <OwnerSignIn onConnected={onConnected} />
          <form onSubmit={send}>
            <TextField
              id="pairing-code"
              label={t('Код подключения')}
              placeholder="XXXX-XXXX-XXXX"
              autoComplete="one-time-code"
              autoCapitalize="characters"
              spellCheck={false}
              autoFocus={!initialCode}
              disabled={isBusy}
              value={code}
              onChange={(event) => setCode(event.target.value)}
              error={error}
              hint={t(
                'Код не хранится в этом браузере и убирается из адресной строки, как только ссылка открылась.',
              )}
            />
            <Button
              variant={appLink ? 'secondary' : 'primary'}
              type="submit"
              disabled={isBusy || !code.trim()}
            >
              {isBusy && <Spinner />}
              {t(isBusy ? 'Подключаем…' : 'Подключить Tolva')}
            </Button>
          </form>
          <div className="pairing-screen__ways">
            {(['passkey', 'qr', 'email'] as const).map(
              (way) =>
                (!lastMethodButton || way !== lastMethod) && (
                  <Fragment key={way}>{signInButtons[way]}</Fragment>
                ),
            )}
          </div>
        </>
      )}
      <PairingHelp />
    </main>
  );
}
