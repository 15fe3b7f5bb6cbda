import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Database } from './base/database/database';
import { migrate } from './base/database/migrate';
import { migrations } from './base/database/migrations';
import { TestEngine } from './testEngine';

/**
 * An emoji cut in half, as some programs write it. SQL that reads it from a record crashes the
 * process.
 */
const BROKEN_TEXT = 'Tea \ud83d';
const REPAIRED_TEXT = 'Tea \ufffd';

let engine: TestEngine;
beforeEach(async () => {
  engine = await TestEngine.start();
});
afterEach(() => engine.remove());

/** Requests everything that SQL reads from stored records. */
async function readAll(): Promise<string> {
  const paths = [
    '/api/bots',
    '/api/team-map',
    '/api/tolva-library/all',
    '/api/tolva-search?scope=messages&q=tea',
  ];
  const answers = await Promise.all(paths.map((path) => engine.call('GET', path)));
  expect(answers.map(({ status }) => status)).toEqual(paths.map(() => 200));
  return JSON.stringify(answers.map(({ body }) => body));
}

test('repairs half an emoji in names and messages', async () => {
  const { id } = await engine.mainBot();
  await engine.call('PATCH', `/api/bots/${id}`, { name: BROKEN_TEXT });
  // The team map shows the text of a running turn.
  await engine.send(`${BROKEN_TEXT} slow`);
  expect(await readAll()).toContain(REPAIRED_TEXT);
});

test('an update repairs half an emoji in the texts of an existing data folder', async () => {
  await engine.ask('thanks');
  await engine.stop();
  const db = new Database(join(engine.folder, 'tolva.db'));
  db.exec(`UPDATE bots SET record = json_set(record, '$.name', json('"Tea \\ud83d"'));
    UPDATE messages SET record = json_set(record, '$.text', json('"Tea \\uD83D"'))`);
  migrate(db, { steps: [...migrations, ''] });
  db.exec(`PRAGMA user_version = ${migrations.length}`);
  db.close();
  engine = await TestEngine.start({ dataFolder: engine.folder });
  expect(await readAll()).toContain(REPAIRED_TEXT);
  expect((await engine.messages())[0]?.text).toBe(REPAIRED_TEXT);
});
