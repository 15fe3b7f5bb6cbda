/*
 * Opens the same folder twice, with a large deletion in between, to show that the second opening
 * shrinks the file and keeps the remaining row.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { openDatabase } from './openDatabase';

it('shrinks the database file on opening after large data was deleted', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tolva-data-'));
  const sizeOf = () => statSync(join(folder, 'tolva.db')).size;
  const db = openDatabase(folder);
  // 80,000,000 bytes exceed the 64 MiB (67,108,864 bytes) that must be empty before a start runs
  // VACUUM.
  db.run("INSERT INTO meta (key, value) VALUES ('large', zeroblob(80000000)), ('small', 'kept')");
  db.run("DELETE FROM meta WHERE key = 'large'");
  db.close();
  expect(sizeOf()).toBeGreaterThan(80_000_000);

  const again = openDatabase(folder);
  expect(again.first("SELECT value FROM meta WHERE key = 'small'")).toEqual({ value: 'kept' });
  again.close();
  expect(sizeOf()).toBeLessThan(5_000_000);
  rmSync(folder, { recursive: true });
});
