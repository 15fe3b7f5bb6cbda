/*
 * Checks that an engine starts on the data folders of earlier releases with their content intact,
 * and that it refuses a damaged or occupied folder with a message that helps the owner. Most tests
 * restore a release into a fresh temporary folder, may change its files or database directly, and
 * only then start an engine on it. A test that opens the database itself closes it before the
 * start. The helpers share one folder variable, which is replaced before each test, so they read
 * it when they are called.
 */
import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Database } from './base/database/database';
import { StartFailure } from './base/startFailure';
import { workspaceOf } from './context';
import { TestModel } from './integrations/models/testModel';
import { readLocalHostName } from './people/accounts';
import { RoomClient } from './rooms/testRoom';
import { Guest } from './sharing/testSharing';
import { TestEngine } from './testEngine';
import { restoreRelease as restoreFolder } from './testing/restoreRelease';
import { findFileByPath } from './workspaces/files/files';
import { decryptSecret, listSecrets } from './workspaces/vault/secrets';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tolva-folder-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const restoreRelease = (release: string) => restoreFolder(release, folder);
const start = () => TestEngine.start({ dataFolder: folder });
/**
 * The mask drops the file type: a regular file has 0o100600 and gives 0o600. An empty name stands
 * for the folder itself, because join then adds nothing.
 */
const mode = (name: string) => statSync(join(folder, name)).mode & 0o777;

test.each([
  // The first release could not store secrets.
  ['first-release', []],
  ['december-2026', ['rain-4711']],
])('opens the data folder “%s” with all its data, and makes it private', async (release, known) => {
  restoreRelease(release);
  // mkdtempSync creates a folder with 0o700, so the rights are first widened. Otherwise the check
  // for private rights at the end would hold for the folder even if the engine did nothing.
  for (const [name, rights] of [
    ['', 0o755],
    ['key', 0o644],
  ] as const) {
    chmodSync(join(folder, name), rights);
  }
  const engine = await start();
  // This release printed an address with 127.0.0.1. The browser stores bookmarks and drafts for
  // that address, so it must not change.
  expect(readLocalHostName(engine.engine)).toBe('127.0.0.1');
  // The places are fixed by the stored history, counted from 0: the question is 3, the card 6, the
  // thanks 7 and its answer 8.
  const [, , , question, , , card, thanks, answer] = await engine.messages();
  expect(question?.text).toContain('When do I cut roses? Ёлка 🌹');
  expect(card?.card).toMatchObject({ title: 'Set up “Morning summary”?' });
  expect([thanks?.text, answer?.text]).toEqual([
    'thanks',
    'You are welcome. I am here whenever you need me.',
  ]);
  const { id } = await engine.mainBot();
  expect((await engine.call('GET', `/api/bots/${id}/memory`)).body.text).toBe('Likes tea.');
  const w = workspaceOf(engine.engine, 'local');
  const file = findFileByPath(w, question?.attachments?.[0]?.path ?? '');
  expect(readFileSync(w.files.pathOf(file?.id ?? ''), 'utf8')).toBe('rose;cut\nwhite;march\n');
  // Decrypting shows that the key still fits the data; a list of names alone would not.
  const secrets = listSecrets(w, 'secret').map((secret) => decryptSecret(w, 'secret', secret.id));
  expect(secrets).toEqual(known);
  expect(existsSync(join(folder, 'before-update.db'))).toBe(true);
  expect([mode(''), mode('key'), mode('tolva.db')]).toEqual([0o700, 0o600, 0o600]);
  await engine.stop();

  const copy = join(folder, 'before-update.db');
  writeFileSync(copy, '');
  // Writing sets the time of the file to now, so it is moved back to 1970 only afterwards. The
  // next start must remove this old copy and not make another.
  utimesSync(copy, 0, 0);
  await (await start()).stop();
  expect(existsSync(copy)).toBe(false);
});

test('a room and a lent bot of an earlier release still work', async () => {
  restoreRelease('rooms-2026');
  const engine = await start();
  const bea = new Guest(engine, 'bea@example.org');
  const { body } = await bea.call<{ rooms: { id: string }[] }>('GET', '/api/rooms');
  const room = new RoomClient(body.rooms[0]?.id ?? '', bea, bea.headers, bea.accountId);
  await room.send('@tolva thanks', [(await room.read()).bots[0]?.id ?? '']);
  const messages = (await room.waitUntilIdle()).messages.map(({ authorName, text }) => [
    authorName,
    text,
  ]);
  // The first three messages come from the release, the last two from this test. The list must
  // match as a whole, so a lost or doubled message fails too.
  expect(messages).toEqual([
    ['Owner', '@tolva hello'],
    ['Bea', '@Owner I water the roses'],
    ['@tolva', expect.stringMatching(/^You wrote “@tolva hello”/)],
    ['Bea', '@tolva thanks'],
    ['@tolva', 'You are welcome. I am here whenever you need me.'],
  ]);
  const lent = (await bea.bots()).at(-1);
  const thread = await bea.call<{ messages: { text: string }[] }>(
    'GET',
    `/api/threads/${lent?.threadId}/messages`,
  );
  const texts = thread.body.messages.map(({ text }) => text);
  expect(texts).toEqual(['When do I cut roses?', 'An old answer.']);
  expect(await bea.lease()).toMatchObject({ status: 'active', bot_id: lent?.id });
  await engine.stop();
});

test('copies of chats from an earlier release know what the others have done', async () => {
  restoreRelease('copies-2026');
  const db = new Database(join(folder, 'tolva.db'));
  // Requests of guests belong to no turn.
  db.exec(`UPDATE messages SET turnId = NULL, record = json_remove(json_set(record, '$.card',
    json_object('title', 'Lend the drill?', 'answered', 'Allow')), '$.turnId')
    WHERE record ->> '$.text' = 'A table.'`);
  db.close();
  const [engine, model] = await Promise.all([start(), TestModel.start()]);
  await engine.connectModel(model, 'large');
  const read = async (title: string): Promise<string> => {
    const sql = 'SELECT id FROM threads WHERE title = ?';
    const threadId = engine.engine.db.first<{ id: string }>(sql, title)?.id;
    model.replies = [{ text: 'Yes.' }];
    await engine.send('Is it done?', { threadId });
    expect((await engine.waitUntilIdle(threadId)).at(-1)?.text).toBe('Yes.');
    // Only streamed requests count, and the last one belongs to the question just asked. JSON
    // writes line breaks as escapes, so the text is a single line and the dots in the patterns
    // below can span several messages.
    return JSON.stringify(model.requests.findLast(({ stream }) => stream)?.messages);
  };
  const isNoted = /<output>\\+nmcp__notes__add_note.*Milk.*Note 1 is kept\..*Is it done/;
  for (const title of ['Forked early', 'Forked late', 'Forked twice']) {
    const messages = await read(title);
    expect(messages).toMatch(isNoted);
    // Splitting gives one piece more than there are matches, so two pieces mean that the note
    // appears exactly once.
    expect(messages.split('Note 1 is kept.')).toHaveLength(2);
  }
  const notes = await read('Notes');
  // The chat itself shows the note about milk, and another version of it the one about tea.
  expect(notes.split('Note 1 is kept.')).toHaveLength(2);
  expect(notes).toMatch(/<output>\\+nmcp__notes__add_note.*Tea.*Note 2 is kept\..*Is it done/);
  expect(await read('Plans')).toMatch(
    /This is done: Roses.*said yes, and this is done: Lend.*trigger .*Roses.*has undone this/,
  );
  expect(await read('Forked summary')).toMatch(/Salt waits for a yes\..*Note 3 is kept\./);
  await Promise.all([engine.stop(), model.stop()]);
});

test('copies without an answer of their original, and copies of these, join its family', async () => {
  restoreRelease('copies-2026');
  const db = new Database(join(folder, 'tolva.db'));
  const listMessages = (title: string) =>
    db.all<{ seq: number; id: string; at: number; turnId: string | null }>(
      `SELECT messages.* FROM messages JOIN threads ON threads.id = threadId
        WHERE title = ? ORDER BY seq`,
      title,
    );
  const [early, twice] = [listMessages('Forked early'), listMessages('Forked twice')];
  // The first one was made before the first answer, and the second one from it.
  for (const messages of [early, twice]) {
    // The messages at 1, 2 and 3 go, and the one at 4 gets the message at 0 as its parent, so the
    // chain has no gap.
    const [first, ...others] = messages;
    for (const { seq } of others.slice(0, 3)) db.run('DELETE FROM messages WHERE seq = ?', seq);
    db.run('UPDATE messages SET parentId = ? WHERE seq = ?', first?.id ?? '', others[3]?.seq ?? 0);
  }
  // Pairs the last two of each chat: index 0 takes at(-2) and index 1 takes at(-1). With the same
  // time and turn, they look like copies of the messages in “Forked early”.
  for (const [index, { seq }] of twice.slice(-2).entries()) {
    const { at = 0, turnId } = early.at(index - 2) ?? {};
    db.run('UPDATE messages SET at = ?, turnId = ? WHERE seq = ?', at, turnId ?? null, seq);
  }
  db.close();
  const engine = await start();
  const families = engine.engine.db.all<{ family: string }>(
    `SELECT IFNULL(record ->> '$.family', id) AS family FROM threads
      WHERE title IN ('Notes', 'Forked early', 'Forked late', 'Forked twice')`,
  );
  // Four rows prove that no title is missing; with fewer threads, a single family would prove
  // less.
  expect(families).toHaveLength(4);
  expect(new Set(families.map(({ family }) => family)).size).toBe(1);
  await engine.stop();
});

// The damage is passed as a function, because the table is built before beforeEach has set the
// folder. It runs in the test, after the release has been restored.
test.each<[string, () => void, RegExp]>([
  [
    'a damaged database',
    () => writeFileSync(join(folder, 'tolva.db'), 'no database '.repeat(1000)),
    /^The database in .* is damaged\. .* restore a backup/,
  ],
  [
    'a lost key',
    () => rmSync(join(folder, 'key')),
    /^The key file .* is missing or wrong.* Restore it/,
  ],
  [
    'the key of another folder',
    () => writeFileSync(join(folder, 'key'), Buffer.alloc(32)),
    /^The key file .* is missing or wrong/,
  ],
  [
    'data of a newer version',
    () => {
      const db = new Database(join(folder, 'tolva.db'));
      db.exec('PRAGMA user_version = 9999');
      db.close();
    },
    /^This data was written by a newer version of Tolva\. Update Tolva\.$/,
  ],
])('the error for %s says what to do', async (_, damageFolder, sentence) => {
  restoreRelease('december-2026');
  damageFolder();
  // Turns the rejection into a value. If the engine starts after all, the value is an engine and
  // the next check fails.
  const failure = await start().catch((error) => error);
  expect(failure).toBeInstanceOf(StartFailure);
  expect(failure.message).toMatch(sentence);
});

test('starts without the key and the saved passwords if the owner has agreed to that', async () => {
  restoreRelease('december-2026');
  rmSync(join(folder, 'key'));
  const engine = await TestEngine.start({ dataFolder: folder, forgetsPasswords: true });
  // The release holds one secret, as the first test shows, so an empty list means that it was
  // given up, while the chat still works.
  expect(listSecrets(workspaceOf(engine.engine, 'local'), 'secret')).toEqual([]);
  expect((await engine.ask('thanks')).text).toContain('You are welcome');
  await engine.stop();
});

test('a second engine does not open the data folder, and names the address of the first one', async () => {
  const engine = await start();
  engine.engine.folder.writeAddress(engine.url);
  const failure = await start().catch((error) => error);
  expect(failure.message).toContain(
    `already running with the data folder ${folder}: ${engine.url}`,
  );
  expect((await engine.ask('thanks')).text).toContain('You are welcome');
  await engine.stop();
  // Stopping the first engine frees the folder for another.
  await (await start()).stop();
});
