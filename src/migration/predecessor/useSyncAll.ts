/*
 * Syncs a list of moved bots in sequence and publishes the progress after each one. A local value
 * carries the running totals through the loop, and state receives a copy for display. Refs guard
 * against a second run and against going on after unmount.
 */
import { useEffect, useRef, useState } from 'react';
import type { ArchiveCounts } from '../../engine/migration/ledger';
import { type MovedPair, syncKovaIncremental } from './client';

interface SyncAllRun {
  busy: boolean;
  done: number;
  total: number;
  /** How many of them worked. */
  ok: number;
  sum: ArchiveCounts;
}

const nothing: ArchiveCounts = { added: 0, updated: 0, unchanged: 0, total_in_archive: 0 };

const add = (some: ArchiveCounts, more: ArchiveCounts): ArchiveCounts => ({
  added: some.added + more.added,
  updated: some.updated + more.updated,
  unchanged: some.unchanged + more.unchanged,
  total_in_archive: some.total_in_archive + more.total_in_archive,
});

/** Brings over what is new for one bot after the other. It ends when its screen closes. */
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
    // A ref, since the run state seen by a second quick call would still be the old one.
    if (isRunning.current || pairs.length === 0) return;
    isRunning.current = true;
    let now: SyncAllRun = { busy: true, done: 0, total: pairs.length, ok: 0, sum: nothing };
    setRun(now);
    for (const pair of pairs) {
      // A failure becomes null, so the loop goes on. With three pairs and one failure, done ends
      // at 3 and ok at 2.
      const archive = await syncKovaIncremental(pair).then(
        (result) => result.archive,
        () => null,
      );
      // The request already sent is not cancelled, but no further pair is started.
      if (!isOpen.current) return;
      now = { ...now, done: now.done + 1 };
      if (archive) now = { ...now, ok: now.ok + 1, sum: add(now.sum, archive) };
      setRun(now);
    }
    setRun({ ...now, busy: false });
    isRunning.current = false;
  }
  return { run, syncAll };
}
