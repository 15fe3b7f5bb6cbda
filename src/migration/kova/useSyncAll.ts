import { useEffect, useRef, useState } from 'react';
import type { ArchiveCounts } from '../../engine/migration/ledger';
import { type MovedPair, syncKovaIncremental } from './kovaClient';

interface SyncAllRun {
  busy: boolean;
  done: number;
  total: number;
  /** Number of bots without an error. */
  ok: number;
  sum: ArchiveCounts;
}

const emptyCounts: ArchiveCounts = { added: 0, updated: 0, unchanged: 0, total_in_archive: 0 };

const addCounts = (some: ArchiveCounts, more: ArchiveCounts): ArchiveCounts => ({
  added: some.added + more.added,
  updated: some.updated + more.updated,
  unchanged: some.unchanged + more.unchanged,
  total_in_archive: some.total_in_archive + more.total_in_archive,
});

/** Syncs the new messages of several bots, one at a time. Stops when the component unmounts. */
export function useSyncAll() {
  const [run, setRun] = useState<SyncAllRun | null>(null);
  const isRunning = useRef(false);
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  async function syncAll(pairs: readonly MovedPair[]): Promise<void> {
    if (isRunning.current || pairs.length === 0) return;
    isRunning.current = true;
    let progress: SyncAllRun = {
      busy: true,
      done: 0,
      total: pairs.length,
      ok: 0,
      sum: emptyCounts,
    };
    setRun(progress);
    for (const pair of pairs) {
      const archive = await syncKovaIncremental(pair).then(
        (result) => result.archive,
        () => null,
      );
      if (!isOpen.current) return;
      progress = { ...progress, done: progress.done + 1 };
      if (archive)
        progress = { ...progress, ok: progress.ok + 1, sum: addCounts(progress.sum, archive) };
      setRun(progress);
    }
    setRun({ ...progress, busy: false });
    isRunning.current = false;
  }
  return { run, syncAll };
}
