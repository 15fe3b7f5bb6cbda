import { useCallback, useEffect, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import type { ComputerList } from './computerRecord';
import { listComputers } from './computersApi';

export interface ComputerListPoll {
  /** Null until the first response. A failed request keeps the last list. */
  data: ComputerList | null;
  error: string | null;
  refresh: () => void;
  /** Whether a list that was requested with `refresh()` is still loading. */
  isRefreshing: boolean;
}

/** Polls the list of computers while the page is visible. */
export function useComputerListPoll(
  botId: string | undefined,
  intervalMs: number,
  list = listComputers,
): ComputerListPoll {
  const { t } = useI18n();
  const [data, setData] = useState<ComputerList | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [refreshCount, setRefreshCount] = useState(0);
  const [isRefreshing, setRefreshing] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `refresh()` raises `refreshCount`, which loads a new list at once
  useEffect(() => {
    let isCurrent = true;
    const load = async () => {
      const response = await list(botId).catch(() => null);
      if (!isCurrent) return;
      if (response) setData(response);
      setHasFailed(response === null);
      setRefreshing(false);
    };
    void load();
    const timer = setInterval(() => document.hidden || void load(), intervalMs);
    return () => {
      isCurrent = false;
      clearInterval(timer);
    };
  }, [botId, intervalMs, list, refreshCount]);
  return {
    data,
    error: hasFailed ? t('Не удалось обновить список компьютеров. Попробуй ещё раз.') : null,
    refresh: useCallback(() => {
      setRefreshing(true);
      setRefreshCount((count) => count + 1);
    }, []),
    isRefreshing,
  };
}
