/*
 * Follows a person's rooms into a backup and back, with engines that are started for each test.
 * makeArchive exports the workspace, or edits a snapshot with SQL and packs it by hand.
 * restoreArchive then uploads, previews and restores the result, either into a second engine,
 * where the room is missing, or into the same one, where it may still exist. Rooms are read back
 * through RoomClient, so the checks see what a member would see.
 */
import { createReadStream, mkdtempSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Database } from '../../base/database/database';
import { type Workspace, workspaceOf } from '../../context';
import { addBots, openRoom, RoomClient, type SeenRoom } from '../../rooms/testRoom';
import { TestEngine } from '../../testEngine';
import { addFile, findFileByPath, toAttachment } from '../files/files';
import { getRoomWorkspace, requireRoom } from '../rooms';
import { addMessage } from '../threads/messages';
import { writeArchive } from './archive';
import { databasePathIn, takeSnapshot } from './snapshot';

const password = 'a long enough password';
const ADA = 'ada.lovelace@example.test';
const engines: TestEngine[] = [];
/**
 * Registers the engine before a test gets it, so that afterEach removes it even if the test fails
 * halfway.
 */
const start = async () => {
  engines.push(await TestEngine.start());
  return engines.at(-1) as TestEngine;
};
let tolva: TestEngine;
let w: Workspace;
beforeEach(async () => {
  tolva = await start();
  w = workspaceOf(tolva.engine, 'local');
});
afterEach(async () => {
  // splice(0) empties the shared list while handing out its engines, so the next test doesn't
  // remove them a second time.
  for (const engine of engines.splice(0)) await engine.remove();
});

/**
 * Without a change, returns the archive of the real export job. Otherwise the SQL in `change` runs
 * on a fresh snapshot, which is packed with the same password, so the edit is the only thing a
 * restore can object to.
 */
async function makeArchive(change = ''): Promise<string> {
  const path = '/api/workspace-backup/export-jobs/job';
  const { id } = (await tolva.call('POST', path, { password })).body;
  // The job goes on after the POST has returned, so the archive can be looked up only once the
  // state is ready.
  await expect.poll(async () => (await tolva.call('GET', path)).body.state).toBe('ready');
  const made = w.backups.findArchive(w, String(id)).path;
  if (!change) return made;
  const folder = mkdtempSync(join(tolva.folder, 'made-'));
  await takeSnapshot(w, folder);
  const copy = new Database(databasePathIn(folder));
  // Only the main database file is packed. Without the checkpoint, the change could stay behind in
  // the WAL and the archive would hold the unmodified data.
  copy.exec(`${change}; PRAGMA wal_checkpoint(TRUNCATE)`);
  copy.close();
  // A modified archive has no files folder, so tests that pass a change can't expect attachments
  // to come back.
  const own = ['workspace.db', 'key'].map((name) => ({ name, path: join(folder, name) }));
  await writeArchive(join(folder, 'archive'), password, own);
  return join(folder, 'archive');
}

/**
 * The password goes to preview and restore gets just the id, so the three calls keep this order.
 * Returns the preview, which was made before the restore changed anything.
 */
async function restoreArchive(engine: TestEngine, path: string) {
  const to = workspaceOf(engine.engine, 'local');
  const stream = Readable.toWeb(createReadStream(path)) as ReadableStream<Uint8Array>;
  const id = await to.backups.upload(to, stream);
  const preview = await to.backups.preview(to, id, password);
  await to.backups.restore(to, id);
  return preview;
}

const roomsOf = async (engine: TestEngine) =>
  (await engine.call<{ rooms: SeenRoom[] }>('GET', '/api/rooms')).body.rooms;
/**
 * Includes authorId so that tests can prove that a restored message points to no account: it must
 * be undefined there.
 */
const summarizeMessages = ({ messages }: SeenRoom) =>
  messages.map(({ authorKind, authorName, authorId, text }) => [
    authorKind,
    authorName,
    authorId,
    text,
  ]);

test('restores a lost room with all messages, but with its owner as the only member', async () => {
  await tolva.call('PUT', '/api/auth/name', { name: 'Mira' });
  const { owner, guests } = await openRoom(tolva, [ADA]);
  await owner.send('Who has the plan?');
  await guests[0]?.send('I do.');
  // The file and its message both go into the room's own workspace. The backup finds attachments
  // by joining files and messages on the same accountId and path, so a file in the person's
  // workspace would be left out.
  const home = getRoomWorkspace(w, requireRoom(w, owner.roomId));
  const content = new TextEncoder().encode('figures');
  const file = await addFile(home, { name: 'a.csv', mime: 'text/csv', content });
  const attachments = [toAttachment(file)];
  const { threadId } = requireRoom(w, owner.roomId);
  addMessage(home, threadId, { role: 'user', text: 'Here', attachments });
  const archive = await makeArchive();

  const engine = await start();
  // The preview counts the room from the rows in meta, while `here` describes the new engine,
  // which has none yet.
  expect(await restoreArchive(engine, archive)).toMatchObject({ rooms: 1, here: { rooms: 0 } });
  const [listed] = await roomsOf(engine);
  // Nothing is unread, because restoreRoom moves readTo to the last message, which is its own
  // notice.
  expect(listed).toMatchObject({ id: owner.roomId, title: 'Launch', unreadCount: 0 });
  expect(listed?.people.map(({ name }) => name)).toEqual(['Mira']);
  const room = await new RoomClient(owner.roomId, engine, {}, 'local').read();
  expect(summarizeMessages(room)).toEqual([
    ['person', 'Mira, from a backup', undefined, 'Who has the plan?'],
    ['person', 'Ada Lovelace, from a backup', undefined, 'I do.'],
    ['person', 'Mira, from a backup', undefined, 'Here'],
    ['system', 'Launch', undefined, expect.stringContaining('restored from a backup')],
  ]);
  expect(room.messages[2]).toMatchObject({ files: [{ name: 'a.csv' }] });
  const to = workspaceOf(engine.engine, 'local');
  const roomWorkspace = getRoomWorkspace(to, requireRoom(to, owner.roomId));
  // Files get new ids in a restore, so the stored path must lead to the new row. This follows it
  // from the message record to the row and then to the content on disk.
  const record = engine.engine.db.first<{ path: string }>(
    `SELECT record ->> '$.attachments[0].path' AS path FROM messages
      WHERE accountId = ? AND record ->> '$.text' = 'Here'`,
    owner.roomId,
  );
  const restoredFile = findFileByPath(roomWorkspace, record?.path ?? '');
  expect(readFileSync(roomWorkspace.files.pathOf(restoredFile?.id ?? ''), 'utf8')).toBe('figures');

  // A second restore leaves the existing room as it is.
  await new RoomClient(owner.roomId, engine, {}, 'local').send('And on');
  await restoreArchive(engine, archive);
  expect(await roomsOf(engine)).toHaveLength(1);
  // Three saved messages, the notice and 'And on' make five. A room restored twice would have
  // more, and a replaced one would lack 'And on'.
  expect((await new RoomClient(owner.roomId, engine, {}, 'local').read()).messages).toHaveLength(5);
});

test('a restore does not change an existing room, even if the backup was modified', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  await guests[0]?.send('I agree to nothing.');
  // Cuts the words out of the saved message, so 'I agree to nothing.' becomes 'I agree .' in the
  // backup.
  const archive = await makeArchive("UPDATE meta SET value = replace(value, 'to nothing', '')");
  // Sent after the export, so this message would vanish if the restore replaced the room.
  await owner.send('Said later');
  const before = await owner.read();
  await restoreArchive(tolva, archive);
  expect(summarizeMessages(await owner.read())).toEqual(summarizeMessages(before));
  expect((await guests[0]?.call('GET', ''))?.status).toBe(200);

  // After the room was deleted, the backup restores it without naming any account as an author.
  tolva.engine.db.run('DELETE FROM accounts WHERE id = ?', owner.roomId);
  await restoreArchive(tolva, archive);
  const [first] = summarizeMessages(await owner.read());
  expect(first).toEqual(['person', 'Ada Lovelace, from a backup', undefined, 'I agree .']);
  // The room has its old id again, but its owner is the only member, so the former guest no longer
  // finds it.
  expect((await guests[0]?.call('GET', ''))?.status).toBe(404);
});

// The first two cases break the room id: after the prefix, '../key' and 'showcase' remain, and
// neither is a generated id. The other two break a message, which first lacks its list of files
// and then has a file without an id.
test.each([
  ["UPDATE meta SET key = 'savedRoom.../key' WHERE key GLOB 'savedRoom.*'"],
  ["UPDATE meta SET key = 'savedRoom.showcase' WHERE key GLOB 'savedRoom.*'"],
  ["UPDATE meta SET value = '{}' WHERE key GLOB 'savedMessage.*'"],
  ["UPDATE meta SET value = json_set(value, '$.files', json('[{}]')) WHERE key GLOB 'savedMes*'"],
])('rejects a backup with a modified room: %s', async (change) => {
  const { owner } = await openRoom(tolva, []);
  // The last two changes need a savedMessage row. In an empty room they would match nothing and
  // the restore would succeed.
  await owner.send('Hello');
  await expect(restoreArchive(tolva, await makeArchive(change))).rejects.toMatchObject({
    code: 'damaged_backup',
  });
});

test('the backup of a guest contains no messages of a room that belongs to another account', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  // These 4800 characters exceed SQLite's default page size of 4096 bytes, so the text spreads
  // over several pages that deleting the room has to free.
  await owner.send('A walrus sings. '.repeat(300));
  const folder = mkdtempSync(join(tolva.folder, 'snapshot-'));
  await takeSnapshot(workspaceOf(tolva.engine, guests[0]?.id ?? ''), folder);
  // Searches the raw bytes instead of running a query, because deleted text can remain in free
  // pages and in the full-text indexes, where SQL no longer shows it.
  expect(readFileSync(databasePathIn(folder)).includes('A walrus sings')).toBe(false);
});

test('restored messages of bots keep the names of their bots', async () => {
  const { owner } = await openRoom(tolva, []);
  await addBots(tolva, owner, ['Otto']);
  await owner.send('@otto thanks', []);
  const { messages } = await owner.waitUntilIdle();
  const answers = messages.filter(({ authorKind }) => authorKind === 'bot');
  // Without any answer, both lists at the end would be empty and the test would pass without
  // checking a name.
  expect(answers.length).toBeGreaterThan(0);
  const archive = await makeArchive();
  const engine = await start();
  await restoreArchive(engine, archive);
  const room = await new RoomClient(owner.roomId, engine, {}, 'local').read();
  // The notice of the restore is left out here, because it is shown with the kind 'system'.
  const bots = summarizeMessages(room).filter(([kind]) => kind === 'bot');
  expect(bots).toEqual(answers.map(({ text }) => ['bot', 'Otto, from a backup', undefined, text]));
});
