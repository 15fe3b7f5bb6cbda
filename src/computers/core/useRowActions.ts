import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { putToSleep, revokeComputer, wakeComputer } from './api';
import type { ComputerRecord } from './records';

/** What the user does with the rows of one list, and what came of it. */
export function useRowActions(onChanged: () => void) {
  const { t } = useI18n();
  const [running, setRunning] = useState<{ id: string; isWaking: boolean } | null>(null);
  /** Whether to disconnect the computer of a row; it stays when that is answered with no. */
  const [question, setQuestion] = useState<{ id: string; isOpen: boolean } | null>(null);
  const [revoked, setRevoked] = useState<string | null>(null);
  const [notes, setNotes] = useState<Record<string, string>>({});
  const [seconds, setSeconds] = useState<Record<string, number>>({});

  const note = (id: string, text: string) => setNotes((known) => ({ ...known, [id]: text }));

  /** Does the work, and shows the words that it gives or those for its failure. */
  async function run(id: string, work: () => Promise<string>, failed: string, isWaking = false) {
    setRunning({ id, isWaking });
    setRevoked(null);
    note(id, await work().catch(() => failed));
    setRunning((known) => (known?.id === id ? null : known));
    onChanged();
  }

  return {
    running,
    question,
    setQuestion,
    /** What there is to say of a computer that is no longer listed. */
    farewell: (list: ComputerRecord[]) =>
      revoked && list.every(({ computerId }) => computerId !== revoked) ? notes[revoked] : null,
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
      setQuestion(null);
      const work = async () => {
        await revokeComputer(computer);
        setRevoked(computer.computerId);
        return t('Доступ закрыт. Данные на сервере не тронуты');
      };
      return run(computer.computerId, work, t('Не получилось отключить. Попробуй ещё раз.'));
    },
  };
}
