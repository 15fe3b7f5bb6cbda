/*
 * Reads the tables and saved results of a bot, fetches their rows page by page, and exports them.
 * The overview supplies the table names and card IDs that a caller puts into a DataTarget, which
 * both the page request and the export accept. Entries of the overview that cannot be identified
 * are dropped, while other unexpected values are replaced by defaults.
 */
import { type ApiResult, callApi, dedupeInFlight, jsonInit } from '../callApi';
import { asList, asNumber, asRecord, asSentText, nonEmptyText } from '../records/coerce';
import { botPath } from './botPath';
import type { ApiClient } from './callFeatureApi';

export interface DataTable {
  name: string;
  rows: number;
  columns: number;
}

/**
 * `sql` and `error` are absent, not empty, if the engine sends no text for them.
 */
export interface ResultCard {
  id: string;
  kind: 'table' | 'chart' | 'text';
  title: string;
  sql?: string;
  rowCount?: number;
  status: 'ready' | 'running' | 'failed';
  error?: string;
  pinned: boolean;
  updatedAt: number;
}

export interface BotDataOverview {
  tables: DataTable[];
  cards: ResultCard[];
}

export interface BotDataPage {
  columns: { name: string; type: string }[];
  rows: (readonly unknown[])[];
  /** Number of rows in the whole result, not on this page. */
  rowCount: number;
  /**
   * The offset that the engine reports, which the caller should use instead of the one it asked
   * for.
   */
  offset: number;
}

/** A table by its name, or a saved result by its id. */
export type DataTarget = { table: string } | { cardId: string };

/**
 * An entry may be just the name of a table or a record with details. `columns` may be a list or a
 * number: a list of three columns gives 3. The number of rows is taken from `rows`, or else from
 * `rowCount`.
 */
function readTable(value: unknown): DataTable | null {
  const entry = asRecord(value);
  const name = nonEmptyText(typeof value === 'string' ? value : entry.name);
  if (name === null) return null;
  const columns = Array.isArray(entry.columns) ? entry.columns.length : asNumber(entry.columns);
  return { name, rows: asNumber(entry.rows, asNumber(entry.rowCount)), columns };
}

function readCard(value: unknown): ResultCard | null {
  const { id, kind, status, title, sql, error, rowCount, pinned, updatedAt } = asRecord(value);
  // Only IDs such as `c_12` are accepted; a card with any other ID is left out of the overview.
  if (typeof id !== 'string' || !/^c_\d+$/.test(id)) return null;
  // An unknown kind is shown as a table and an unknown status as ready, so that a card with a new
  // value still appears. Error texts are cut to 300 characters.
  return {
    id,
    kind: kind === 'chart' || kind === 'text' ? kind : 'table',
    title: typeof title === 'string' ? title : id,
    status: status === 'running' || status === 'failed' ? status : 'ready',
    ...(typeof sql === 'string' && sql && { sql }),
    ...(typeof error === 'string' && error && { error: error.slice(0, 300) }),
    ...(typeof rowCount === 'number' && { rowCount }),
    pinned: pinned === true,
    updatedAt: asNumber(updatedAt),
  };
}

/** Returns the tables and the saved results of a bot. */
export const getBotData = (client: ApiClient, botId: string): Promise<ApiResult<BotDataOverview>> =>
  callApi(client, `${botPath(botId)}/data`, {}, (body) => ({
    tables: asList(body.tables).flatMap((entry) => readTable(entry) ?? []),
    cards: asList(asRecord(body.sheet).cards).flatMap((entry) => readCard(entry) ?? []),
  }));

/**
 * Brings the position and size of the page into range before sending them: an offset of -5 becomes
 * 0, a limit of 0 becomes 1, and a limit of 5000 becomes 1024. Fractions are rounded down.
 */
export const getBotDataPage = (
  client: ApiClient,
  botId: string,
  target: DataTarget,
  offset = 0,
  limit = 100,
): Promise<ApiResult<BotDataPage>> =>
  callApi(
    client,
    `${botPath(botId)}/data/page`,
    jsonInit('POST', {
      ...target,
      offset: Math.max(0, Math.floor(offset)),
      limit: Math.min(1024, Math.max(1, Math.floor(limit))),
    }),
    (body) => ({
      columns: asList(body.columns).map((column) => ({
        name: asSentText(asRecord(column).name),
        type: asSentText(asRecord(column).type),
      })),
      rows: asList(body.rows).map(asList),
      rowCount: asNumber(body.rowCount),
      offset: asNumber(body.offset),
    }),
  );

/**
 * What exportBotData resolves to. It identifies a running export by the bot and the JSON text of
 * the target, so a table and a card with the same name are still two different exports.
 */
export interface BotDataExport {
  path: string;
  bytes: number;
  rowCount: number;
}

/** Exports a whole table or result to a Parquet file in the bot's folder. */
export const exportBotData = (
  client: ApiClient,
  botId: string,
  target: DataTarget,
): Promise<ApiResult<BotDataExport>> =>
  dedupeInFlight(`data-export:${botId}:${JSON.stringify(target)}`, () =>
    callApi(
      client,
      `${botPath(botId)}/data/export`,
      jsonInit('POST', { ...target, format: 'parquet' }),
      (body) => ({
        path: asSentText(body.path),
        bytes: asNumber(body.bytes),
        rowCount: asNumber(body.rowCount),
      }),
      60_000,
    ),
  );
