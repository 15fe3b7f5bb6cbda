import { includesText } from '../../../i18n/includesText';
import { translate } from '../../../i18n/translate';
import type { AppSheetItem } from '../buildAppRows';

export type SheetTab = 'all' | 'connected' | AppSheetItem['cat'];

/** The tabs in display order. The labels are translation keys. */
const tabs: readonly (readonly [tab: SheetTab, label: string])[] = [
  ['all', 'Все'],
  ['connected', 'Подключённые'],
  ['multi', 'Агрегаторы'],
  ['productivity', 'Продуктивность'],
  ['communication', 'Общение'],
  ['dev', 'Разработка'],
  ['finance', 'Финансы'],
  ['travel', 'Поездки и досуг'],
  ['automation', 'Автоматизация'],
  ['mcp', 'MCP'],
];

/** Returns the tabs "all" and "connected", and every other tab that has rows. */
export const listTabs = (rows: readonly AppSheetItem[]) =>
  tabs.filter(
    ([tab]) => tab === 'all' || tab === 'connected' || rows.some(({ cat }) => cat === tab),
  );

export const NEW_SERVER_TEXTS = {
  name: 'Свой MCP-сервер',
  hint: 'Инструменты любого сервиса: по адресу или командой',
};

const isConnected = ({ status }: AppSheetItem) => status === 'connected';

/** Returns the rows of a tab that match the search, connected ones first. */
export function findAppRows(
  rows: readonly AppSheetItem[],
  tab: SheetTab,
  search: string,
): AppSheetItem[] {
  const matches = rows.filter(
    (row) =>
      (tab === 'all' || (tab === 'connected' ? isConnected(row) : row.cat === tab)) &&
      includesText(`${row.name} ${row.description} ${row.id}`, search),
  );
  return [...matches.filter(isConnected), ...matches.filter((row) => !isConnected(row))];
}

/** Returns true if the tab shows the row that adds an MCP server. */
export const offersNewServer = (tab: SheetTab, search: string): boolean =>
  (tab === 'all' || tab === 'mcp') &&
  includesText(`${translate(NEW_SERVER_TEXTS.name)} ${translate(NEW_SERVER_TEXTS.hint)}`, search);
