import { useCallback, useEffect, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { listComputers } from './api';
import type { ComputerList } from './records';

export interface ComputerListPoll {
  /** Null before the first answer; the last one stays when a later one fails. */
  data: ComputerList | null;
  error: string | null;
  refresh: () => void;
}

/** Keeps the list of computers current while the page is looked at. */
export function useComputerListPoll(
  botId: string | undefined,
  everyMs: number,
  list = listComputers,
): ComputerListPoll {
  const { t } = useI18n();
  const [data, setData] = useState<ComputerList | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [asked, setAsked] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever asks gets a new list at once
  useEffect(() => {
    let isCurrent = true;
    const read = async () => {
      const answer = await list(botId).catch(() => null);
      if (!isCurrent) return;
      if (answer) setData(answer);
      setHasFailed(answer === null);
    };
    void read();
    const timer = setInterval(() => document.hidden || void read(), everyMs);
    return () => {
      isCurrent = false;
      clearInterval(timer);
    };
  }, [botId, everyMs, list, asked]);
  return {
    data,
    error: hasFailed ? t('Не удалось обновить список компьютеров. Попробуй ещё раз.') : null,
    refresh: useCallback(() => setAsked((count) => count + 1), []),
  };
}
