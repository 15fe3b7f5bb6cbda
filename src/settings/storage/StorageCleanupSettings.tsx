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
import '../frame/settings.css';
import './storage.css';

/** What the workspace keeps on the engine's disk, and how to reduce it. */
export function StorageCleanupSettings() {
  const { t } = useI18n();
  const [client] = useState(() => new StorageClient());
  const metrics = useLoad(client.getBots);
  const usage = useLoad(client.getUsage);
  const work = useJobs(client);
  const cleanup = useCleanup(client, {
    onLook: () => work.setNotice(null),
    onJob: work.add,
    onDone: () => Promise.all([usage.reload(), metrics.reload()]),
  });
  return (
    <SettingsTab label={t('Память, компакт и очистка')}>
      <ContextPanel client={client} metrics={metrics} work={work} />
      <DiskPanel
        usage={usage}
        isBusy={cleanup.isLoading || cleanup.isCommitting}
        onOpen={cleanup.open}
      />
      {cleanup.request && <DryRunDialog cleanup={cleanup} request={cleanup.request} />}
    </SettingsTab>
  );
}
