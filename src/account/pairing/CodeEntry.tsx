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
import { lastWay, type WayIn } from '../session/lastWay';
import { GuestWayIn } from './GuestWayIn';
import { ManualCodeNote } from './ManualCodeNote';
import { OpenInApp } from './OpenInApp';
import { OwnerWayIn } from './OwnerWayIn';
import { PairingHelp } from './PairingHelp';
import { buildPairDeepLink } from './pairingLinks';
import { usePairing } from './usePairing';

export interface CodeEntryProps {
  /** The code of the link that opened the page. */
  initialCode: string | null;
  /** The engine gave no answer; the form waits until it does. */
  unreachable: boolean;
  /** The page was opened to type a code by hand. */
  isManual: boolean;
  /** Reads the session again; resolves to whether this browser is signed in. */
  onConnected: () => Promise<boolean>;
  onRetry: () => Promise<boolean>;
  emailSignInR12?: () => void;
  onBack?: () => void;
  /** To the page for people who were invited: they have no device here that could give a code. */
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
  const [appLink, setAppLink] = useState(() =>
    initialCode && isMobileDevice() ? buildPairDeepLink(window.location.origin, initialCode) : null,
  );
  const isHeld = unreachable || appLink !== null;
  const { code, setCode, isBusy, error, setError, submit } = usePairing({
    initialCode,
    isHeld,
    onConnected,
    onInvite: onGuest,
  });
  const [check, setCheck] = useState<'idle' | 'running' | 'failed'>('idle');
  // Signing in changes it, and nothing shall move meanwhile.
  const [usualWay] = useState(lastWay.get);
  const card = useFocusAfterBusy<HTMLElement>(isBusy || check === 'running');

  const leaveTo = (way: (() => void) | undefined) =>
    way &&
    (() => {
      setCode('');
      setError(null);
      way();
    });
  const send = (event: FormEvent) => {
    event.preventDefault();
    void submit(code);
  };
  const retry = async () => {
    setCheck('running');
    await onRetry();
    setCheck('failed');
  };

  const ways: Record<WayIn, ReactNode> = {
    passkey: <PasskeySignInButton compact onConnected={onConnected} />,
    qr: !isMobileDevice() && (
      <CloudQrSignIn
        onConnected={onConnected}
        hasEmail={emailSignInR12 !== undefined}
        onUseEmail={emailSignInR12}
      />
    ),
    email: onGuest && !emailSignInR12 && (
      <GuestWayIn isKnown={usualWay === 'email'} onUseEmail={onGuest} />
    ),
  };
  // The passkey has its place below the code, whoever comes.
  const usual = usualWay && usualWay !== 'passkey' && !initialCode && ways[usualWay];

  return (
    <main ref={card} className="pairing-screen__card" tabIndex={-1}>
      {onBack && (
        <Button
          variant="ghost"
          size="sm"
          className="pairing-screen__back"
          onClick={leaveTo(onBack)}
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
      {isManual && !initialCode && <ManualCodeNote onUseEmail={leaveTo(emailSignInR12)} />}
      {appLink && <OpenInApp link={appLink} onStay={() => setAppLink(null)} />}
      {unreachable ? (
        <>
          <UnavailableState
            title={t('Tolva не отвечает')}
            description={t(
              'Проверьте, что движок запущен на этом устройстве, и повторите. Введённый код сохранится.',
            )}
            onRetry={retry}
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
          {usual && (
            <section className="pairing-screen__note pairing-screen__usual">
              <p>{t('Так вы вошли здесь в прошлый раз:')}</p>
              {usual}
            </section>
          )}
          <OwnerWayIn onConnected={onConnected} />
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
              (way) => (!usual || way !== usualWay) && <Fragment key={way}>{ways[way]}</Fragment>,
            )}
          </div>
        </>
      )}
      <PairingHelp />
    </main>
  );
}
