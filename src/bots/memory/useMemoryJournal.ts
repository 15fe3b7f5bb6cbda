/*
 * Loads the latest state of a bot's memory journal and reverts single changes from it. Loading and
 * reverting report through the same status, so the newer message replaces the older one. A
 * successful revert triggers another load, because the list itself is not changed locally.
 */
import { useEffect, useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import {
  getMemoryJournal,
  type MemoryJournalEntry,
  revertMemoryChange,
} from '../../engine/endpoints/memory';
import { translate } from '../../i18n/translate';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { memorySaveErrorText, shortenReason } from './memorySaveErrorText';
import type { ActionStatus } from './StatusLine';

/**
 * Passed to the server as the limit for one request.
 */
const MAX_ENTRIES = 60;

export function useMemoryJournal(botId: string) {
  const { api } = useWorkspace().engine;
  /** Null until it has loaded. */
  const [entries, setEntries] = useState<MemoryJournalEntry[] | null>(null);
  const [status, setStatus] = useState<ActionStatus | null>(null);
  const [isReverting, setIsReverting] = useState(false);
  const [reloadCount, setReloadCount] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `reloadCount` loads again
  useEffect(() => {
    // An answer that arrives after the bot has changed or the component is gone is dropped.
    let isCurrent = true;
    void offlineAsFailure(getMemoryJournal(api, botId, MAX_ENTRIES)).then((result) => {
      if (!isCurrent) return;
      if (result.ok) {
        setEntries(result.value);
        return;
      }
      // Only the status changes here, so entries from an earlier load stay visible.
      const value0 = shortenReason(result.error);
      setStatus({
        tone: 'danger',
        text: translate('Журнал памяти недоступен: {value0}', { value0 }),
      });
    });
    return () => {
      isCurrent = false;
    };
  }, [api, botId, reloadCount]);

  // Works by the entry's id; the path is only for the message.
  async function revert({ id, path }: MemoryJournalEntry): Promise<void> {
    setIsReverting(true);
    const result = await offlineAsFailure(revertMemoryChange(api, botId, id));
    setIsReverting(false);
    if (result.ok) {
      const text = translate('Заметка возвращена: {value0}', { value0: path });
      setStatus({ tone: 'success', text });
      // The success message survives this reload, because a successful load does not touch the
      // status.
      setReloadCount((count) => count + 1);
      return;
    }
    // A conflict needs its own text here: the common one speaks of the user's edit being kept, and
    // a revert has no such edit.
    const text =
      result.status === 409
        ? translate('Заметка изменилась после этого — верните её вручную.')
        : memorySaveErrorText(result.status, result.error);
    setStatus({ tone: 'danger', text });
  }

  return { entries, status, isReverting, revert };
}
