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

/** Saved as it stands, what is typed in such a row would be lost. */
export const isValueNameless = ({ key, value }: McpFormRow): boolean =>
  key.trim() === '' && value !== '';
