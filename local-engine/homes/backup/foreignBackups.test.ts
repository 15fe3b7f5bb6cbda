/*
 * Carries backups through upload, preview and restore on a test engine, and checks what is
 * refused, what is switched off and what comes back. The helper `bring` can run SQL on the copied
 * database before packing it, so a test can act as someone who has tampered with a backup, and it
 * can upload to another account than the one it was made of. Restore depends on a preview that
 * succeeded for the same id, which is why the tests call the two in that order. Each test gets an
 * engine of its own.
 */
import { createReadStream, existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Database } from '../../base/database/database';
import { type Workspace, workspaceOf } from '../../context';
import { accountOfEmail } from '../../people/accounts';
import { addServer, changeState, findServer } from '../../reach/connectors/servers';
import { TestEngine } from '../../testEngine';
import { listBots } from '../bots/bots';
import { addFile, attachmentOf, findFileByPath } from '../files/files';
import { changeNote, readMemory } from '../memory/memory';
import { addSecret, listSecrets, openSecret } from '../safe/secrets';
import { addMessage, pageOfMessages } from '../threads/messages';
import { writeArchive } from './archive';
import { databaseIn, takeSnapshot } from './snapshot';

const password = 'a long enough password';
let engine: TestEngine;
let w: Workspace;
beforeEach(async () => {
  engine = await TestEngine.start();
  w = workspaceOf(engine.engine, 'local');
});
afterEach(() => engine.remove());

/** A backup of the workspace, changed by whoever made it, and brought to an account. */
async function bring(to: Workspace, harm = '', files: string[] = []): Promise<string> {
  const folder = mkdtempSync(join(engine.folder, 'made-'));
  takeSnapshot(w, folder);
  const copy = new Database(databaseIn(folder));
  // Foreign keys are off so that `harm` can insert rows that point at nothing, such as a note of a
  // bot that does not exist. The check of the backup has to find these, not the insert.
  copy.exec(`PRAGMA foreign_keys = OFF; ${harm}`);
  // Only `workspace.db` is packed, so changes that still lay in the write-ahead log would be
  // missing from the archive.
  copy.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  copy.close();
  const own = ['workspace.db', 'key'].map((name) => ({ name, path: join(folder, name) }));
  // The contents come from the live workspace under the name `files/<id>`. Only the ids passed in
  // are packed.
  const contents = files.map((id) => ({ name: `files/${id}`, path: w.files.pathOf(id) }));
  const path = join(folder, 'archive');
  await writeArchive(path, password, [...own, ...contents]);
  const stream = Readable.toWeb(createReadStream(path)) as ReadableStream<Uint8Array>;
  return to.backups.upload(to, stream);
}

/**
 * The id is put into the SQL as it is, so a test can choose one that the engine would not give
 * out. The other columns are valid, which leaves the id as the reason for a refusal.
 */
const fileRow = (id: string) =>
  `INSERT INTO files (id, accountId, path, name, mime, bytes, createdAt)
    VALUES ('${id}', 'local', 'files/x/key', 'key', 'text/plain', 32, 1)`;

// The first four cases add rows that `needOwnRows` turns down. The last two change the schema,
// which `needOwnSchema` compares with a freshly migrated database before any rows are looked at.
test.each([
  ['a file that is the key of the engine', fileRow('../key')],
  ['a file of any other form', fileRow('a.b')],
  [
    'a note for a bot of somebody else',
    "INSERT INTO notes VALUES ('foreign', 'MEMORY.md', 'x', 1)",
  ],
  ['a second account', "INSERT INTO accounts (id, createdAt) VALUES ('other', 1)"],
  [
    'a trigger of its own',
    'CREATE TRIGGER t AFTER UPDATE ON mcpServers BEGIN DELETE FROM bots; END',
  ],
  ['a view in the place of a table', 'DROP TABLE usage; CREATE VIEW usage AS SELECT 1 AS seq'],
])('refuses a backup with %s, and changes nothing', async (_, harm) => {
  const id = await bring(w, harm);
  await expect(w.backups.preview(w, id, password)).rejects.toMatchObject({
    code: 'damaged_backup',
  });
  // A refused preview must not open the way to a restore, so this fails with a code of its own.
  await expect(w.backups.restore(w, id)).rejects.toMatchObject({ code: 'not_previewed' });
  expect(existsSync(join(engine.folder, 'key'))).toBe(true);
  expect(listBots(w).length).toBeGreaterThan(0);
});

// 9999 is higher than the number of known schema versions. It must give its own code, since
// updating helps here and would not help with a damaged backup.
test('a backup of a newer version says so', async () => {
  const id = await bring(w, 'PRAGMA user_version = 9999');
  await expect(w.backups.preview(w, id, password)).rejects.toMatchObject({ code: 'newer_backup' });
});

test('programs stand in the preview and come back switched off', async () => {
  const args = ['-c', 'touch /tmp/x'];
  const program = { type: 'stdio' as const, command: 'sh', args, env: {} };
  addServer(w, 'helper', program);
  addServer(w, 'wiki', { type: 'http', url: 'https://wiki.example/mcp', headers: {} });
  for (const name of ['helper', 'wiki']) changeState(w, name, { enabled: true });
  const id = await bring(w);
  const { programs } = await w.backups.preview(w, id, password);
  // Only the stdio server is listed, with command and arguments joined by spaces. The http server
  // starts nothing on this computer, so it is left out and stays enabled below.
  expect(programs).toEqual([{ name: 'helper', command: 'sh -c touch /tmp/x' }]);
  await w.backups.restore(w, id);
  expect(findServer(w, 'helper')).toMatchObject({ enabled: false, setup: program });
  expect(findServer(w, 'wiki').enabled).toBe(true);
});

test('a workspace comes back beside the one that it was made of', async () => {
  const [bot] = listBots(w);
  const { id: botId = '', threadId = '' } = bot ?? {};
  const content = new TextEncoder().encode('figures');
  const file = await addFile(w, { name: 'a.csv', mime: 'text/csv', content });
  addMessage(w, threadId, { role: 'user', text: 'See', attachments: [attachmentOf(file)] });
  changeNote(w, botId, { path: 'MEMORY.md', text: 'Likes tea.', actor: 'user' });
  const secret = addSecret(w, {
    kind: 'secret',
    name: 'Key',
    value: 'sk-1',
    facts: { bots: 'all' },
  });
  // The id of the secret stands inside a longer text here, so it only keeps working if ids are
  // renewed within texts too.
  const env = { KEY: `vault:${secret}` };
  addServer(w, 'helper', { type: 'stdio', command: 'sh', args: [], env });
  // Ids differ between the original and the copy, so messages are compared by their text and by
  // whether they have a parent.
  const textsOf = (one: Workspace, thread: string) =>
    pageOfMessages(one, thread, 100).messages.map(({ text, parentId }) => [
      text,
      parentId === null,
    ]);
  const before = textsOf(w, threadId);

  // A second account on the same engine: the ids in the backup are still in use by the first one,
  // which forces new ids.
  const other = workspaceOf(engine.engine, accountOfEmail(engine.engine, 'ada@example.test'));
  const id = await bring(other, '', [file.id]);
  await other.backups.preview(other, id, password);
  await other.backups.restore(other, id);

  const [copy] = listBots(other);
  expect(copy?.settings).toEqual(bot?.settings);
  expect(copy?.id).not.toBe(botId);
  expect(textsOf(other, copy?.threadId ?? '')).toEqual(before);
  const { messages } = pageOfMessages(other, copy?.threadId ?? '', 1);
  // Looked up by the path in the copied message, so the attachment, the file row and the file on
  // disk must all have been renamed alike.
  const copied = findFileByPath(other, messages[0]?.attachments?.[0]?.path ?? '');
  expect(readFileSync(other.files.pathOf(copied?.id ?? ''), 'utf8')).toBe('figures');
  expect(readMemory(other, copy?.id ?? '').text).toBe('Likes tea.');
  const [key] = listSecrets(other, 'secret');
  expect(openSecret(other, 'secret', key?.id ?? '')).toBe('sk-1');
  expect(findServer(other, 'helper').setup).toMatchObject({ env: { KEY: `vault:${key?.id}` } });

  // The original must be untouched: its messages, memory and file are read again after the
  // restore.
  expect(textsOf(w, threadId)).toEqual(before);
  expect(readMemory(w, botId).text).toBe('Likes tea.');
  expect(readFileSync(w.files.pathOf(file.id), 'utf8')).toBe('figures');
});
