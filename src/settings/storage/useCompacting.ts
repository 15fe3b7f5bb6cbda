import { useRef, useState } from 'react';
import type { StorageClient } from '../../engine/storageClient';
import { useI18n } from '../../i18n/I18nProvider';
import { isCleanupJobActive, storageErrorText } from './storageTexts';
import type { useJobs } from './useJobs';

/** Sums up the conversations of one bot or of all: one request at a time. */
export function useCompacting(
  client: StorageClient,
  { jobs, add, setNotice }: ReturnType<typeof useJobs>,
) {
  const { t } = useI18n();
  const isAsking = useRef(false);
  /** A bot, "all", or nobody. */
  const [asking, setAsking] = useState<string | null>(null);
  const [botsOfJob, setBotsOfJob] = useState<ReadonlyMap<string, string[]>>(new Map());

  const compact = async (botIds: string[], key: string) => {
    if (botIds.length === 0 || isAsking.current) return;
    isAsking.current = true;
    setAsking(key);
    setNotice(null);
    try {
      const job = await client.compact(botIds);
      setBotsOfJob((before) => new Map(before).set(job.jobId, botIds));
      add(job);
    } catch (failure) {
      setNotice(`${t('Действие не выполнено')}: ${storageErrorText(failure)}`);
    } finally {
      isAsking.current = false;
      setAsking(null);
    }
  };
  const running = jobs.filter((job) => botsOfJob.has(job.jobId) && isCleanupJobActive(job));
  return {
    asking,
    compact,
    isAnyRunning: running.length > 0,
    jobOf: (botId: string) =>
      running.find(({ jobId }) => botsOfJob.get(jobId)?.includes(botId)) ?? null,
  };
}

export type Compacting = ReturnType<typeof useCompacting>;
