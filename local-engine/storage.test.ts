/*
 * Tests how the engine keeps, orders, copies and erases stored data, including when writes fail or
 * a restart interrupts the work. Each test gets its own TestEngine with its own data folder,
 * removed afterwards. The tests mix requests to the engine with direct calls on a workspace, and
 * some read the raw database files, because a query can't show what deleted text leaves behind. A
 * restart gives a new TestEngine, which must replace `tolva` before the test goes on.
 */
import { readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Database } from './base/database/database';
import { newId } from './base/ids';
import { deleteBot } from './bot/manage/deleteBot';
import { workspaceOf } from './context';
import { TestEngine } from './testEngine';
import { listBots } from './workspaces/bots/bots';
import { deleteUnusedFiles } from './workspaces/files/deleteUnusedFiles';
import { addFile, findFile, toAttachment } from './workspaces/files/files';
import { changeNote } from './workspaces/memory/memory';
import { addMessage } from './workspaces/threads/messages';

const DAY = 24 * 3600_000;
/**
 * Kept short so that the test with a locked database gets its refusal quickly.
 */
const lockTimeouts = { lockMs: 30, retryMs: 20 };
let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start({ databaseTimeouts: lockTimeouts });
});
afterEach(() => tolva.remove());

const sentence = { disk_full: /^The disk is full/, data_locked: /^Another program has locked/ };

test.each(['disk_full', 'data_locked'] as const)(
  'while the database cannot be written (%s), shows the reason and keeps the running answer',
  async (code) => {
    const { db } = tolva.engine;
    // A second connection to the same file plays the other program: its BEGIN IMMEDIATE takes the
    // write lock, which SQLite gives to one connection at a time.
    const other = new Database(join(tolva.folder, 'tolva.db'));
    const stream = await tolva.stream();
    await tolva.send('long');
    // Waits until the answer is under way, so that the block falls in the middle of it and not
    // before it.
    await stream.next(({ event }) => event?.type === 'content.delta');
    // SQLite doesn't set this limit below the present size of the file, so the 1 means that the
    // database can't grow by another page.
    if (code === 'disk_full') db.exec('PRAGMA max_page_count = 1');
    else other.exec('BEGIN IMMEDIATE');

    // The 50,000 letters need new pages. A short text might still fit into free space in the
    // existing ones and be accepted despite the limit.
    const refused = await tolva.send(`thanks ${'x'.repeat(50_000)}`);
    expect(refused.body).toMatchObject({ code, error: expect.stringMatching(sentence[code]) });
    await stream.next(({ event }) => event?.title === code);
    // While the block lasts, neither the refused message nor a part of the running answer has been
    // added to the thread.
    expect((await tolva.messages()).at(-1)?.text).toBe('long');

    if (code === 'disk_full') db.exec('PRAGMA max_page_count = 1000000');
    else other.exec('ROLLBACK');
    other.close();
    expect((await tolva.waitUntilIdle()).at(-1)).toMatchObject({ role: 'bot', turnTerminal: true });
    // The answer goes on after the block and is stored with its full length, so what came in
    // during the block isn't lost.
    expect((await tolva.messages()).at(-1)?.text.length).toBeGreaterThan(50_000);
    expect((await tolva.ask('thanks')).text).toContain('You are welcome');
    stream.close();
  },
);

test('setting the clock back by a day does not change the order of messages', async () => {
  await tolva.ask('thanks');
  tolva.engine.clock.advance(-DAY);
  await tolva.ask('table');
  const all = await tolva.messages();
  // By the engine's clock the second question comes 86,400,000 ms before the first. The times must
  // still never fall from one message to the next.
  expect(all.map(({ at }) => at)).toEqual(all.map(({ at }) => at).sort((a, b) => a - b));
  expect(all.findLast(({ role }) => role === 'user')?.text).toBe('table');
  // Reading again after a restart shows that the order comes from the stored data and not from
  // memory.
  tolva = await tolva.restart();
  expect((await tolva.messages()).map(({ id }) => id)).toEqual(all.map(({ id }) => id));
});

test('a permanently deleted bot leaves no text in the data folder', async () => {
  const w = workspaceOf(tolva.engine, 'local');
  await tolva.call('POST', '/api/bots', { name: 'Juno' });
  const { id = '', threadId = '' } =
    listBots(w).find(({ settings }) => settings.name === 'Juno') ?? {};
  addMessage(w, threadId, { role: 'user', text: 'The qzxwalrus sings' });
  const content = new Uint8Array(1);
  const picture = await addFile(w, { name: 'page.jpg', mime: 'image/jpeg', content });
  addMessage(w, threadId, { role: 'bot', text: '', cardPicture: toAttachment(picture) });
  changeNote(w, id, { path: 'MEMORY.md', text: 'A qzxwalrus is kept', actor: 'user' });
  // Overwrites the note, so the word must also vanish from whatever the earlier text left behind,
  // not just from the current note.
  changeNote(w, id, { path: 'MEMORY.md', text: 'Nothing', actor: 'user' });
  // Looks at the write-ahead log too, since SQLite can hold recent changes there before they reach
  // the main file.
  const isStored = (word: string) =>
    ['tolva.db', 'tolva.db-wal'].some((name) =>
      readFileSync(join(tolva.folder, name)).includes(word),
    );
  // Proves that the search finds the word while it is stored; without this, the false results at
  // the end would say little.
  expect(isStored('qzxwalrus')).toBe(true);
  await deleteBot(w, id);
  expect(findFile(w, picture.id)).toBeUndefined();
  // Erasing goes on after deleteBot has finished, so the files may be read only once this promise
  // is settled.
  await w.eraser.done;
  // The search index stores runs of three letters, each without the beginning that it shares with
  // the entry before it.
  expect([isStored('qzxwalrus'), isStored('qzx')]).toEqual([false, false]);
});

test('deletes a long conversation in parts, and completes this after an engine restart', async () => {
  const w = workspaceOf(tolva.engine, 'local');
  const { id, threadId } = (await tolva.call('POST', '/api/bots', { name: 'Juno' })).body;
  await tolva.call('POST', '/__control', { do: 'fill', botId: id, threadId, count: 3000 });
  addMessage(w, String(threadId), { role: 'user', text: 'The qzxwalrus sings' });
  // Takes anything that has a `db`, so it can count through the workspace before the restart and
  // through the new engine after it.
  const count = ({ db }: Pick<typeof w, 'db'>) =>
    db.first<{ count: number }>(
      'SELECT COUNT(*) AS count FROM messages WHERE threadId = ?',
      String(threadId),
    )?.count;
  // Simulates a slow computer, on which each step takes long.
  let now = performance.now();
  // Each look at the clock moves it on by 10 ms, so work that measures its time with it seems slow
  // however fast the machine is.
  vi.spyOn(performance, 'now').mockImplementation(() => {
    now += 10;
    return now;
  });
  // Not awaited, because the restart has to interrupt it. The catch is attached at once, so that
  // the failure doesn't become an unhandled rejection.
  const broken = deleteBot(w, String(id)).catch(() => 'the engine has ended');
  // The bot leaves the list before its messages are gone: the next check still finds some of them.
  expect(listBots(w).some((bot) => bot.id === id)).toBe(false);
  expect(count(w)).toBeGreaterThan(0);
  tolva = await tolva.restart();
  expect(await broken).toBe('the engine has ended');
  // No second call to deleteBot is made: the restarted engine has finished the rest by itself.
  expect(count(tolva.engine)).toBe(0);
  await tolva.engine.eraser.done;
  expect(readFileSync(join(tolva.folder, 'tolva.db')).includes('qzx')).toBe(false);
});

test('deletes only files that nothing refers to any more', async () => {
  const w = workspaceOf(tolva.engine, 'local');
  const { id: botId, threadId } = await tolva.mainBot();
  const add = (name: string, botId?: string) =>
    addFile(w, { name, mime: 'text/plain', content: new Uint8Array(1), botId });
  // Four cases: `unsent` has no reference, `sent` is attached to a message, `noted` is named by
  // its path in a note, and `made` was added with a bot's id.
  const [unsent, sent, noted, made] = [
    await add('unsent'),
    await add('sent'),
    await add('noted'),
    await add('made', botId),
  ];
  addMessage(w, threadId, { role: 'user', text: '', attachments: [toAttachment(sent)] });
  changeNote(w, botId, { path: 'MEMORY.md', text: `See ${noted.path}`, actor: 'user' });
  const { room } = (await tolva.call<{ room: { id: string } }>('POST', '/api/rooms', {})).body;
  const home = workspaceOf(tolva.engine, room.id);
  const plain = { mime: 'text/plain', content: new Uint8Array(1) };
  const unsentInRoom = await addFile(home, { name: 'unsent in a room', ...plain });
  // Neither file has a record in the database. `orphan` has a path as the engine forms it from an
  // id, while `letter` has a name of another kind.
  const [orphan, letter] = [w.files.pathOf(newId()), join(tolva.folder, 'files', 'letter.txt')];
  for (const path of [orphan, letter]) writeFileSync(path, 'x');
  const files = join(tolva.folder, 'files');
  const listRemaining = () => [unsent, sent, noted, made].filter(({ id }) => findFile(w, id));

  // Nothing goes in this first run, not even what lacks a reference, because all of it is still
  // new.
  await deleteUnusedFiles(tolva.engine, files);
  expect(listRemaining()).toHaveLength(4);
  expect(readFileSync(orphan, 'utf8')).toBe('x');

  w.clock.advance(31 * DAY);
  // Moving the engine's clock doesn't change the times of files on disk, so these two are made old
  // by hand.
  for (const path of [orphan, letter]) utimesSync(path, 0, 0);
  await deleteUnusedFiles(tolva.engine, files);
  expect(listRemaining()).toEqual([sent, noted, made]);
  // The room is a workspace of its own, so this shows that one run also covers files outside the
  // local one.
  expect(findFile(home, unsentInRoom.id)).toBeUndefined();
  expect(() => readFileSync(orphan)).toThrow('ENOENT');
  // The engine gives no such names, so a person has put this file there.
  expect(readFileSync(letter, 'utf8')).toBe('x');
});

test('forks a long thread in parts without blocking other requests', async () => {
  const { id, threadId } = await tolva.mainBot();
  await tolva.call('POST', '/__control', { do: 'fill', botId: id, threadId, count: 3000 });
  const messageId = (await tolva.messages()).at(-1)?.id;
  let isDone = false;
  // Left running while the loop below sends other requests; `finally` ends that loop even if the
  // fork fails.
  const forking = tolva
    .call('POST', `/api/bots/${id}/tasks/${threadId}/forks`, { messageId })
    .finally(() => {
      isDone = true;
    });
  let answered = 0;
  while (!isDone) {
    await tolva.call('GET', '/api/bots');
    answered += 1;
    await wait(1);
  }
  // If the thread were copied in a single step, the first request would be answered only after
  // the copy.
  expect(answered).toBeGreaterThan(1);
  const { task } = (await forking).body as { task: { threadId: string } };
  // The fork starts at the last message, so the copy must hold the whole thread in the same order.
  // Only the texts are compared.
  const [copy, original] = [await tolva.messages(task.threadId), await tolva.messages()];
  expect(copy.map(({ text }) => text)).toEqual(original.map(({ text }) => text));
});
