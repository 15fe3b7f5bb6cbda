/*
 * Builds the settings panel for passkeys and the other sign-in methods around one `useSecurity`
 * object, which is handed down so that each part sees the same status, busy flag and results. The
 * outer component draws the heading, the reload button, the loading state and the messages; the
 * inner one adds the hints, the form and the lists once a status exists. Two checks of support run
 * side by side: `support` decides whether this window offers passkey creation, and
 * `status.supported` whether the add button can be pressed.
 */
import { Check } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { cloudOrigins } from '../../engine/client/addresses';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Spinner } from '../../shell/kit/Spinner';
import type { PasskeyStatus } from '../passkeys/listPasskeys';
import { passkeyBrowserUrl } from '../passkeys/passkeySupport';
import { AddPasskeyForm } from './AddPasskeyForm';
import { PasskeyAlternatives } from './PasskeyAlternatives';
import { PasskeyList } from './PasskeyList';
import { takePasskeyFocus } from './passkeyLink';
import { RecoveryMethods } from './RecoveryMethods';
import { type Security, type StatusListener, useSecurity } from './useSecurity';
import './PasskeysPanel.css';

/**
 * Both can be left out: nobody is then told about status changes, and the user counts as not
 * signed in.
 */
interface PasskeysPanelProps {
  /** Called with each loaded status, and with null after an error. */
  onStateChange?: StatusListener;
  /** The workspace is open, so the hint to sign in first is hidden. */
  signedIn?: boolean;
}

/**
 * Returns the Russian source text and not a translation. The caller passes it to `t`, so a changed
 * wording here needs the same change in the translations.
 */
function getUnavailableText({ rpId, recovery2fa }: PasskeyStatus): string {
  // Comes first because the other texts suggest opening a browser. Without a usable address for
  // `rpId`, only the general requirement can be stated.
  if (!passkeyBrowserUrl(rpId)) {
    return 'Браузеры создают Passkey только по адресу с именем и HTTPS, например в Tailscale.';
  }
  // Suggests the authenticator only if the account can use it. With `totpAvailable` false, the
  // setup button in `RecoveryMethods` is disabled, and the advice would lead nowhere.
  return recovery2fa.totpAvailable
    ? 'Passkey (Touch ID / Face ID) нельзя создать на локальном IP. Откройте Tolva в Safari/Chrome на localhost — или включите 2FA (Authenticator) прямо здесь.'
    : 'Passkey (Touch ID / Face ID) нельзя создать на локальном IP. Откройте Tolva в Safari/Chrome на localhost.';
}

/** Explains why this window cannot create passkeys, and where it is possible. */
function PasskeysUnavailable({ security, status }: { security: Security; status: PasskeyStatus }) {
  const { t } = useI18n();
  const { support } = security;
  // Uses the first origin only. An empty list leaves `cloud` undefined, and the sentence about
  // synchronization is dropped.
  const [cloud] = cloudOrigins();
  return (
    <div
      className="passkeys496__note"
      role="note"
      data-passkey-env-hint=""
      data-passkey-local573=""
      data-passkey-env-reasons={support.reasons.join(' ')}
    >
      <h3>{t('В этом окне Passkey недоступны')}</h3>
      <p>{t(getUnavailableText(status))}</p>
      <PasskeyAlternatives security={security} place="local573" />
      {cloud && (
        <small>
          {t(
            'Синхронизация Passkey между устройствами заработает после входа по почте на {value0}.',
            {
              value0: new URL(cloud).host,
            },
          )}
        </small>
      )}
    </div>
  );
}

/**
 * The add form can be opened from two places: the button in the bar toggles it, while the one in
 * `RecoveryMethods` only opens it.
 */
function Passkeys({ security, signedIn }: { security: Security; signedIn: boolean }) {
  const { t } = useI18n();
  const { status, support, isBusy, action, adding } = security;
  const [isAdding, setIsAdding] = useState(false);
  // Stands after the hooks, so their order stays the same, and lets everything below rely on a
  // status. Meanwhile the outer component shows the spinner or the loading error.
  if (!status) return null;
  // Counts by the same rule as `PasskeyList`: three items of which one has a `revokedAt` give 2.
  // The sign-in guide appears only at 0.
  const active = status.items.filter(({ revokedAt }) => !revokedAt).length;
  const [cloud] = cloudOrigins();
  // Opening or closing the form here discards the last result of `adding`. The form's `onDone`
  // sets the state directly instead, so a success message survives and the panel can show it.
  const openForm = (isOpen: boolean) => {
    adding.clear();
    setIsAdding(isOpen);
  };
  return (
    <>
      {!status.supported && (
        <p role="status">
          {t('Этот браузер не поддерживает Passkey. Остальные способы входа работают как прежде.')}
        </p>
      )}
      {!signedIn && support.supported && active === 0 && cloud && (
        <p data-passkey-guide="">
          {t(
            'Шаг 1: войдите по почте на {value0} (синхронизация). Шаг 2: добавьте Passkey в Safari/Chrome — или сразу подключите 2FA через Authenticator App',
            { value0: new URL(cloud).host },
          )}
        </p>
      )}
      {!support.supported && <PasskeysUnavailable security={security} status={status} />}
      <div className="passkeys496__bar">
        <div>
          <strong>{t('Ваши Passkey')}</strong>
          <small>
            {active > 0 ? t('Активных: {value0}', { value0: active }) : t('Пока не добавлены')}
          </small>
        </div>
        {support.supported && (
          <Button
            data-passkey-add=""
            aria-expanded={isAdding}
            disabled={!status.supported || isBusy}
            onClick={() => {
              // `openForm` resets only `adding`. The panel shows the error of `action` whether or
              // not the form is open, so it has to be removed separately.
              action.setError(null);
              openForm(!isAdding);
            }}
          >
            {t('Добавить Passkey')}
          </Button>
        )}
      </div>
      {isAdding && support.supported && (
        <AddPasskeyForm security={security} onDone={() => setIsAdding(false)} />
      )}
      <PasskeyList security={security} />
      <RecoveryMethods security={security} onAdd={() => openForm(true)} />
    </>
  );
}

/** The passkeys, the authenticator app and the other sign-in methods of the account. */
export function PasskeysPanel({ onStateChange, signedIn = false }: PasskeysPanelProps) {
  const { t } = useI18n();
  // Called once for the whole panel. A second call in a child would not share this object, and the
  // messages below could miss that child's results.
  const security = useSecurity(onStateChange);
  const { status, support, isLoading, isBusy, hasFailed, reload, action, adding } = security;
  const card = useRef<HTMLElement>(null);
  useEffect(() => {
    // Reading the request also resets it, so one request scrolls once. The effect runs on mount,
    // so the request has to be made before the panel appears, as `openPasskeyLink` does before it
    // opens the settings. The optional call covers environments without `scrollIntoView`, such as
    // jsdom.
    if (takePasskeyFocus()) card.current?.scrollIntoView?.({ behavior: 'smooth', block: 'start' });
  }, []);
  // Only one success line is shown. If both actions have a message, the one about adding a passkey
  // wins.
  const done = adding.done ?? action.done;
  return (
    <section
      ref={card}
      id="passkeys"
      className="surface-card passkeys496"
      data-passkeys-security=""
      data-passkey-env={status ? (support.supported ? 'supported' : 'local') : undefined}
    >
      <header>
        <div>
          <span className="eyebrow">{t('Устройства и безопасность')}</span>
          <h2>{t('Passkeys & 2FA')}</h2>
        </div>
        <RefreshButton
          isIconOnly
          label={t('Обновить Passkey и 2FA')}
          disabled={isLoading || isBusy}
          isLoading={isLoading}
          onRefresh={reload}
        />
      </header>
      <p>
        {t(
          'Вход и подтверждение чувствительных действий через Face ID, Touch ID или Windows Hello. Ключи не покидают устройство.',
        )}
      </p>
      {isLoading && !status && <Spinner label={t('Загружаем Passkey и 2FA')} />}
      <Passkeys security={security} signedIn={signedIn} />
      {hasFailed && (
        <FormError>
          {t('Не удалось загрузить Passkey и 2FA. Проверьте соединение и попробуйте ещё раз.')}{' '}
          <Button size="sm" variant="ghost" onClick={reload}>
            {t('Повторить')}
          </Button>
        </FormError>
      )}
      {action.error && (
        <FormError>
          {action.error}{' '}
          <Button size="sm" variant="ghost" onClick={reload}>
            {t('Повторить')}
          </Button>
        </FormError>
      )}
      {done && (
        <p role="status" className="is-ok">
          <Check size={16} aria-hidden="true" />
          {done}
        </p>
      )}
    </section>
  );
}
