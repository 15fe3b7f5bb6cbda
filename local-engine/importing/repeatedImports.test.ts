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

/** What Ada has written herself. */
const ownTexts = ['- She lives in Gdynia.', 'Answer like my grandmother.'];

/** Counts what bots have received from exports. */
function countContents(botIds: string[]) {
  const { db } = engine.engine;
  const isListed = `IN (SELECT value FROM json_each('${JSON.stringify(botIds)}'))`;
  const list = (sql: string) => db.all<{ text: string }>(`SELECT ${sql}`).map(({ text }) => text);
  const notes = list(`text FROM notes WHERE path NOT LIKE 'memory/log/%' AND botId ${isListed}`);
  const lines = notes.flatMap((text) => text.split('\n').filter((line) => line.startsWith('- ')));
  const instructions = list(
    `record ->> '$.instructions' AS text FROM bots WHERE text <> '' AND id ${isListed}`,
  );
  const isReceived = (text: string) => !ownTexts.includes(text);
  return {
    memories: lines.filter(isReceived).length,
    instructions: instructions.filter(isReceived).length,
    skills: list(`name AS text FROM skills WHERE botId ${isListed}`).length,
    routines: list(`name AS text FROM routines WHERE botId ${isListed}`).length,
    // The earlier version has stored one chat in two bots.
    chats: new Set(list("title AS text FROM threads WHERE record ->> '$.importedFrom' IS NOT NULL"))
      .size,
  };
}

/**
 * Imports all exports, and compares the report with the database. A thing that is there twice, or
 * not at all, makes them differ. Returns the bots, and how many things are new.
 */
async function importAll(page: ImportingPage, edition: Edition) {
  const answers = [];
  for (const name of names) answers.push((await page.import(name, edition)).answer);
  const bots = answers.flatMap((answer) => answer.bots);
  const report = addUpContents(answers.flatMap(({ contents = [] }) => contents));
  const { memories, instructions, documents, skills, routines, chats } = report;
  const count = (...kinds: (typeof memories)[]) =>
    kinds.reduce((sum, { stored, known }) => sum + stored + known, 0);
  expect({
    memories: count(memories),
    instructions: count(instructions),
    skills: count(skills, documents),
    routines: count(routines),
    chats: count(chats),
  }).toEqual(countContents(bots.map(({ id }) => id)));
  const added = Object.values(report).reduce((sum, { stored }) => sum + stored, 0);
  return { bots, report, added };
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
  const kept = { memories: 2, instructions: 1, documents: 1, routines: 1 };
  for (const [kind, count] of Object.entries(kept))
    expect(report).toMatchObject({ [kind]: { left: { kept: count } } });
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
  // These bots are there twice. The one that was used last goes on, and not the archived one.
  const copies = (name: string) => before.filter((one) => one.name === name).map(({ id }) => id);
  for (const [name, at] of [
    ['Вера', 0],
    ['Анна', 0],
    ['Researcher', 1],
    ['Baker', 0],
  ] as const) {
    expect([name, new Set(used.get(name))]).toEqual([name, new Set([copies(name)[at]])]);
  }
});
