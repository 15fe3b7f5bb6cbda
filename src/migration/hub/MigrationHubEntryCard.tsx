import { BrowserImport } from './BrowserImport';
import { DropPlace } from './DropPlace';
import { HubEntry } from './HubEntry';
import { openExport } from './openHub';
import '../../settings/frame/settings.css';

/** The way into the window that brings an agent over, and a plainer one for single files. */
export function MigrationHubEntryCard() {
  return (
    <DropPlace onExport={openExport}>
      <section className="settings-card" data-seq82-entry="">
        <HubEntry />
        <hr />
        <BrowserImport />
      </section>
    </DropPlace>
  );
}
