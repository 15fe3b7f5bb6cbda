/*
 * Renders the settings tab with the version card, a one-line update summary and buttons that lead
 * to the updates screen and to bug reporting. It loads nothing itself: the status comes from the
 * shared workspace store, and opening the updates goes through a workspace callback.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { VersionCard } from '../help/VersionCard';
import { SettingsTab } from '../tabs/SettingsTab';
import '../layout/settings.css';
import { updateStatusText } from './updateStatusText';

/** Shows the current version and available updates. */
export function UpdatesSettings() {
  const { t } = useI18n();
  const { reports, callbacks } = useWorkspace();
  // Undefined until the store holds an update status, and the summary is then left out. The false
  // passed to updateStatusText keeps it from naming a latest version that is not offered as an
  // update.
  const status = useStore(reports, (state) => state.updates?.status);
  return (
    <SettingsTab label={t('Обновления')}>
      <section className="settings-card" data-settings-updates83="">
        <div className="settings-card__head">
          <span className="eyebrow">{t('Версия и сборка')}</span>
          <h3>{t('Версия и обновления')}</h3>
        </div>
        <VersionCard variant="card" />
        <small>{t('Строка версии для поддержки — без токенов, ID аккаунта и устройства.')}</small>
        {status && <p>{updateStatusText(status, false)}</p>}
        <div className="settings-card__actions">
          <Button onClick={callbacks.onOpenUpdates}>{t('Открыть обновления и новости')}</Button>
          <Screen name="ReportBugButton" />
        </div>
      </section>
    </SettingsTab>
  );
}
