/*
 * Runs whole imports against a test engine that is started anew for each test. An export zip is
 * built in memory, converted to a migration document and posted to the import or sync route; then
 * the answer and the chats in the database are compared. Several tests send a changed second
 * export to see with which bot a chat ends up. Others leave an import unawaited and act once its
 * first chats are stored, so these imports must be long enough to be still running then.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ImportContents } from '../../src/engine/migration/importContents';
import { botsForAgents } from '../../src/engine/migration/teamGraph';
import { convertExportZip } from '../../src/migration/converters/convertExportZip';
import { createZip } from '../../src/migration/testing/writeZip';
import { deleteBot } from '../bot/manage/deleteBot';
import { workspaceOf } from '../context';
import { Guest } from '../sharing/testSharing';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

/**
 * `date` is a day of January, because months count from 0.
 */
const day = (date: number) => new Date(Date.UTC(2024, 0, date)).toISOString();

interface Message {
  text: string;
  file?: string;
}

/**
 * Message ids come from the chat and the position, such as `Apples-0`. A longer version of a chat
 * therefore repeats the known messages and adds only those at its end.
 */
const chat = (id: string, messages: Message[], project?: string) => ({
  uuid: id,
  name: id,
  created_at: day(1),
  updated_at: day(2),
  project_uuid: project,
  chat_messages: messages.map(({ text, file }, index) => ({
    uuid: `${id}-${index}`,
    text,
    sender: index % 2 === 0 ? 'human' : 'assistant',
    created_at: day(1),
    attachments: file ? [{ file_name: 'report.txt', extracted_content: file }] : [],
  })),
});

/**
 * A project's name is also its id, and `user` stands for the account. Exports with the same user
 * count as coming from one account, even if their chats and projects differ.
 */
const convertExport = (chats: object[], projects: string[] = [], user = 'ada') =>
  convertExportZip(
    createZip({
      'users.json': [{ uuid: user }],
      'conversations.json': chats,
      'projects.json': projects.map((name) => ({ uuid: name, name })),
    }),
  );

/**
 * The tests also match `added` of a sync and `code` of a refusal, both at the top level and not
 * typed here.
 */
interface Answer {
  bots: { id: string; name: string }[];
  contents: ImportContents[];
  archive: { added: number };
}

const send = async (
  way: 'import' | 'sync',
  document: object,
  person: Pick<Guest, 'call'> = tolva,
) => (await person.call<Answer>('POST', `/api/tolva-migration/${way}`, { document })).body;

/**
 * Covers the whole database and sorts by title alone, so `Garden: Apples` comes before `Boat:
 * Sailing`. The inner join leaves out chats whose bot has no row.
 */
const listChats = () =>
  tolva.engine.db
    .all<{ place: string }>(
      `SELECT bots.record ->> '$.name' || ': ' || title AS place
        FROM threads JOIN bots ON bots.id = botId
        WHERE threads.record ->> '$.importedFrom' IS NOT NULL ORDER BY title`,
    )
    .map(({ place }) => place);

test('two people import at the same time, each beginning with a long chat', async () => {
  // Long enough for the two imports to take turns. If one numbers its messages from -100000000,
  // the other begins 100000000 below the lowest number it finds, so their 8000 messages each do
  // not collide.
  const length = 8000;
  const messages = Array.from({ length }, (_, index) => ({ text: `Line ${index}` }));
  const document = await convertExport([chat('Long', messages)]);
  const people = [tolva, new Guest(tolva, 'ben@example.test')];
  const answers = await Promise.all(people.map((person) => send('import', document, person)));
  expect(answers.map(({ archive }) => archive?.added)).toEqual([length, length]);
});

const apples = chat('Apples', [{ text: 'Which ones keep?' }], 'Garden');
const sailing = chat('Sailing', [{ text: 'Is it windy?' }], 'Boat');
const tyres = chat('Tyres', [{ text: 'When do I change them?' }]);
const listBots = async () => (await tolva.call<Answer>('GET', '/api/bots')).body.bots;

async function deleteBotNamed(name: string): Promise<void> {
  const bot = (await listBots()).find((one) => one.name === name);
  await deleteBot(workspaceOf(tolva.engine, 'local'), bot?.id ?? '');
}

test('chats come with the bot of a new project, and stay there when they are moved', async () => {
  await send('import', await convertExport([apples], ['Garden']));
  const newer = await convertExport([apples, sailing], ['Garden', 'Boat']);
  expect(await send('sync', newer)).toMatchObject({ added: 1 });
  const places = ['Garden: Apples', 'Boat: Sailing'];
  expect(listChats()).toEqual(places);
  // Apples changes its project and Sailing loses its own, yet both stay, because an existing bot
  // that has received a chat goes before the assigned one. Only Tyres is new.
  const moved = [
    { ...apples, project_uuid: 'Boat' },
    { ...sailing, project_uuid: undefined },
    tyres,
  ];
  await send('import', await convertExport(moved, ['Garden', 'Boat']));
  expect(listChats()).toEqual([...places, 'Claude: Tyres']);
});

test('a deleted bot and its chats return only if the user imports the file again', async () => {
  const document = await convertExport([apples, tyres], ['Garden']);
  await send('import', document);
  await deleteBotNamed('Garden');
  expect(await send('sync', document)).toMatchObject({ added: 0 });
  // The chat of a deleted project belongs to no project.
  const moved = await convertExport([{ ...apples, project_uuid: undefined }, tyres]);
  // The deleted bot is still noted as the receiver of Apples, and the chat is now assigned to a
  // different agent. So it finds no home, even in a full import.
  for (const way of ['sync', 'import'] as const) await send(way, moved);
  expect(listChats()).toEqual(['Claude: Tyres']);
  // Now Apples is assigned to the agent that had it before, so it may return with that bot.
  await send('import', document);
  expect(listChats()).toEqual(['Garden: Apples', 'Claude: Tyres']);
});

test('without room for more bots, the others still get their news', async () => {
  await send('import', await convertExport([apples], ['Garden']));
  const garden = (await listBots()).find(({ name }) => name === 'Garden');
  // The bot is known by its account and project id, so the new name must not matter.
  await tolva.call('PATCH', `/api/bots/${garden?.id}`, { name: 'Orchard' });
  // The limit equals the present number of bots, which leaves no room for Boat.
  tolva.engine.limits.set('local', { maxBots: (await listBots()).length });
  const newer = chat('Apples', [{ text: 'Which ones keep?' }, { text: 'Boskoop.' }], 'Garden');
  const document = await convertExport([newer, sailing], ['Garden', 'Boat']);
  const { bots, archive } = await send('import', document);
  // Only `Boskoop.` is added: `Apples-0` is known, and Sailing has no bot to go to.
  expect(archive.added).toBe(1);
  const found = [...botsForAgents(document.agents, bots)].map(([id, { name }]) => [id, name]);
  expect(found).toEqual([['Garden', 'Orchard']]);
  // This account has no bot that could receive anything, so the import is refused as a whole.
  const other = await convertExport([sailing], ['Boat'], 'bea');
  expect(await send('import', other)).toMatchObject({ code: 'too_many_bots' });
  tolva.engine.limits.clear();
  // Boat has never existed, so a sync may create it, unlike a bot that was deleted.
  expect(await send('sync', document)).toMatchObject({ added: 1 });
  expect(listChats()).toEqual(['Orchard: Apples', 'Boat: Sailing']);
});

test('an import goes on if one of its bots is deleted meanwhile', async () => {
  // Storing 2000 messages takes several steps, so the chat is already listed while the rest is
  // being written, and the deletion falls in between.
  const messages = Array.from({ length: 2000 }, (_, index) => ({ text: `Line ${index}` }));
  const document = await convertExport([tyres, chat('Long', messages, 'Garden')], ['Garden']);
  const importing = send('import', document);
  await expect.poll(() => listChats(), { interval: 1 }).toContain('Garden: Long');
  await deleteBotNamed('Garden');
  expect((await importing).bots).toMatchObject([{ name: 'Claude' }]);
  expect(listChats()).toEqual(['Claude: Tyres']);
});

test('says of which files only the beginning is here, also when they were here before', async () => {
  const document = await convertExport([
    chat('Reports', [
      { text: 'Short', file: 'a' },
      { text: 'Long', file: 'b'.repeat(349_000) },
    ]),
  ]);
  // The second time both files are known, but shortening is noted whatever the outcome. Only one
  // of the two equally named files is too long, hence the single entry.
  for (const outcome of ['stored', 'known']) {
    const { contents } = await send('import', document);
    expect(contents).toMatchObject([{ files: { [outcome]: 2, shortened: ['report.txt'] } }]);
  }
});

test('a backup that is restored during an import waits for its end, and replaces everything', async () => {
  const password = 'a long enough password';
  const job = '/api/workspace-backup/export-jobs/job';
  // The backup is made before the import and so has none of its chats. Upload and preview also
  // come first, which leaves only the restore for the time of the import.
  const { id: archiveId } = (await tolva.call('POST', job, { password })).body;
  const archive = await tolva.fetch(`/api/workspace-backup/download/${archiveId}`);
  const body = await archive.arrayBuffer();
  const uploaded = await tolva.fetch('/api/workspace-backup/upload', { method: 'POST', body });
  const { id } = (await uploaded.json()) as { id: string };
  await tolva.call('POST', '/api/workspace-backup/preview', { id, password });

  const chats = Array.from({ length: 3000 }, (_, index) =>
    chat(`Chat ${index}`, [{ text: 'Tea' }]),
  );
  const importing = send('import', await convertExport(chats));
  await expect.poll(() => listChats().length, { interval: 1 }).toBeGreaterThan(0);
  const confirmed = { id, confirmation: 'RESTORE' };
  expect(await tolva.call('POST', '/api/workspace-backup/restore', confirmed)).toMatchObject({
    status: 200,
  });
  // The full count shows that the restore did not cut the import short, and the empty list that it
  // came afterwards.
  expect(await importing).toMatchObject({ archive: { added: chats.length } });
  expect(listChats()).toEqual([]);
});
