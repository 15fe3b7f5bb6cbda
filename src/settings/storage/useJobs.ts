/*
 * Keeps a short list of jobs and asks the engine about the unfinished ones, at once and then at a
 * fixed interval. The effect depends on the ids of the active jobs, so a new job starts the
 * polling and the end of the last one stops it. Adding a job also sets the notice, which callers
 * can replace or clear.
 */
import { useCallback, useEffect, useState } from 'react';
import type { StorageClient } from '../../engine/storageClient';
import type { StorageJob } from '../../engine/storageRecords';
import { useI18n } from '../../i18n/I18nProvider';
import { isCleanupJobActive } from './storageTexts';

const POLL_MS = 2500;
const MAX_JOBS = 8;

/** Polls the jobs that were started on this page. The newest job comes first. */
export function useJobs(client: StorageClient) {
  const { t } = useI18n();
  const [jobs, setJobs] = useState<StorageJob[]>([]);
  const [notice, setNotice] = useState<string | null>(null);
  // A joined string compares by value, so an update that leaves the same jobs active does not
  // restart the timer.
  const active = jobs
    .filter(isCleanupJobActive)
    .map(({ jobId }) => jobId)
    .join(',');

  useEffect(() => {
    if (!active) return;
    let controller = new AbortController();
    const poll = async () => {
      // Drops a round that is still waiting, so that its older answers cannot overwrite newer
      // ones.
      controller.abort();
      controller = new AbortController();
      const { signal } = controller;
      const requests = active.split(',').map((id) => client.getJob(id, signal).catch(() => null));
      // A failed request yields null, filed under undefined, so that job keeps its last known
      // state.
      const updatedJobs = new Map((await Promise.all(requests)).map((job) => [job?.jobId, job]));
      if (signal.aborted) return;
      setJobs((before) => before.map((job) => updatedJobs.get(job.jobId) ?? job));
    };
    void poll();
    const timer = setInterval(poll, POLL_MS);
    return () => {
      clearInterval(timer);
      controller.abort();
    };
  }, [active, client]);

  const add = useCallback(
    (job: StorageJob) => {
      // A known id moves to the front instead of appearing twice, and a ninth job pushes out the
      // last one.
      setJobs((before) =>
        [job, ...before.filter(({ jobId }) => jobId !== job.jobId)].slice(0, MAX_JOBS),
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
