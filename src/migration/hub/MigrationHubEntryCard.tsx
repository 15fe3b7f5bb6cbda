import { BrowserImport } from './BrowserImport';
import { HubEntry } from './HubEntry';
import '../../settings/frame/settings.css';

/** The way into the window that brings an agent over, and a plainer one for single files. */
export function MigrationHubEntryCard() {
  return (
    <section className="settings-card" data-seq82-entry="">
      <HubEntry />
      <hr />
      <BrowserImport />
    </section>
  );
}
