/*
 * Asks the engine to export a bot's data and reads the file's path, size and row count from the
 * response. The deduplication key contains the options as JSON, so the same options in another
 * order give a different key.
 */
import { type ApiResult, callApi, dedupeInFlight, jsonInit } from '../callApi';
import { asNumber, asSentText } from '../records/coerce';
import type { ApiClient } from './callFeatureApi';

export interface BotDataExport {
  path: string;
  bytes: number;
  rowCount: number;
}

/** Writes what the bot has stored into a Parquet file. */
export const exportBotData = (
  client: ApiClient,
  botId: string,
  options: object,
): Promise<ApiResult<BotDataExport>> =>
  dedupeInFlight(`data-export:${botId}:${JSON.stringify(options)}`, () =>
    callApi(
      client,
      `/api/bots/${encodeURIComponent(botId)}/data/export`,
      jsonInit('POST', { ...options, format: 'parquet' }),
      (body) => ({
        path: asSentText(body.path),
        bytes: asNumber(body.bytes),
        rowCount: asNumber(body.rowCount),
      }),
      60_000,
    ),
  );
