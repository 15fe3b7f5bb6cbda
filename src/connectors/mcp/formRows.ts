import type { McpFormRow } from '../../engine/endpoints/mcpServerForm';

/** The header that most servers expect the API key in. */
export const KEY_HEADER = 'Authorization';

type RowKind = 'headers' | 'env';

/** Returns the name in the form in which rows are compared. Header names are case-insensitive. */
const normalizeName = ({ key }: McpFormRow, kind: RowKind): string =>
  kind === 'headers' ? key.trim().toLowerCase() : key.trim();

const findKeyRow = (rows: readonly McpFormRow[]): number =>
  rows.findIndex((row) => normalizeName(row, 'headers') === KEY_HEADER.toLowerCase());

export const hasKeyRow = (rows: readonly McpFormRow[]): boolean => findKeyRow(rows) >= 0;

/**
 * Returns the rows and the index of the row for the API key. Existing rows stay, because the
 * server may expect the key in another header.
 */
export function ensureKeyRow(rows: McpFormRow[]): { rows: McpFormRow[]; at: number } {
  if (rows.length > 0) return { rows, at: Math.max(0, findKeyRow(rows)) };
  return { rows: [{ key: KEY_HEADER, value: '' }], at: 0 };
}

/**
 * Changes a row. If the user enters a value without a name, the row becomes the `Authorization`
 * header, because most servers expect their key there.
 */
export function updateRow(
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

/**
 * Whether a row has a value but no name. Such a row cannot be saved, so its value would be lost.
 */
export const isNameMissing = ({ key, value }: McpFormRow): boolean =>
  key.trim() === '' && value !== '';
