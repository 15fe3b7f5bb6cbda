/*
 * Keeps the state of a bot's data view in one hook: the list of tables and results, the open item
 * with one page of rows, and the outcome of an export. Requests go through runRequest, which
 * numbers them by kind, so a late response can't overwrite a newer one of that kind. The effect
 * loads the list when the engine or the bot changes; pages and exports start from the returned
 * functions.
 */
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

/** A table or a saved result, with its title. */
export interface DataItem {
  title: string;
  target: DataTarget;
}

const emptyOverview: BotDataOverview = { tables: [], cards: [] };

function formatOverviewError({ status, error }: ApiFailure): string {
  if (status === 0) return translate('Нет связи с Tolva.');
  if (status === 404) return translate('Данные недоступны в этой версии движка.');
  return translate('Данные не загрузились: {value0}', { value0: error.slice(0, 160) });
}

/** Loads the tables and results of a bot, and one page of the open item. */
export function useBotData(botId: string) {
  const { engine } = useWorkspace();
  const [overview, setOverview] = useState<BotDataOverview | null>(null);
  const [item, setItem] = useState<DataItem | null>(null);
  const [page, setPage] = useState<BotDataPage | null>(null);
  const [offset, setOffset] = useState(0);
  const [busy, setBusy] = useState<'overview' | 'page' | 'export' | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [note, setNote] = useState<string | null>(null);
  // Each kind counts separately, so refreshing the list does not discard a page that is still
  // loading.
  const latest = useRef({ overview: 0, page: 0, export: 0 });

  /**
   * Waits for the response and shows the progress. Returns null if a newer request of the same
   * kind has started meanwhile.
   */
  async function runRequest<Value>(
    name: NonNullable<typeof busy>,
    call: Promise<ApiResult<Value>>,
  ): Promise<ApiResult<Value> | null> {
    const request = ++latest.current[name];
    setBusy(name);
    setError(null);
    const response = await offlineAsFailure(call);
    if (request !== latest.current[name]) return null;
    // Another kind may have started since: if an export began during a page request, busy is
    // "export" and must stay so when the page arrives.
    setBusy((now) => (now === name ? null : now));
    return response;
  }

  async function refresh(): Promise<void> {
    const response = await runRequest('overview', getBotData(engine.api, botId));
    if (!response) return;
    // A failed load yields an empty list, not null, so null keeps meaning that no response has
    // come yet.
    setOverview(response.ok ? response.value : emptyOverview);
    if (!response.ok) setError(formatOverviewError(response));
  }

  async function open(selected: DataItem, from = 0): Promise<void> {
    // Paging within the same item object leaves the old rows in place until the new ones arrive.
    // Another item clears them at once, as they would otherwise appear under its title.
    if (selected !== item) setPage(null);
    setItem(selected);
    setOffset(from);
    setNote(null);
    const call = getBotDataPage(engine.api, botId, selected.target, from, DATA_PAGE_ROWS);
    const response = await runRequest('page', call);
    if (!response) return;
    setPage(response.ok ? response.value : null);
    if (!response.ok) {
      setError(translate('Не открылось: {value0}', { value0: response.error.slice(0, 160) }));
    }
  }

  async function exportAll(): Promise<void> {
    if (!item) return;
    setNote(null);
    const response = await runRequest('export', exportBotData(engine.api, botId, item.target));
    if (!response) return;
    if (response.ok) {
      const { path, rowCount } = response.value;
      // Keeps the folder and the file name: "/x/bot/exports/a.parquet" gives "exports/a.parquet".
      const value0 = path.split('/').slice(-2).join('/');
      setNote(
        translate('Parquet сохранён в папке бота: {value0} · строк: {value1}', {
          value0,
          value1: rowCount,
        }),
      );
    } else {
      setError(translate('Экспорт не удался: {value0}', { value0: response.error.slice(0, 160) }));
    }
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: loads once for each bot
  useEffect(() => {
    void refresh();
  }, [engine, botId]);

  return { overview, item, page, offset, busy, error, note, refresh, open, exportAll };
}

export type BotData = ReturnType<typeof useBotData>;
