import { useI18n } from '../../i18n/I18nProvider';
import { BackupSettings } from '../../settings/backup/BackupSettings';
import { SettingsTab } from '../../settings/tabs/SettingsTab';
import { LocalSearch } from './local/LocalSearch';
import { MigrationHubEntryCard } from './MigrationHubEntryCard';

/** The settings page for imports and backups. */
export function ImportExportSettingsTab() {
  const { t } = useI18n();
  return (
    <SettingsTab label={t('Импорт и экспорт')}>
      <MigrationHubEntryCard />
      <LocalSearch />
      <BackupSettings />
    </SettingsTab>
  );
}
