/*
 * Shows the start page for a device without a session, arranged around the platform the browser
 * reports. A first guess decides the first render, and browser hints may then refine it, so the
 * app card, icon, button styles and download links can change once after mounting. The app card
 * comes from findAppOffer, while Android gets its own install link because the offers table has no
 * Android entry. Downloads are plain links and need no callback. Opening the cloud, entering a
 * code and a finished passkey sign-in are passed to the parent through props.
 */
import { Monitor, Smartphone } from 'lucide-react';
import { useEffect, useState } from 'react';
import { cloudOrigins } from '../../engine/client/addresses';
import { useI18n } from '../../i18n/I18nProvider';
import {
  type ClientHints,
  detectPlatform,
  installerLink,
  platformLabel,
  refinePlatform,
} from '../../shell/device/installer';
import { Button } from '../../shell/kit/Button';
import { PasskeySignInButton } from '../passkeys/PasskeySignInButton';
import { type AppOffer, findAppOffer } from './appOffer';
import './OnboardingScreen.css';

interface OnboardingScreenProps {
  onOpenCloud: () => void;
  onUseCode: () => void;
  /**
   * Handed straight to PasskeySignInButton; nothing else on this screen calls it or reads its
   * result.
   */
  onConnected: () => Promise<boolean>;
}

/**
 * The DOM typings used here do not declare userAgentData, and not every browser has it. The
 * optional field makes callers handle its absence.
 */
type HintedNavigator = Navigator & {
  userAgentData?: { getHighEntropyValues(names: string[]): Promise<ClientHints> };
};

/**
 * Returns a platform at once and possibly a more exact one later, so callers must cope with a
 * value that changes between renders.
 */
function usePlatform() {
  // detectPlatform is passed, not called, so React runs it for the initial state instead of on
  // every render.
  const [platform, setPlatform] = useState(detectPlatform);
  useEffect(() => {
    const { userAgentData } = navigator as HintedNavigator;
    // The optional call ends the whole chain when the browser has no hints, so then and catch are
    // never reached on undefined. The functional update refines the platform that is current when
    // the hints arrive. A refused request is swallowed, because the first guess remains usable.
    userAgentData
      ?.getHighEntropyValues(['architecture', 'platform', 'mobile'])
      .then((hints) => setPlatform((known) => refinePlatform(known, hints)))
      .catch(() => {});
  }, []);
  return platform;
}

/**
 * An offer with app becomes a download link. One without it, such as "mac-intel", becomes a plain
 * pill with the same label field, so no dead link appears. The "|| undefined" removes data-pending
 * from the element when a build exists, instead of writing "false".
 */
function OfferCard({ offer }: { offer: AppOffer }) {
  const { t } = useI18n();
  return (
    <section className="onboarding-468__app" data-pending={!offer.app || undefined}>
      <span className="eyebrow">{t(offer.eyebrow)}</span>
      <h2>{t(offer.title)}</h2>
      <p>{t(offer.text)}</p>
      {offer.app ? (
        <a className="button button--primary button--md" href={installerLink(offer.app)} download>
          <span>
            {t(offer.label)}
            {offer.caption && <small>{t(offer.caption)}</small>}
          </span>
        </a>
      ) : (
        <span className="pill pill--neutral">{t(offer.label)}</span>
      )}
      {offer.note && <small>{t(offer.note)}</small>}
    </section>
  );
}

/** Offers the app, the cloud and the pairing code on a device that is not connected yet. */
export function OnboardingScreen({ onOpenCloud, onUseCode, onConnected }: OnboardingScreenProps) {
  const { t } = useI18n();
  const platform = usePlatform();
  // Undefined for platforms without an entry in the table, such as "android" and "ios"; the card
  // is then left out.
  const offer = findAppOffer(platform);
  const isPhone = ['android', 'ios', 'mobile'].includes(platform);
  const Device = isPhone ? Smartphone : Monitor;
  // On Windows the download in the card is the primary button, so the cloud button steps back to
  // secondary.
  const isWindows = platform === 'windows';
  // Controls the hint about what happens after a download. Android is named separately because its
  // link does not come from an offer. For "mac-intel" the offer exists but its app is undefined,
  // so the hint stays hidden.
  const hasDownload = offer?.app !== undefined || platform === 'android';
  // In the list of other formats, a null app marks a build that cannot be downloaded yet: it is
  // rendered as disabled text, not as a link. The names serve as React keys, so they must stay
  // unique.
  return (
    <main className="pairing-screen__card onboarding-468" data-platform={platform}>
      <div>
        <span className="eyebrow">{t('Без команд и сложных настроек')}</span>
        <h1>{t('Ваш Tolva готов к работе')}</h1>
        <p>{t('Работайте в облаке или в приложении — как вам удобнее.')}</p>
      </div>
      <p className="onboarding-468__device">
        <Device aria-hidden="true" />
        <strong>{platformLabel(platform)}</strong>
        {['mac-intel', 'mac-universal'].includes(platform)
          ? t('Облачная версия работает на этом устройстве')
          : t('Подходящая версия для этого устройства')}
      </p>
      {offer && <OfferCard offer={offer} />}
      <Button variant={isWindows ? 'secondary' : 'primary'} onClick={onOpenCloud}>
        {isWindows
          ? t('Открыть в облаке (установка не нужна)')
          : t('Открыть в облаке (без установки)')}
      </Button>
      {platform === 'android' && (
        <a className="button button--secondary button--md" href={installerLink('android')} download>
          {t('Установить на этот телефон (1 клик)')}
        </a>
      )}
      <PasskeySignInButton onConnected={onConnected} />
      {hasDownload && (
        <p>{t('Загрузка начнётся сразу. После установки Tolva откроет простую настройку.')}</p>
      )}
      <details>
        <summary>{t('Другие форматы')}</summary>
        <ul>
          {(
            [
              ['Mac · Apple Silicon (.pkg)', 'mac-arm', 'pkg'],
              ['Mac · Intel (.pkg)', null, 'pkg'],
              ['Mac · Apple Silicon (.dmg)', 'mac-arm', 'dmg'],
              ['Windows (.exe)', 'windows', 'exe'],
              ['Android (.apk)', 'android', 'apk'],
            ] as const
          ).map(([name, app, format]) => (
            <li key={name}>
              {app ? (
                <a
                  href={installerLink(app, format)}
                  download
                  aria-label={t('Скачать Tolva для {value0}', { value0: name })}
                >
                  {name}
                  {app === 'windows' && ` · ${t('Скачать .exe')}`}
                </a>
              ) : (
                <span aria-disabled="true">{`${name} · ${t('Скоро')}`}</span>
              )}
            </li>
          ))}
        </ul>
      </details>
      {cloudOrigins()[0] && (
        <a href={cloudOrigins()[0]}>{t('Уже пользуетесь Tolva в браузере? Войдите в один клик')}</a>
      )}
      <p className="onboarding-468__code">
        {t('Уже есть код подключения?')}
        <Button size="sm" onClick={onUseCode}>
          {t('Ввести код')}
        </Button>
      </p>
      <footer>
        <strong>{t('Ваши данные остаются под вашим контролем')}</strong>
        <p>{t('Спокойный интеллект. Ясные решения. Управляете вы.')}</p>
      </footer>
    </main>
  );
}
