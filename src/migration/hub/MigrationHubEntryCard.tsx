import { BrowserImport } from './BrowserImport';
import { ExportDropZone } from './ExportDropZone';
import { HubEntry } from './HubEntry';
import { openExport } from './openMigrationHub';
import '../../settings/layout/settings.css';

/**
 * The card in the settings that opens the import window. It also imports single small files
 * itself.
 */
export function MigrationHubEntryCard() {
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
