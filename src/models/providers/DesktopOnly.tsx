import type { ProviderInstance } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { ProviderMark } from './ProviderMark';
import { desktopInstallerForPlatform } from './surface';

function DownloadLink() {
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

/** Lists the AI agents that only work with the desktop app. */
export function DesktopOnlyList({ instances }: { instances: ProviderInstance[] }) {
  const { t } = useI18n();
  return (
    <div className="desktop-only-r18d" data-desktop-only-r18d={instances.length}>
      <h4>{t('Доступно в Tolva Desktop')}</h4>
      <p>
        {t(
          'Эти CLI работают на вашем компьютере. Установите Tolva Desktop и подключите их там в один клик.',
        )}
      </p>
      <DownloadLink />
      <ul>
        {instances.map((instance) => (
          <li key={instance.instanceId} data-desktop-only-r18d-item={instance.instanceId}>
            <ProviderMark instance={instance} />
            <strong>{instance.displayName}</strong>
            <Pill tone="muted">{t('Только Desktop')}</Pill>
          </li>
        ))}
      </ul>
    </div>
  );
}
