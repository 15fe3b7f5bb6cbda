import type { ImportRecord } from '../../engine/migration/ledger';
import { migrationFetch } from './migrationFetch';

/** All earlier imports of which the engine still has the bots. */
export async function fetchImports(): Promise<ImportRecord[]> {
  const answer: unknown = await migrationFetch('/imports');
  const list = Array.isArray(answer) ? answer : (answer as { imports?: unknown }).imports;
  return Array.isArray(list) ? list : [];
}
