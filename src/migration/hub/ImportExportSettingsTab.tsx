import { useI18n } from '../../i18n/I18nProvider';
import { BackupSettings } from '../../settings/backup/BackupSettings';
import { SettingsTab } from '../../settings/tabs/SettingsTab';
import { BrowserImport } from './BrowserImport';
import { ExportDropZone } from './ExportDropZone';
import { HubEntry } from './HubEntry';
import { LocalSearch } from './local/LocalSearch';
import { openExport } from './openMigrationHub';
import '../../settings/layout/settings.css';

/**
 * The card in the settings that opens the import window. It also imports single small files
 * itself.
 */
function MigrationHubEntryCard() {
  return (
    <ExportDropZone onExport={openExport}>
      <section className="settings-card" data-seq82-entry="">
        <HubEntry />
        <hr />
        <BrowserImport />
      </section>
    </ExportDropZone>
  );
}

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
