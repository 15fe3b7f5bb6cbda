/*
 * Text goes to the device storage, or to a map in memory if that write fails. Reads ask the map
 * first, so the newest text is found in either case.
 */
import { deviceStorage } from '../../engine/deviceStorage';
import {
  IMPORT_LEDGER_PREFIX,
  type ImportRecord,
  listLedgerRecords,
  parseImportLedger,
} from '../../engine/migration/ledger';

/** Keeps values that the device storage could not store. They are lost when the page closes. */
const memoryFallback = new Map<string, string>();

export const readStoredText = (key: string): string | null =>
  memoryFallback.get(key) ?? deviceStorage.read(key);

export function storeText(key: string, text: string): void {
  // Without this delete, reads would still return the older text from the map after a successful
  // write.
  if (deviceStorage.write(key, text)) memoryFallback.delete(key);
  else memoryFallback.set(key, text);
}

export const readLedger = (scope: string): string | null =>
  readStoredText(IMPORT_LEDGER_PREFIX + scope);
export const writeLedger = (scope: string, text: string): void =>
  storeText(IMPORT_LEDGER_PREFIX + scope, text);

export const listLocalRecords = (scope: string): ImportRecord[] =>
  listLedgerRecords(parseImportLedger(readLedger(scope)));
