import { HubEntry } from './HubEntry';
import '../../settings/frame/settings.css';

/** Stands on phones, where the rest of the page has no room. */
export function PhoneImportEntryCard() {
  return (
    <section className="settings-card" data-seq82-entry="">
      <HubEntry />
    </section>
  );
}
