/*
 * Sends compact requests and remembers which bots each resulting job covers, because the job list
 * is shared with the cleanups. The jobs themselves stay in that list, which polls them. Here they
 * are only matched by id, to tell whether a compaction still runs for one bot or at all.
 */
import { useRef, useState } from 'react';
import type { StorageClient } from '../../engine/storageClient';
import { useI18n } from '../../i18n/I18nProvider';
import { isCleanupJobActive, storageErrorText } from './storageTexts';
import type { useJobs } from './useJobs';

/** Compacts the context of one bot or of all bots, one request at a time. */
export function useCompacting(
  client: StorageClient,
  { jobs, add, setNotice }: ReturnType<typeof useJobs>,
) {
  const { t } = useI18n();
  // A ref changes at once, so a second click before the next render is already turned away, which
  // state alone would not do.
  const isRequesting = useRef(false);
  /** The id of the bot whose request is being sent, or "all". */
  const [requestedKey, setRequestedKey] = useState<string | null>(null);
  const [botIdsByJob, setBotIdsByJob] = useState<ReadonlyMap<string, string[]>>(new Map());

  const compact = async (botIds: string[], key: string) => {
    if (botIds.length === 0 || isRequesting.current) return;
    isRequesting.current = true;
    setRequestedKey(key);
    setNotice(null);
    try {
      const job = await client.compact(botIds);
      // Copies the map, since React would skip the update if it got the same object back.
      setBotIdsByJob((before) => new Map(before).set(job.jobId, botIds));
      add(job);
    } catch (failure) {
      setNotice(`${t('Действие не выполнено')}: ${storageErrorText(failure)}`);
    } finally {
      isRequesting.current = false;
      setRequestedKey(null);
    }
  };
  const running = jobs.filter((job) => botIdsByJob.has(job.jobId) && isCleanupJobActive(job));
  return {
    requestedKey,
    compact,
    isAnyRunning: running.length > 0,
    findJob: (botId: string) =>
      running.find(({ jobId }) => botIdsByJob.get(jobId)?.includes(botId)) ?? null,
  };
}

export type Compacting = ReturnType<typeof useCompacting>;
