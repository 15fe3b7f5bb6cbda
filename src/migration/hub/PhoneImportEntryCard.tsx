import { HubEntry } from './HubEntry';
import '../../settings/layout/settings.css';

/** Replaces the larger import card on phones. */
export function PhoneImportEntryCard() {
  return (
    <section className="settings-card" data-seq82-entry="">
      <HubEntry />
    </section>
  );
}
