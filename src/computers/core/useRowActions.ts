import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { putToSleep, revokeComputer, wakeComputer } from './api';
import type { ComputerRecord } from './records';

/** What the user does with the rows of one list, and what came of it. */
export function useRowActions(onChanged: () => void) {
  const { t } = useI18n();
  const [running, setRunning] = useState<{ id: string; isWaking: boolean } | null>(null);
  const [confirming, setConfirming] = useState<string | null>(null);
  const [notes, setNotes] = useState<Record<string, string>>({});
  const [seconds, setSeconds] = useState<Record<string, number>>({});

  const note = (id: string, text: string) => setNotes((known) => ({ ...known, [id]: text }));

  /** Does the work, and shows the words that it gives or those for its failure. */
  async function run(id: string, work: () => Promise<string>, failed: string, isWaking = false) {
    setRunning({ id, isWaking });
    setConfirming(null);
    note(id, await work().catch(() => failed));
    setRunning((known) => (known?.id === id ? null : known));
    onChanged();
  }

  return {
    running,
    confirming,
    setConfirming,
    notes,
    seconds,
    wake(computer: ComputerRecord) {
      const { computerId: id } = computer;
      note(id, t('Запускается…'));
      const work = async () => {
        const { status, estimatedReadyMs } = await wakeComputer(computer);
        if (estimatedReadyMs) {
          setSeconds((known) => ({ ...known, [id]: Math.ceil(estimatedReadyMs / 1000) }));
        }
        return status === 'online' ? t('Готов') : t('Запускается…');
      };
      return run(id, work, t('Не получилось разбудить. Попробуй ещё раз.'), true);
    },
    sleep(computer: ComputerRecord) {
      const work = async () =>
        (await putToSleep(computer)).deferred
          ? t('Идёт задача — уснёт после неё')
          : t('Уснул. Данные сохранены');
      return run(computer.computerId, work, t('Не получилось усыпить. Попробуй ещё раз.'));
    },
    revoke(computer: ComputerRecord) {
      const work = async () => {
        await revokeComputer(computer);
        return t('Доступ закрыт. Данные на сервере не тронуты');
      };
      return run(computer.computerId, work, t('Не получилось отключить. Попробуй ещё раз.'));
    },
  };
}
