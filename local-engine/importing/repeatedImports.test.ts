import { afterEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';
import { type ExportName, exportsOf } from '../testing/imports-2026/exports';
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

test('a newer export finds each bot and each chat, whatever has become of them in a year', async () => {
  engine = await TestEngine.start();
  const page = new ImportingPage(engine);
  for (const name of names) await page.import(name, 1);
  const before = (await listBots()).length;
  await changeBot('Claude', { name: 'Klara' });
  await changeBot('Garden', { name: 'Orchard' });
  await changeBot('Вера', { name: 'Vera' });
  await changeBot('Taxes', { hidden: true });
  await changeBot('Grok', { hidden: true });

  for (const name of [...names, ...names]) await page.import(name, 3);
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

test('an import after one with an earlier version doubles no bot and no chat', async () => {
  const earlier = await openEarlierImports();
  engine = earlier.engine;
  const before = await listBots();
  const chats = await countVisibleMessages();
  const used = new Map<string, string[]>();
  for (const name of [...names, ...names]) {
    const { answer } = await earlier.page.import(name, 3);
    for (const bot of answer.bots) used.set(bot.name, [...(used.get(bot.name) ?? []), bot.id]);
  }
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
