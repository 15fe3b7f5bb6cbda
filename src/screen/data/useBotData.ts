import { useEffect, useRef, useState } from 'react';
import type { ApiFailure, ApiResult } from '../../engine/callApi';
import {
  type BotDataOverview,
  type BotDataPage,
  type DataTarget,
  exportBotData,
  getBotData,
  getBotDataPage,
} from '../../engine/endpoints/botData';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import { translate } from '../../i18n/translate';
import { useWorkspace } from '../../shell/screens/useWorkspace';

export const DATA_PAGE_ROWS = 50;

/** A table or a saved result, as it is called on the screen. */
export interface DataItem {
  title: string;
  target: DataTarget;
}

const nothing: BotDataOverview = { tables: [], cards: [] };

function overviewError({ status, error }: ApiFailure): string {
  if (status === 0) return translate('Нет связи с Tolva.');
  if (status === 404) return translate('Данные недоступны в этой версии движка.');
  return translate('Данные не загрузились: {value0}', { value0: error.slice(0, 160) });
}

/** What a bot keeps, and the page of it that is open. */
export function useBotData(botId: string) {
  const { engine } = useWorkspace();
  const [overview, setOverview] = useState<BotDataOverview | null>(null);
  const [item, setItem] = useState<DataItem | null>(null);
  const [page, setPage] = useState<BotDataPage | null>(null);
  const [offset, setOffset] = useState(0);
  const [busy, setBusy] = useState<'overview' | 'page' | 'export' | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [note, setNote] = useState<string | null>(null);
  const latest = useRef({ overview: 0, page: 0, export: 0 });

  /** What the last request of its kind brings counts; an earlier one may answer later. */
  async function ask<Value>(
    name: NonNullable<typeof busy>,
    call: Promise<ApiResult<Value>>,
  ): Promise<ApiResult<Value> | null> {
    const round = ++latest.current[name];
    setBusy(name);
    setError(null);
    const answer = await offlineAsFailure(call);
    if (round !== latest.current[name]) return null;
    setBusy((now) => (now === name ? null : now));
    return answer;
  }

  async function refresh(): Promise<void> {
    const answer = await ask('overview', getBotData(engine.api, botId));
    if (!answer) return;
    setOverview(answer.ok ? answer.value : nothing);
    if (!answer.ok) setError(overviewError(answer));
  }

  async function open(wanted: DataItem, from = 0): Promise<void> {
    if (wanted !== item) setPage(null);
    setItem(wanted);
    setOffset(from);
    setNote(null);
    const call = getBotDataPage(engine.api, botId, wanted.target, from, DATA_PAGE_ROWS);
    const answer = await ask('page', call);
    if (!answer) return;
    setPage(answer.ok ? answer.value : null);
    if (!answer.ok) {
      setError(translate('Не открылось: {value0}', { value0: answer.error.slice(0, 160) }));
    }
  }

  async function exportAll(): Promise<void> {
    if (!item) return;
    setNote(null);
    const answer = await ask('export', exportBotData(engine.api, botId, item.target));
    if (!answer) return;
    if (answer.ok) {
      const { path, rowCount } = answer.value;
      const value0 = path.split('/').slice(-2).join('/');
      setNote(
        translate('Parquet сохранён в папке бота: {value0} · строк: {value1}', {
          value0,
          value1: rowCount,
        }),
      );
    } else {
      setError(translate('Экспорт не удался: {value0}', { value0: answer.error.slice(0, 160) }));
    }
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: read once for each bot
  useEffect(() => {
    void refresh();
  }, [engine, botId]);

  return { overview, item, page, offset, busy, error, note, refresh, open, exportAll };
}

export type BotData = ReturnType<typeof useBotData>;
