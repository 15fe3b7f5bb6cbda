import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Database } from './base/database/database';
import { migrate } from './base/database/migrate';
import { versions } from './base/database/schema';
import { TestEngine } from './testEngine';

/** As a program writes an emoji that it has cut in two. Whoever reads it with SQL ends the process. */
const HALF = 'Tea \ud83d';
const MENDED = 'Tea \ufffd';

let engine: TestEngine;
beforeEach(async () => {
  engine = await TestEngine.start();
});
afterEach(() => engine.remove());

/** Asks for what is read out of stored records. */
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

test('names and messages with half a character stop nobody', async () => {
  const { id } = await engine.mainBot();
  await engine.call('PATCH', `/api/bots/${id}`, { name: HALF });
  // What is being worked on stands in the map.
  await engine.send(`${HALF} slow`);
  expect(await readAll()).toContain(MENDED);
});

test('the next update mends a data folder that holds such texts', async () => {
  await engine.ask('thanks');
  await engine.stop();
  const db = new Database(join(engine.folder, 'tolva.db'));
  db.exec(`UPDATE bots SET record = json_set(record, '$.name', json('"Tea \\ud83d"'));
    UPDATE messages SET record = json_set(record, '$.text', json('"Tea \\uD83D"'))`);
  migrate(db, { steps: [...versions, ''] });
  db.exec(`PRAGMA user_version = ${versions.length}`);
  db.close();
  engine = await TestEngine.start({ dataFolder: engine.folder });
  expect(await readAll()).toContain(MENDED);
  expect((await engine.messages())[0]?.text).toBe(MENDED);
});
