import { BrowserImport } from './BrowserImport';
import { ExportDropZone } from './ExportDropZone';
import { HubEntry } from './HubEntry';
import { openExport } from './openMigrationHub';
import '../../settings/layout/settings.css';

/** Opens the migration hub, and offers a simple import of single files. */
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
