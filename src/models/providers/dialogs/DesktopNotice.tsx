import { useI18n } from '../../../i18n/I18nProvider';
import { DownloadLink } from '../DownloadLink';

/**
 * Explains that a command-line agent needs the desktop app. Shown instead of the form for the
 * agent's path, because a web page cannot start programs.
 */
export function DesktopNotice() {
  const { t } = useI18n();
  return (
    <section className="desktop-only-r18d desktop-only-r18d--dialog" data-provider-desktop-r18d="">
      <h3>{t('Доступно в Tolva Desktop')}</h3>
      <p>
        {t(
          'Этот CLI работает на вашем компьютере. Установите Tolva Desktop и подключите его там в один клик.',
        )}
      </p>
      <DownloadLink />
    </section>
  );
}
