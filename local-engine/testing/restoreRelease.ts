import { cpSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';

/** Restores the data folder that an earlier release has created. */
export function restoreRelease(release: string, folder: string): void {
  const from = join(import.meta.dirname, release);
  cpSync(from, folder, { recursive: true });
  const database = gunzipSync(readFileSync(join(from, 'tolva.db.gz')));
  writeFileSync(join(folder, 'tolva.db'), database);
}
