import { afterEach, expect, test } from 'vitest';
import { addUpContents } from '../../src/engine/migration/importContents';
import { TestEngine } from '../testEngine';
import { type Edition, type ExportName, exportsOf } from '../testing/imports-2026/exports';
import { ImportingPage, openEarlierImports } from '../testing/imports-2026/ImportingPage';

const names = Object.keys(exportsOf) as ExportName[];

let engine: TestEngine;
afterEach(() => engine.remove());

interface ListedBot {
  id: string;
  name: string;
  threadId: string;
  hidden?: boolean;
}
const listBots = async () =>
  (await engine.call<{ bots: ListedBot[] }>('GET', '/api/bots')).body.bots;
const listArchived = async () =>
  (await listBots()).filter(({ hidden }) => hidden).map(({ name }) => name);

async function changeBot(name: string, fields: object): Promise<void> {
  const bot = (await listBots()).find((one) => one.name === name);
  expect(await engine.call('PATCH', `/api/bots/${bot?.id}`, fields)).toMatchObject({ status: 200 });
}

/** Returns the imported chats as “bot: title”, each with the number of messages that people see. */
async function countVisibleMessages(): Promise<Record<string, number>> {
  const threads = engine.engine.db.all<{ id: string; place: string }>(
    `SELECT threads.id, bots.record ->> '$.name' || ': ' || title AS place
      FROM threads JOIN bots ON bots.id = botId
      WHERE threads.record ->> '$.importedFrom' IS NOT NULL`,
  );
  const counts = await Promise.all(
    threads.map(async ({ id, place }) => [place, (await engine.messages(id)).length] as const),
  );
  expect(new Set(counts.map(([place]) => place)).size).toBe(counts.length);
  return Object.fromEntries(counts);
}

const readMemory = (): string[] =>
  engine.engine.db
    .all<{ text: string }>("SELECT text FROM notes WHERE path NOT LIKE 'memory/log/%'")
    .flatMap(({ text }) => text.split('\n').filter((line) => line.startsWith('- ')));

function countContents() {
  const { db } = engine.engine;
  const count = (table: string) =>
    db.first<{ count: number }>(`SELECT COUNT(*) AS count FROM ${table}`)?.count ?? 0;
  return {
    memories: readMemory().length,
    skills: count('skills'),
    routines: count('routines'),
    chats: count("threads WHERE record ->> '$.importedFrom' IS NOT NULL"),
  };
}

/**
 * Imports all exports, and compares the report with what has become more in the database. Returns the
 * bots, and how many things are new.
 */
async function importAll(page: ImportingPage, edition: Edition) {
  const before = countContents();
  const answers = [];
  for (const name of names) answers.push((await page.import(name, edition)).answer);
  const report = addUpContents(answers.flatMap(({ contents = [] }) => contents));
  const { memories, documents, skills, routines, chats } = report;
  expect(countContents()).toEqual({
    memories: before.memories + memories.stored,
    skills: before.skills + skills.stored + documents.stored,
    routines: before.routines + routines.stored,
    chats: before.chats + chats.stored,
  });
  const added = Object.values(report).reduce((sum, { stored }) => sum + stored, 0);
  return { bots: answers.flatMap((answer) => answer.bots), report, added };
}

test('a newer export finds each thing once, whatever has become of it in a year', async () => {
  engine = await TestEngine.start();
  const page = new ImportingPage(engine);
  await importAll(page, 1);
  const before = (await listBots()).length;
  await changeBot('Claude', { name: 'Klara' });
  await changeBot('Garden', { name: 'Orchard', instructions: 'Answer like my grandmother.' });
  await changeBot('Вера', { name: 'Vera' });
  await changeBot('Taxes', { hidden: true });
  await changeBot('Grok', { hidden: true });
  const { db } = engine.engine;
  db.run("UPDATE notes SET text = REPLACE(text, 'She lives in Kraków.', 'She lives in Gdynia.')");
  db.run("UPDATE notes SET text = REPLACE(text, '- Likes: Green tea\n', '')");
  db.run("DELETE FROM skills WHERE name = 'claude-garden-soil'");
  db.run("DELETE FROM routines WHERE name = 'Week'");

  await importAll(page, 3);
  const { report, added } = await importAll(page, 3);
  expect(added).toBe(0);
  expect(report).toMatchObject({ instructions: { left: { kept: 1 } } });
  const gone =
    "SELECT 1 FROM skills WHERE name = 'claude-garden-soil' UNION ALL SELECT 1 FROM routines";
  expect(db.all(`${gone} WHERE name = 'Week'`)).toEqual([]);
  expect(readMemory().filter((line) => /Krak|Green tea/.test(line))).toEqual([]);
  const bots = await listBots();
  expect(bots.slice(before).map(({ name }) => name)).toEqual(['Scout', 'Cook', 'Guide']);
  // The export of Grok holds no other bot, so somebody who imports it wants this one.
  expect(await listArchived()).toEqual(['Taxes']);
  expect(await countVisibleMessages()).toEqual({
    'Klara: Winter tyres for the old car': 2,
    'Klara: Compost': 2,
    'Klara: Hedges': 2,
    'Klara: Lisbon': 2,
    'Orchard: Apples': 4,
    'Taxes: Receipts': 2,
    'Claude: Minutes': 4,
    'ChatGPT: Cats and fish': 4,
    'Grok: Football': 4,
    'Iris: Letters': 2,
    'Iris: mig.muse_log_title': 5,
  });
  const klara = bots.find(({ name }) => name === 'Klara');
  const [greeting] = await engine.messages(klara?.threadId);
  expect(greeting?.text).toMatch(/^Your chats from Claude are here: 4\. The newest is “Lisbon”/);
});

test('an import after one with an earlier version doubles nothing', async () => {
  const earlier = await openEarlierImports();
  engine = earlier.engine;
  const before = await listBots();
  const chats = await countVisibleMessages();
  const used = new Map<string, string[]>();
  const first = await importAll(earlier.page, 3);
  const again = await importAll(earlier.page, 3);
  expect(again.added).toBe(0);
  for (const bot of [...first.bots, ...again.bots])
    used.set(bot.name, [...(used.get(bot.name) ?? []), bot.id]);
  expect((await listBots()).slice(before.length).map(({ name }) => name)).toEqual(['Cook']);
  expect(await listArchived()).toEqual(['Taxes', 'Анна']);
  expect(await countVisibleMessages()).toEqual({
    ...chats,
    'Klara: Lisbon': 2,
    'Garden: Apples': 4,
    'Claude: Minutes': 4,
    'ChatGPT: Two cats': 4,
    'Grok: Football': 4,
    'Iris: Action log': 5,
  });
  // These bots are there twice. One of them goes on, always the same.
  for (const name of ['Вера', 'Анна', 'Researcher', 'Baker'])
    expect([name, new Set(used.get(name)).size]).toEqual([name, 1]);
});
