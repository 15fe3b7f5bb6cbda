import { Share, SquarePlus, X } from 'lucide-react';
import { useId, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { hasInstallers } from '../../shell/device/installer';
import { probeDevice } from '../../shell/device/probe';
import { IconButton } from '../../shell/kit/IconButton';
import './IosInstallCard.css';

let wasInstalled = false;
window.addEventListener('appinstalled', () => {
  wasInstalled = true;
});
// The page offers the apps itself, so the browser's install prompt would be a second offer.
window.addEventListener('beforeinstallprompt', (event) => {
  if (hasInstallers()) event.preventDefault();
});

/** Whether the page runs as an installed app or has just been installed. */
const isStandaloneApp = (): boolean => wasInstalled || probeDevice().displayStandalone;

function detectBrowserKind(
  userAgent = navigator.userAgent,
  touchPoints = navigator.maxTouchPoints,
): 'ios' | 'other' {
  const isIos = /iphone|ipad|ipod/i.test(userAgent);
  // Newer iPads identify as Macs.
  return isIos || (/macintosh/i.test(userAgent) && touchPoints > 1) ? 'ios' : 'other';
}

interface IosInstallCardProps {
  id: string;
  compact?: boolean;
  onClose?: () => void;
}

/** Explains how to add Tolva to the home screen of an iPhone or iPad. */
export function IosInstallCard({ id, compact = false, onClose }: IosInstallCardProps) {
  const { t } = useI18n();
  const titleId = useId();
  return (
    <section
      id={id}
      className="ios-pwa831"
      aria-labelledby={titleId}
      data-compact={compact || undefined}
    >
      <h2 id={titleId}>{t('Установить на iPhone без App Store (2 тапа)')}</h2>
      {onClose && (
        <IconButton label={t('Скрыть подсказку')} onClick={onClose}>
          <X />
        </IconButton>
      )}
      <ol>
        <li>
          {t('Нажмите «Поделиться»')} <Share aria-hidden="true" /> {t('в панели Safari')}
        </li>
        <li>
          {t('Выберите «На экран „Домой“»')} <SquarePlus aria-hidden="true" />
        </li>
      </ol>
      <p>{t('Tolva откроется как приложение — на весь экран; вход по Face ID через Passkey.')}</p>
    </section>
  );
}

/** Shows the card automatically on iPhones and iPads where Tolva is not installed. */
export function IosInstallHint() {
  const [isShown, setIsShown] = useState(() => detectBrowserKind() === 'ios' && !isStandaloneApp());
  return (
    isShown && <IosInstallCard compact id="ios-pwa831-auto" onClose={() => setIsShown(false)} />
  );
}
