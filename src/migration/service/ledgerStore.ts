import { deviceStorage } from '../../engine/deviceStorage';
import {
  IMPORT_LEDGER_PREFIX,
  type ImportRecord,
  listLedgerRecords,
  parseImportLedger,
} from '../../engine/migration/ledger';

/** What the device has no room for lasts as long as the page. */
const unstored = new Map<string, string>();

export const readKept = (key: string): string | null =>
  unstored.get(key) ?? deviceStorage.read(key);

export function keep(key: string, text: string): void {
  if (deviceStorage.write(key, text)) unstored.delete(key);
  else unstored.set(key, text);
}

export const readLedger = (scope: string): string | null => readKept(IMPORT_LEDGER_PREFIX + scope);
export const writeLedger = (scope: string, text: string): void =>
  keep(IMPORT_LEDGER_PREFIX + scope, text);

export const knownRecords = (scope: string): ImportRecord[] =>
  listLedgerRecords(parseImportLedger(readLedger(scope)));
