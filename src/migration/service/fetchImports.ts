/*
 * Asks the engine for earlier imports and accepts a bare list or an object with an imports field.
 */
import type { ImportRecord } from '../../engine/migration/ledger';
import { migrationFetch } from './migrationFetch';

/** Returns the earlier imports whose bots still exist. */
export async function fetchImports(): Promise<ImportRecord[]> {
  const response: unknown = await migrationFetch('/imports');
  const list = Array.isArray(response) ? response : (response as { imports?: unknown }).imports;
  // An imports field that is not a list counts as none.
  return Array.isArray(list) ? list : [];
}
