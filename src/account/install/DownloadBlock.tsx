/*
 * Offers the installation that suits the detected device, with the other platforms in a list that
 * can be opened. The platform is mapped to a kind once, and the kind selects the main control: a
 * download link if an installer has that id, otherwise a button that opens the iOS guide or the
 * list. The list and the guide open independently of each other, and both can also be reached on
 * devices that have a download of their own.
 */
import { Download } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { detectPlatform, installerLink, type Platform } from '../../shell/device/installer';
import { Button } from '../../shell/kit/Button';
import { IosInstallCard } from './IosInstallCard';
import './DownloadBlock.css';

/**
 * `dmg` is left out of the kinds below, so it appears in the list but is never the main download
 * or the recommended one.
 */
type InstallerId = 'pkg' | 'dmg' | 'exe' | 'apk';
type InstallerKind = Exclude<InstallerId, 'dmg'> | 'ios-pwa' | 'other';

/**
 * Platforms without an entry, such as Linux, become `other`.
 */
const kinds: Partial<Record<Platform, InstallerKind>> = {
  'mac-arm': 'pkg',
  // The chip is unknown, and most current Macs have Apple Silicon.
  'mac-universal': 'pkg',
  windows: 'exe',
  android: 'apk',
  ios: 'ios-pwa',
};
const installerKind = (platform: Platform): InstallerKind => kinds[platform] ?? 'other';

/**
 * A function, so that the links are built when it is called and not on import. The first two
 * entries share a label; the list tells them apart by the suffix made from `id`.
 */
const installerOptions = (): { id: InstallerId; label: string; url: string }[] => [
  { id: 'pkg', label: 'Mac · Apple Silicon', url: installerLink('mac-arm', 'pkg') },
  { id: 'dmg', label: 'Mac · Apple Silicon', url: installerLink('mac-arm', 'dmg') },
  { id: 'exe', label: 'Windows x64', url: installerLink('windows', 'exe') },
  { id: 'apk', label: 'Android', url: installerLink('android', 'apk') },
];

const offers: Record<InstallerKind, string> = {
  pkg: 'Скачать Tolva для Mac — бесплатно',
  exe: 'Скачать Tolva для Windows — бесплатно',
  apk: 'Скачать Tolva для Android — бесплатно',
  'ios-pwa': 'Установить Tolva на iPhone — бесплатно',
  other: 'Скачать Tolva — бесплатно',
};

/**
 * The download for this device and the list for all platforms. If no download fits this device,
 * each increase of `openSignal` opens the list.
 */
export function DownloadBlock({ openSignal }: { openSignal: number }) {
  const { t } = useI18n();
  // The initializer runs once, so the kind stays the same for as long as the component is mounted.
  const [kind] = useState(() => installerKind(detectPlatform()));
  const [isListOpen, setIsListOpen] = useState(false);
  const [isGuideOpen, setIsGuideOpen] = useState(false);
  // The effect depends on the value of the signal: 0 leaves the list closed, 1 opens it, and after
  // the user has closed it, 2 opens it again. Sending the same number twice does nothing.
  useEffect(() => {
    if (openSignal > 0 && kind === 'other') setIsListOpen(true);
  }, [openSignal, kind]);

  const options = installerOptions();
  // Undefined for `ios-pwa` and `other`, which have no file to download and get a button instead
  // of a link.
  const primary = options.find(({ id }) => id === kind);
  const isIos = kind === 'ios-pwa';
  const toggleList = () => setIsListOpen(!isListOpen);
  const toggleGuide = () => setIsGuideOpen(!isGuideOpen);
  // One element with two possible places: right below the main button on iOS, where that button
  // toggles it, and after the list elsewhere. The two conditions exclude each other, so the id
  // occurs once on the page.
  const guide = isGuideOpen && (
    <IosInstallCard id="ios-pwa574-card" onClose={() => setIsGuideOpen(false)} />
  );
  return (
    <section className="download574" data-installer={kind}>
      {primary ? (
        <a className="button button--secondary button--md" href={primary.url} download>
          <Download aria-hidden="true" />
          {t(offers[kind])}
        </a>
      ) : (
        <Button
          aria-expanded={isIos ? isGuideOpen : isListOpen}
          onClick={isIos ? toggleGuide : toggleList}
        >
          <Download aria-hidden="true" />
          {t(offers[kind])}
        </Button>
      )}
      <p>{t('Работает на вашем компьютере с вашими подписками ChatGPT, Claude и Gemini.')}</p>
      {isIos && guide}
      <Button
        variant="ghost"
        size="sm"
        aria-expanded={isListOpen}
        aria-controls="landing574-platforms"
        onClick={toggleList}
      >
        {t('Другие платформы')}
      </Button>
      {isListOpen && (
        <ul id="landing574-platforms" aria-label={t('Другие платформы')}>
          {options.map(({ id, label, url }) => (
            <li key={id}>
              <a href={url} download data-recommended={id === kind || undefined}>
                {label} <small>{`.${id}`}</small>
                {id === kind && <span className="pill pill--neutral">{t('Рекомендуем')}</span>}
              </a>
            </li>
          ))}
          <li>
            <button type="button" aria-expanded={isGuideOpen} onClick={toggleGuide}>
              {'iPhone / iPad'} <small>{'PWA'}</small>
            </button>
          </li>
        </ul>
      )}
      {!isIos && guide}
    </section>
  );
}
