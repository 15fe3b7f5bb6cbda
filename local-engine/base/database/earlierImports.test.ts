/*
 * Checks that the migration of earlier imports survives unreadable records. Each case restores
 * stored data into a temporary folder, damages it and then migrates.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { restoreRelease } from '../../testing/restoreRelease';
import { Database } from './database';
import { earlierImports } from './earlierImports';
import { migrate } from './migrate';
import { migrations } from './migrations';

let folder: string;
let db: Database;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tolva-earlier-'));
  restoreRelease('imports-2026', folder);
  db = new Database(join(folder, 'tolva.db'));
  // Stops just before `earlierImports`, so that the damage is done while this step is still to
  // come.
  migrate(db, { steps: migrations.slice(0, migrations.indexOf(earlierImports)) });
});
afterEach(() => {
  db.close();
  rmSync(folder, { recursive: true, force: true });
});

// '{' is not valid JSON, so `json_valid` filters it out. 'null' is valid and gets as far as the
// parsing code.
it.each([
  "INSERT INTO movedBots (botId, record) SELECT id, '{' FROM bots LIMIT 1",
  "UPDATE bots SET record = '{' WHERE id IN (SELECT botId FROM importedAgents)",
  "UPDATE threads SET record = '{' WHERE botId IN (SELECT botId FROM importedAgents)",
  "UPDATE routines SET schedule = '{'",
  "UPDATE routines SET schedule = 'null'",
])('is not stopped by a damaged record: %s', (damage) => {
  db.exec(damage);
  expect(() => migrate(db)).not.toThrow();
});
