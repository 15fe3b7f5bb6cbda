import { BackupSettings } from '../../settings/backup/BackupSettings';
import { HubEntry } from './HubEntry';
import '../../settings/layout/settings.css';

/** The settings for imports and backups on phones. */
export function PhoneImportEntryCard() {
  return (
    <>
      <section className="settings-card" data-seq82-entry="">
        <HubEntry />
      </section>
      <BackupSettings />
    </>
  );
}
