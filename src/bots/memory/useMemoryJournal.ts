import { useEffect, useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import {
  getMemoryJournal,
  type MemoryJournalEntry,
  revertMemoryChange,
} from '../../engine/endpoints/memory';
import { translate } from '../../i18n/translate';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { Status } from './StatusLine';
import { memorySaveErrorText, reasonIn } from './saveErrorText';

const SHOWN = 60;

/** The changes of a bot's notes, and the way back from each. */
export function useMemoryJournal(botId: string) {
  const { api } = useWorkspace().engine;
  /** Null before the first answer, and when there is none. */
  const [entries, setEntries] = useState<MemoryJournalEntry[] | null>(null);
  const [status, setStatus] = useState<Status | null>(null);
  const [isReverting, setIsReverting] = useState(false);
  const [round, setRound] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each round reads it anew
  useEffect(() => {
    let isCurrent = true;
    void offlineAsFailure(getMemoryJournal(api, botId, SHOWN)).then((result) => {
      if (!isCurrent) return;
      if (result.ok) {
        setEntries(result.value);
        return;
      }
      const value0 = reasonIn(result.error);
      setStatus({
        tone: 'danger',
        text: translate('Журнал памяти недоступен: {value0}', { value0 }),
      });
    });
    return () => {
      isCurrent = false;
    };
  }, [api, botId, round]);

  async function revert({ id, path }: MemoryJournalEntry): Promise<void> {
    setIsReverting(true);
    const result = await offlineAsFailure(revertMemoryChange(api, botId, id));
    setIsReverting(false);
    if (result.ok) {
      const text = translate('Заметка возвращена: {value0}', { value0: path });
      setStatus({ tone: 'success', text });
      setRound((last) => last + 1);
      return;
    }
    const text =
      result.status === 409
        ? translate('Заметка изменилась после этого — верните её вручную.')
        : memorySaveErrorText(result.status, result.error);
    setStatus({ tone: 'danger', text });
  }

  return { entries, status, isReverting, revert };
}
