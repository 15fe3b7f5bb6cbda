/*
 * Holds the state behind taking back a turn's memory changes. load fetches the journal once and
 * keeps the entries of this turn, getNoteChanges groups them by note, and revert sends one request
 * per entry. Until load has succeeded there are no entries to revert.
 */
import { useState } from 'react';
import { offlineAsFailure } from '../../../engine/endpoints/callFeatureApi';
import {
  getMemoryJournal,
  type MemoryJournalEntry,
  revertMemoryChange,
} from '../../../engine/endpoints/memory';
import type { Message } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../../shell/engineState/types';
import { findTurnEntries } from './turnChanges';

interface TurnRollbackOptions {
  engine: EngineState;
  message: Message;
  botId: string;
  threadId: string;
}

function revertErrorText(status: number, error: string): string {
  if (status === 409) {
    return translate(
      'Заметка изменилась после этого хода — верните её вручную в редакторе памяти.',
    );
  }
  return translate('Не удалось вернуть заметку: {value0}', { value0: error.slice(0, 160) });
}

/** Loads the memory changes of a turn and reverts them. */
export function useTurnRollback({ engine, message, botId, threadId }: TurnRollbackOptions) {
  const [entries, setEntries] = useState<MemoryJournalEntry[] | null>(null);
  const [isLoading, setIsLoading] = useState(false);
  const [isReverting, setIsReverting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // Ids reverted since this hook was mounted. The loaded entries are not fetched again, so their
  // isUndone does not reflect these.
  const [restored, setRestored] = useState<readonly string[]>([]);

  const load = async () => {
    // A failed load leaves entries at null, so calling load again retries it.
    if (entries || isLoading || !message.digest?.memory?.length) return;
    setIsLoading(true);
    setError(null);
    const result = await offlineAsFailure(getMemoryJournal(engine.api, botId));
    setIsLoading(false);
    if (result.ok) {
      setEntries(findTurnEntries(result.value, message, threadId));
    } else {
      const value0 = result.error.slice(0, 160);
      setError(translate('Журнал памяти недоступен: {value0}', { value0 }));
    }
  };

  /**
   * Reverts all changes that the turn made to a note. The newest one comes first, because the
   * engine reverts only the latest change of a note.
   */
  const revert = async ({ path }: MemoryJournalEntry) => {
    setIsReverting(true);
    setError(null);
    // Relies on the journal listing newer entries first. The loop stops at the first failure, and
    // entries reverted before it stay in restored.
    for (const { id } of getNoteChanges(path).own) {
      const result = await offlineAsFailure(revertMemoryChange(engine.api, botId, id));
      if (!result.ok) {
        setIsReverting(false);
        return setError(revertErrorText(result.status, result.error));
      }
      // The update works on the current list, because restored in this closure still has its value
      // from before the loop.
      setRestored((ids) => [...ids, id]);
    }
    setIsReverting(false);
    engine.setNotice(translate('Заметка возвращена: {value0}', { value0: path }));
  };

  /** The turn's changes of a note, and whether all of them are reverted. */
  const getNoteChanges = (path: string) => {
    const own = entries?.filter((entry) => entry.path === path) ?? [];
    // The last entry is the oldest. As newer changes must be reverted before it, its isUndone
    // speaks for the whole note.
    const isReverted = own.at(-1)?.isUndone || own.every(({ id }) => restored.includes(id));
    // every returns true for an empty list, so a note without entries needs the length check.
    return { own, isTakenBack: own.length > 0 && isReverted };
  };

  return { getNoteChanges, isLoading, isReverting, error, restored, load, revert };
}

export type TurnRollback = ReturnType<typeof useTurnRollback>;
