import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import type { ComputerRecord } from './computerRecord';
import { putToSleep, revokeComputer, wakeComputer } from './computersApi';

/** The actions of the rows in a list of computers, and their results. */
export function useComputerActions(onChanged: () => void) {
  const { t } = useI18n();
  const [running, setRunning] = useState<{ id: string; isWaking: boolean } | null>(null);
  /**
   * The row that asks for confirmation before it disconnects. The id is kept after a cancel, so
   * that the focus can return to its button.
   */
  const [question, setQuestion] = useState<{ id: string; isOpen: boolean } | null>(null);
  const [revoked, setRevoked] = useState<string | null>(null);
  const [notes, setNotes] = useState<Record<string, string>>({});
  const [seconds, setSeconds] = useState<Record<string, number>>({});

  const setNote = (id: string, text: string) => setNotes((current) => ({ ...current, [id]: text }));

  /** Runs an action and shows the text that it returns, or the error text. */
  async function run(id: string, work: () => Promise<string>, errorText: string, isWaking = false) {
    setRunning({ id, isWaking });
    setRevoked(null);
    setNote(id, await work().catch(() => errorText));
    setRunning((current) => (current?.id === id ? null : current));
    onChanged();
  }

  return {
    running,
    question,
    setQuestion,
    /** Returns the result for a computer that was disconnected and is no longer in the list. */
    getRemovedNote: (list: ComputerRecord[]) =>
      revoked && list.every(({ computerId }) => computerId !== revoked) ? notes[revoked] : null,
    notes,
    seconds,
    wake(computer: ComputerRecord) {
      const { computerId: id } = computer;
      setNote(id, t('Запускается…'));
      const work = async () => {
        const { status, estimatedReadyMs } = await wakeComputer(computer);
        if (estimatedReadyMs) {
          setSeconds((current) => ({ ...current, [id]: Math.ceil(estimatedReadyMs / 1000) }));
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
