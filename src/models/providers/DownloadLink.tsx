/*
 * Renders a link, styled as a button, that makes the browser download the installer chosen by
 * `desktopInstallerForPlatform`.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { desktopInstallerForPlatform } from './surface';

export function DownloadLink() {
  const { t } = useI18n();
  return (
    <a
      className="button button--secondary"
      href={desktopInstallerForPlatform()}
      download
      data-desktop-only-r18d-download=""
    >
      {t('Скачать')}
    </a>
  );
}
