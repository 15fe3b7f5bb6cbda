import { useCallback, useEffect, useState } from 'react';
import type { StorageClient } from '../../engine/storageClient';
import type { StorageJob } from '../../engine/storageRecords';
import { useI18n } from '../../i18n/I18nProvider';
import { isCleanupJobActive } from './storageTexts';

const POLL_MS = 2500;
const MOST = 8;

/** The jobs that were started here, the newest first, and how far they are. */
export function useJobs(client: StorageClient) {
  const { t } = useI18n();
  const [jobs, setJobs] = useState<StorageJob[]>([]);
  const [notice, setNotice] = useState<string | null>(null);
  const active = jobs
    .filter(isCleanupJobActive)
    .map(({ jobId }) => jobId)
    .join(',');

  useEffect(() => {
    if (!active) return;
    let asking = new AbortController();
    const look = async () => {
      asking.abort();
      asking = new AbortController();
      const { signal } = asking;
      const asked = active.split(',').map((id) => client.getJob(id, signal).catch(() => null));
      const fresh = new Map((await Promise.all(asked)).map((job) => [job?.jobId, job]));
      if (signal.aborted) return;
      setJobs((before) => before.map((job) => fresh.get(job.jobId) ?? job));
    };
    void look();
    const timer = setInterval(look, POLL_MS);
    return () => {
      clearInterval(timer);
      asking.abort();
    };
  }, [active, client]);

  const add = useCallback(
    (job: StorageJob) => {
      setJobs((before) =>
        [job, ...before.filter(({ jobId }) => jobId !== job.jobId)].slice(0, MOST),
      );
      setNotice(
        t('Запрос принят сервером. Задание {value0}; это не подтверждение завершения.', {
          value0: job.jobId,
        }),
      );
    },
    [t],
  );
  return { jobs, add, notice, setNotice };
}
