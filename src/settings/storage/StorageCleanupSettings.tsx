/*
 * Builds the storage page around one engine client. Two loads supply the panels, the job list
 * takes in the jobs that a cleanup starts, and a started cleanup leads back to a reload of both
 * loads. The dialog exists only while the cleanup holds a request.
 */
import { useState } from 'react';
import { StorageClient } from '../../engine/storageClient';
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsTab } from '../tabs/SettingsTab';
import { ContextPanel } from './ContextPanel';
import { DiskPanel } from './DiskPanel';
import { DryRunDialog } from './DryRunDialog';
import { useCleanup } from './useCleanup';
import { useJobs } from './useJobs';
import { useLoad } from './useLoad';
import '../layout/settings.css';
import './storage.css';

/** Shows the storage that the workspace uses on the engine's computer, and cleans it up. */
export function StorageCleanupSettings() {
  const { t } = useI18n();
  // The lazy initialiser keeps one client across renders; a new one each time would restart the
  // loads and the polling.
  const [client] = useState(() => new StorageClient());
  const metrics = useLoad(client.getBots);
  const usage = useLoad(client.getUsage);
  const jobState = useJobs(client);
  const cleanup = useCleanup(client, {
    onPreview: () => jobState.setNotice(null),
    onJob: jobState.add,
    // The commit awaits this promise, so the disk panel stays busy until both reloads have
    // settled.
    onDone: () => Promise.all([usage.reload(), metrics.reload()]),
  });
  return (
    <SettingsTab label={t('Память, компакт и очистка')}>
      <ContextPanel client={client} metrics={metrics} jobState={jobState} />
      <DiskPanel
        usage={usage}
        isBusy={cleanup.isLoading || cleanup.isCommitting}
        onOpen={cleanup.open}
      />
      {cleanup.request && <DryRunDialog cleanup={cleanup} request={cleanup.request} />}
    </SettingsTab>
  );
}
