/*
 * Shows a heading, one download link shared by all agents, and a row for each agent with its mark,
 * name and a "desktop only" label. The data attributes carry the number of agents and their ids,
 * and the page's test finds an agent by them. An empty list still gives the heading and the link.
 */
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { DownloadLink } from './DownloadLink';
import { ProviderMark } from './ProviderMark';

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
