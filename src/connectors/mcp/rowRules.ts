import type { McpFormRow } from '../../engine/endpoints/mcpServerForm';

/** The header that carries a key, unless a server names another one. */
export const KEY_HEADER = 'Authorization';

type RowKind = 'headers' | 'env';

/** Names of headers mean the same in capitals. */
const nameOf = ({ key }: McpFormRow, kind: RowKind): string =>
  kind === 'headers' ? key.trim().toLowerCase() : key.trim();

const findKeyRow = (rows: readonly McpFormRow[]): number =>
  rows.findIndex((row) => nameOf(row, 'headers') === KEY_HEADER.toLowerCase());

export const hasKeyRow = (rows: readonly McpFormRow[]): boolean => findKeyRow(rows) >= 0;

/** The rows with a place for the key, and where it is. A server may want it under a name of its own. */
export function placeForKey(rows: McpFormRow[]): { rows: McpFormRow[]; at: number } {
  if (rows.length > 0) return { rows, at: Math.max(0, findKeyRow(rows)) };
  return { rows: [{ key: KEY_HEADER, value: '' }], at: 0 };
}

/** A value that is typed beside no name is the key: that is what most servers want. */
export function changeRow(
  rows: readonly McpFormRow[],
  index: number,
  change: Partial<McpFormRow>,
  kind: RowKind,
): McpFormRow[] {
  const isKey = kind === 'headers' && Boolean(change.value) && !hasKeyRow(rows);
  return rows.map((row, at) => {
    if (at !== index) return row;
    return { ...row, ...(isKey && row.key.trim() === '' && { key: KEY_HEADER }), ...change };
  });
}

export const ROW_FAULTS = {
  name: 'Напишите, как называется это значение.',
  value: 'Введите значение или уберите строку.',
  twice: 'Такая строка уже есть выше.',
};

export type RowFault = keyof typeof ROW_FAULTS;

/** What would be lost of each row if it were saved as it stands; null where nothing would. */
export const findRowFaults = (
  rows: readonly McpFormRow[],
  savedKeys: readonly string[],
  kind: RowKind,
): (RowFault | null)[] =>
  rows.map((row, index) => {
    const name = nameOf(row, kind);
    if (name === '') return row.value === '' ? null : 'name';
    if (rows.slice(0, index).some((other) => nameOf(other, kind) === name)) return 'twice';
    return row.value === '' && !savedKeys.includes(row.key.trim()) ? 'value' : null;
  });
