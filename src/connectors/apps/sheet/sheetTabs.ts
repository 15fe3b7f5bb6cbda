import { holdsText } from '../../../i18n/holdsText';
import { translate } from '../../../i18n/translate';
import type { AppSheetItem } from '../buildAppRows';

export type SheetTab = 'all' | 'connected' | AppSheetItem['cat'];

/** In their order, with keys of the catalogue. */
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

/** The two first are always there, each other one only with something in it. */
export const listTabs = (rows: readonly AppSheetItem[]) =>
  tabs.filter(
    ([tab]) => tab === 'all' || tab === 'connected' || rows.some(({ cat }) => cat === tab),
  );

export const NEW_SERVER_TEXTS = {
  name: 'Свой MCP-сервер',
  hint: 'Инструменты любого сервиса: по адресу или командой',
};

const isConnected = ({ status }: AppSheetItem) => status === 'connected';

/** The rows of a tab that hold the searched text, what is connected first. */
export function findAppRows(
  rows: readonly AppSheetItem[],
  tab: SheetTab,
  search: string,
): AppSheetItem[] {
  const found = rows.filter(
    (row) =>
      (tab === 'all' || (tab === 'connected' ? isConnected(row) : row.cat === tab)) &&
      holdsText(`${row.name} ${row.description} ${row.id}`, search),
  );
  return [...found.filter(isConnected), ...found.filter((row) => !isConnected(row))];
}

/** Whether the way to a server of one's own stands among the rows. */
export const offersNewServer = (tab: SheetTab, search: string): boolean =>
  (tab === 'all' || tab === 'mcp') &&
  holdsText(`${translate(NEW_SERVER_TEXTS.name)} ${translate(NEW_SERVER_TEXTS.hint)}`, search);
