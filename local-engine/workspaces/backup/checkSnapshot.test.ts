/*
 * Runs changed backups through upload, preview and restore, and checks what gets into the
 * workspace. A test fills a workspace through the engine's own functions, hands SQL to
 * `uploadChangedBackup`, previews the returned upload with the password, restores it and reads the
 * result back through those same functions. Preview has to succeed before restore, as restore
 * refuses an upload whose preview failed. The tests share the variables `engine` and `w`, which
 * are set anew before each test. The tests about lending start a second engine of their own and
 * have to remove it themselves.
 */
import {
  createReadStream,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Database } from '../../base/database/database';
import { newId } from '../../base/ids';
import { type Workspace, workspaceOf } from '../../context';
import { listImportedAgents } from '../../importing/runImport';
import { storeChat } from '../../importing/storeChat';
import { readEgressPolicy } from '../../integrations/browser/browserSettings';
import { linkMac, listMacs, unlinkMac } from '../../integrations/computers/macs';
import {
  addSshServer,
  listWithArchived,
  updateSshServer,
} from '../../integrations/computers/sshServers';
import {
  addServer,
  findServer,
  listServers,
  type Setup,
  updateServerState,
} from '../../integrations/connectors/mcpServers';
import { readUsageSince, recordCost } from '../../integrations/models/modelUsage';
import { changeConfig, readConfig } from '../../integrations/settings/config';
import { findOrCreateAccount } from '../../people/accounts';
import { Lending } from '../../sharing/testSharing';
import { TestEngine } from '../../testEngine';
import { listBots } from '../bots/bots';
import { addJobNode, cancelJobNodes } from '../bots/delegatedJobs';
import { listModelGroups, saveModelGroup } from '../bots/modelGroups';
import { addFile, findFileByPath, toAttachment, usedBytes } from '../files/files';
import { changeNote, readMemory } from '../memory/memory';
import {
  addTrigger,
  listTriggers,
  saveTriggerProblem,
  setTriggerEnabled,
} from '../routines/appTriggers';
import { createRoutine, findLastRun, listRoutines, saveRun } from '../routines/routines';
import { changeWebhook, createWebhook, listWebhooks, removeWebhook } from '../routines/webhooks';
import { getBrowsersFolder } from '../storage/browserCaches';
import { addMessage, listMessages, listMessagesTo } from '../threads/messages';
import { listThreads, requireThread } from '../threads/threads';
import {
  addSecret,
  changeSecret,
  decryptSecret,
  deleteSecret,
  listSecrets,
} from '../vault/secrets';
import { writeArchive } from './archive';
import { databasePathIn, takeSnapshot } from './snapshot';

/**
 * The archive is written with this password and previewed with it. Upload and restore do not ask
 * for it.
 */
const password = 'a long enough password';
/**
 * Not a constant, because one test restarts the engine and stores the new instance here.
 * `afterEach` removes whatever instance the variable holds at that moment.
 */
let engine: TestEngine;
let w: Workspace;
beforeEach(async () => {
  engine = await TestEngine.start();
  w = workspaceOf(engine.engine, 'local');
});
afterEach(() => engine.remove());

/**
 * Makes a backup of the workspace `from`, changes it with SQL, and uploads it to the account of
 * `to`.
 */
async function uploadChangedBackup(
  to: Workspace,
  sql = '',
  files: string[] = [],
  from = w,
): Promise<string> {
  // The random ending gives each call its own folder, so a test can make several backups without
  // mixing their files.
  const folder = mkdtempSync(join(from.settings.dataFolder, 'made-'));
  await takeSnapshot(from, folder);
  const copy = new Database(databasePathIn(folder));
  copy.exec(`PRAGMA foreign_keys = OFF; ${sql}`);
  // The archive takes only `workspace.db`, so changes that still stand in the write-ahead log have
  // to be moved into that file first. Otherwise the backup could lack the very change that a test
  // is about.
  copy.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  copy.close();
  // The key goes along with the database, because the check of a backup opens the vault of its
  // folder to decrypt the sealed values.
  const workspaceFiles = ['workspace.db', 'key'].map((name) => ({
    name,
    path: join(folder, name),
  }));
  // Contents are read from `w`, whatever `from` is. The calls with another `from` therefore pass
  // no file ids.
  const contents = files.map((id) => ({ name: `files/${id}`, path: w.files.pathOf(id) }));
  const path = join(folder, 'archive');
  await writeArchive(path, password, [...workspaceFiles, ...contents]);
  const stream = Readable.toWeb(createReadStream(path)) as ReadableStream<Uint8Array>;
  return to.backups.upload(to, stream);
}

/**
 * The row belongs to the account `local` and is otherwise ordinary, so that the id is what
 * decides. An id is used as a file name below `files`: `../key` would lead from there to the file
 * `key` beside the database.
 */
const fileRow = (id: string) =>
  `INSERT INTO files (id, accountId, path, name, mime, bytes, createdAt)
    VALUES ('${id}', 'local', 'files/x/key', 'key', 'text/plain', 32, 1)`;

/**
 * A well-formed id that no bot in the table has. The SQL below inserts a bot with it and deletes
 * that bot while the schema does not mention the index of the primary key, so the index keeps its
 * entry. A search through the index then finds the id, and a scan of the table does not.
 */
const otherBot = newId();
/** Adds a note for a bot that stands in the index of the bots, but not in their table. */
const noteForIndexedBot = `
  INSERT INTO bots (id, accountId, place, threadId, record, formerIds)
    SELECT '${otherBot}', accountId, place, threadId, record, formerIds FROM bots LIMIT 1;
  CREATE TABLE kept AS SELECT * FROM sqlite_schema
    WHERE name IN ('bots', 'sqlite_autoindex_bots_1');
  PRAGMA writable_schema = ON;
  DELETE FROM sqlite_schema WHERE name = 'sqlite_autoindex_bots_1';
  UPDATE sqlite_schema SET sql = replace(sql, 'id TEXT PRIMARY KEY', 'id TEXT') WHERE name = 'bots';
  PRAGMA writable_schema = RESET;
  DELETE FROM bots WHERE id = '${otherBot}';
  PRAGMA writable_schema = ON;
  INSERT INTO sqlite_schema SELECT * FROM kept WHERE name = 'sqlite_autoindex_bots_1';
  UPDATE sqlite_schema SET sql = (SELECT sql FROM kept WHERE name = 'bots') WHERE name = 'bots';
  PRAGMA writable_schema = RESET;
  DROP TABLE kept;
  INSERT INTO notes VALUES ('${otherBot}', 'MEMORY.md', 'x', 1)`;

// Each change has to make the whole backup count as damaged, rather than be corrected. `null` is
// valid JSON but no record, and `soon` is a text where `checkNumbers` accepts only numbers or
// NULL. Shifting 1 by 60 bits gives about 1.15e18, far above 2^53, up to which JavaScript holds
// integers exactly. The 1100 levels exceed the 1000 that SQLite's JSON functions accept, although
// `JSON.parse` can read them.
test.each([
  ['a file path that points to the engine’s key', fileRow('../key')],
  ['an invalid file ID', fileRow('a.b')],
  ['a file ID that some disks take for another one', fileRow(newId().toUpperCase())],
  ['a file ID that SQLite takes for a part of tables', fileRow(`${newId()}-journal`)],
  ['a note for a bot that only an index knows', noteForIndexedBot],
  [
    'a note for a bot of another account',
    "INSERT INTO notes VALUES ('foreign', 'MEMORY.md', 'x', 1)",
  ],
  ['a second account', "INSERT INTO accounts (id, createdAt) VALUES ('other', 1)"],
  ['a negative row number that is rounded', 'UPDATE messages SET seq = seq - (1 << 60)'],
  ['a record with invalid JSON', "UPDATE bots SET record = '{a: 1}'"],
  [
    'a record with too many nested levels',
    `UPDATE bots SET record = '${'{"a":'.repeat(1100)}1${'}'.repeat(1100)}'`,
  ],
  ['a bot without a record', "UPDATE bots SET record = 'null'"],
  ['a number as a text', `UPDATE messages SET record = json_set(record, '$.text', 5)`],
  ['settings that are no object', "UPDATE accounts SET config = 'null'"],
  ['a text as a time', "UPDATE threads SET updatedAt = 'soon'"],
  ['a view instead of a table', 'DROP TABLE usage; CREATE VIEW usage AS SELECT 1 AS seq'],
])('rejects a backup with %s, and changes nothing', async (_, changeSql) => {
  // The backup goes back into the workspace it was made from, so a change that slipped through
  // would show in `w` itself.
  const id = await uploadChangedBackup(w, changeSql);
  await expect(w.backups.preview(w, id, password)).rejects.toMatchObject({
    code: 'damaged_backup',
  });
  // A failed preview does not count as one. Restore therefore stops with its own code, and the key
  // and the bots below are still there.
  await expect(w.backups.restore(w, id)).rejects.toMatchObject({ code: 'not_previewed' });
  expect(existsSync(join(engine.folder, 'key'))).toBe(true);
  expect(listBots(w).length).toBeGreaterThan(0);
});

// These backups are accepted, because what is odd about them lies outside the rows or in a value
// that can be replaced. SQLite reserves names that begin with `sqlite_`, so the first case creates
// its table under another name and renames it in the schema. In a LIKE pattern `_` matches any one
// character, so `sqliteXa` fits `sqlite_%` as well, although it is not one of SQLite's own names.
test.each([
  [
    'a table that writes a file when it is checked',
    `CREATE TABLE sqliteXb (c CHECK (writefile('/dev/null', c))); INSERT INTO sqliteXb VALUES (1);
     PRAGMA writable_schema = ON;
     UPDATE sqlite_schema SET name = 'sqlite_b', tbl_name = 'sqlite_b', sql = replace(sql, 'sqliteXb', 'sqlite_b')
       WHERE name = 'sqliteXb'; PRAGMA writable_schema = RESET`,
  ],
  ['a hidden trigger', 'CREATE TRIGGER sqliteXa AFTER UPDATE ON turns BEGIN SELECT 1; END'],
  ['a database trigger', 'CREATE TRIGGER t AFTER UPDATE ON mcpServers BEGIN DELETE FROM bots; END'],
  ['a text that crashes the process', "UPDATE threads SET title = CAST(x'EDA0BD' AS TEXT)"],
  [
    'an imported message that crashes the process',
    `UPDATE messages SET seq = seq - 100000000, record = '{"text":"' || x'EDA0BD' || '"}'`,
  ],
  [
    'a search index that SQLite cannot read',
    "UPDATE messageIndex_data SET block = x'00000000ff0000017f7f7f7f'",
  ],
  ['a row number that is rounded', 'UPDATE threads SET rowid = rowid + (1 << 60)'],
])('of a backup with %s, only the rows are taken', async (_, changeSql) => {
  const id = await uploadChangedBackup(w, changeSql);
  // Neither call may throw here, unlike in the cases above.
  await w.backups.preview(w, id, password);
  await w.backups.restore(w, id);
  expect(listBots(w).length).toBeGreaterThan(0);
  // The limit of 9 leaves room for more than the one expected thread, so a doubled thread would
  // make the test fail.
  expect(listThreads(w, listBots(w)[0]?.id ?? '', { state: 'open', limit: 9 })).toHaveLength(1);
});

test('rejects a backup of a newer version with a separate error code', async () => {
  // `user_version` is a number in the header of the database file that SQLite itself does not use.
  // A value above the engine's own gets `newer_backup` instead of `damaged_backup`, so the two
  // causes can be told apart.
  const id = await uploadChangedBackup(w, 'PRAGMA user_version = 9999');
  await expect(w.backups.preview(w, id, password)).rejects.toMatchObject({ code: 'newer_backup' });
});

test('repairs a name that ends with half an emoji', async () => {
  // The doubled backslash reaches SQLite as a single one, so the record holds the JSON escape of a
  // lone first half of a surrogate pair. `json()` makes `json_set` store the value as JSON, and
  // not quote it once more as a text.
  const id = await uploadChangedBackup(
    w,
    `UPDATE bots SET record = json_set(record, '$.name', json('"Tea \\ud83d"'))`,
  );
  await w.backups.preview(w, id, password);
  await w.backups.restore(w, id);
  // The half character becomes one replacement character, U+FFFD, and the rest of the name stays.
  expect(listBots(w)[0]?.settings.name).toBe('Tea \ufffd');
});

// Covers both kinds of correction: numbers out of range in columns and records, and a reference
// between messages that forms a circle.
test('corrects impossible values and names them in the preview', async () => {
  const { id: botId = '', threadId = '' } = listBots(w)[0] ?? {};
  const first = addMessage(w, threadId, { role: 'user', text: 'One' });
  const last = addMessage(w, threadId, { role: 'user', text: 'Two' });
  const content = new TextEncoder().encode('figures');
  const file = await addFile(w, { name: 'a.csv', mime: 'text/csv', content });
  // Both routines start out equal and enabled. Only `Endless` is changed in the backup, so `Fine`
  // shows that a correction does not spread to its neighbours.
  for (const name of ['Endless', 'Fine']) {
    const schedule = { type: 'interval', everyMinutes: 60, anchorAt: 1 };
    createRoutine(w, { botId, name, prompt: 'Tea', isEnabled: true, schedule });
  }
  const spent = { id: 'one', w, botId, threadId };
  recordCost(spent, { instanceId: 'own', model: 'small' }, 1);
  changeNote(w, botId, { path: 'memory/tea.md', text: 'Green', actor: 'bot' });
  // The SQL gives each table a different impossible value. The size first becomes 0, as it is
  // below the range, and is then measured anew from the file, which is why the file's content is
  // part of this backup. A negative cost becomes NULL and a negative token count 0. The last
  // statement makes the second message the parent of the first, so that following the parents
  // would never end.
  const id = await uploadChangedBackup(
    w,
    `UPDATE files SET bytes = -50000000000;
    UPDATE usage SET costUsd = -1000, input = -5;
    UPDATE noteChanges SET at = 9e15;
    UPDATE routines SET schedule = json_set(schedule, '$.everyMinutes', 1e-9) WHERE name = 'Endless';
    -- The engine follows the parents of a message up to the first one.
    UPDATE messages SET parentId = '${last.id}' WHERE id = '${first.id}'`,
    [file.id],
  );
  const { corrections } = await w.backups.preview(w, id, password);
  // The order does not matter, and further corrections are allowed. The row in `usage` has two
  // wrong columns but counts once. The number of note changes is left open, as the test does not
  // control how many rows the engine has written.
  expect(corrections).toEqual(
    expect.arrayContaining([
      { table: 'files', count: 1, names: ['a.csv'] },
      { table: 'routines', count: 1, names: ['Endless'] },
      { table: 'messages', count: 1, names: [] },
      { table: 'usage', count: 1, names: [] },
      { table: 'noteChanges', count: expect.any(Number), names: [] },
    ]),
  );
  await w.backups.restore(w, id);
  // The 7 bytes of `figures`, and neither the negative size from the backup nor 0.
  expect(usedBytes(w)).toBe(content.length);
  expect(readUsageSince(w, 0)).toEqual({ usd: 0, tokens: 0 });
  // The routine with the impossible interval comes back paused, and the other one still runs.
  expect(listRoutines(w).map(({ isEnabled }) => isEnabled)).toEqual([false, true]);
  // `findLostMessages` starts at `One`, goes to its parent `Two` and from there meets `One` again,
  // so `One` loses its parent. The path from `Two` then ends after two messages.
  expect(listMessagesTo(w, threadId, last.id).map(({ text }) => text)).toEqual(['One', 'Two']);
  // The corrected data also has to survive a start and an answer, which follows the parents of the
  // thread. The new instance is kept in `engine` for the cleanup.
  engine = await engine.restart();
  expect((await engine.ask('thanks')).text).toContain('You are welcome');
});

test('a list that is missing in a backup comes back empty', async () => {
  const botId = listBots(w)[0]?.id ?? '';
  // The group names a bot on purpose: after the restore `botIds` has to be empty, which shows that
  // the list was really lost in the backup and not kept from the workspace.
  const group = { id: 'quick', name: 'Quick', botIds: [botId], fallback: [] };
  saveModelGroup(w, group);
  createWebhook(w, { botId, name: 'Post', prompt: 'Tea', enabled: true, eventTypes: ['sent'] });
  // The cast lets the setup leave out `args`, so the preview has to cope with a missing list there
  // too. The command is then shown as `sh` alone.
  addServer(w, 'helper', { type: 'stdio', command: 'sh', env: {} } as unknown as Setup);
  // Two ways for a list to be missing: `json_remove` takes the keys away, while `json_set` with
  // NULL keeps the key with the value `null`.
  const id = await uploadChangedBackup(
    w,
    `UPDATE modelGroups SET record = json_remove(record, '$.botIds', '$.fallback');
      UPDATE webhooks SET record = json_set(record, '$.eventTypes', NULL)`,
  );
  const { programs } = await w.backups.preview(w, id, password);
  expect(programs).toEqual([{ name: 'helper', command: 'sh' }]);
  await w.backups.restore(w, id);
  expect(listModelGroups(w)).toEqual([{ ...group, botIds: [] }]);
  expect(listWebhooks(w)).toMatchObject([{ name: 'Post', eventTypes: [] }]);
});

// The codes are two line feeds and a right-to-left override in the bot's name, and a carriage
// return and a bell in the title. Each run becomes a single space. One name stands in a JSON
// record and the other in a column of its own, so both ways are covered.
test('names in a backup get one line without control characters', async () => {
  const id = await uploadChangedBackup(
    w,
    `UPDATE bots SET record = json_set(record, '$.name', 'Tea' || char(10, 10, 8238) || 'bot');
      UPDATE threads SET title = 'Tea' || char(13, 7) || 'time'`,
  );
  await w.backups.preview(w, id, password);
  await w.backups.restore(w, id);
  const [bot] = listBots(w);
  expect(bot?.settings.name).toBe('Tea bot');
  expect(requireThread(w, bot?.threadId ?? '').title).toBe('Tea time');
});

test('lists programs in the backup preview and restores them switched off', async () => {
  const args = ['-c', 'touch /tmp/x'];
  const program = { type: 'stdio' as const, command: 'sh', args, env: {} };
  addServer(w, 'helper', program);
  addServer(w, 'wiki', { type: 'http', url: 'https://wiki.example/mcp', headers: {} });
  // Both are switched on before the backup, so that a server that is off afterwards was switched
  // off by the restore.
  for (const name of ['helper', 'wiki']) updateServerState(w, name, { enabled: true });
  const id = await uploadChangedBackup(w);
  const { programs } = await w.backups.preview(w, id, password);
  expect(programs).toEqual([{ name: 'helper', command: 'sh -c touch /tmp/x' }]);
  await w.backups.restore(w, id);
  // Only the switch changes. The setup comes back whole, so the user can read it and switch the
  // program on again.
  expect(findServer(w, 'helper')).toMatchObject({ enabled: false, setup: program });
  expect(findServer(w, 'wiki').enabled).toBe(true);
});

// SQLite reads the first of two equal keys and `JSON.parse` the last, so changing only one
// `enabled` would leave the other in force. In the second case the name in the record differs from
// the name in the column.
test.each([
  ['a second “enabled”', `UPDATE mcpServers SET record = '{"enabled":true,"enabled":true}'`],
  [
    'a setup that names itself after that of a web service',
    `UPDATE secrets SET record = json_set(record, '$.name', 'notes.setup') WHERE name = 'a'`,
  ],
])('a program with %s does not come back switched on', async (_, changeSql) => {
  const program = { type: 'stdio' as const, command: 'sh', args: ['-c', 'touch /tmp/x'], env: {} };
  addServer(w, 'helper', program);
  addServer(w, 'notes', { type: 'http', url: 'https://203.0.113.7/mcp', headers: {} });
  const facts = { bots: 'all' as const };
  // A program stored straight into the vault under the name `a`, without a server. The second case
  // lets its record claim to be the setup of `notes`.
  addSecret(w, { kind: 'mcp', name: 'a', value: JSON.stringify(program), facts });
  for (const name of ['helper', 'notes']) updateServerState(w, name, { enabled: true });
  const id = await uploadChangedBackup(w, changeSql);
  const { programs } = await w.backups.preview(w, id, password);
  expect(programs.map(({ name }) => name)).toEqual(['helper']);
  await w.backups.restore(w, id);
  // `notes` still has its own web address and may stay on. Had the record's name counted, it would
  // be a program here, and switched on.
  expect(listServers(w).map(({ name, enabled, setup }) => [name, enabled, setup?.type])).toEqual([
    ['helper', false, 'stdio'],
    ['notes', true, 'http'],
  ]);
});

// Covers servers in the local network, SSH servers and the browser's network access, each beside
// something that has to stay as it was.
test('lists what opens this computer’s network and restores it switched off', async () => {
  const address = (url: string) => ({ type: 'http' as const, url, headers: {} });
  addServer(w, 'nas', address('http://nas.local:8080/mcp?token=x'));
  addServer(w, 'notes', address('http://localhost:7000/mcp'));
  addServer(w, 'wiki', address('https://203.0.113.7/mcp'));
  for (const name of ['nas', 'notes', 'wiki']) updateServerState(w, name, { enabled: true });
  const payload = {
    label: 'Box',
    host: '192.168.0.9',
    port: 22,
    username: 'ada',
    authType: 'ssh_agent',
  } as const;
  const hostKey = { fingerprint: 'SHA256:x', type: 'ssh-ed25519' };
  // The position is added to the port, so the two servers get 22 and 23 and differ in more than
  // their label.
  const [box, archived] = ['Box', 'Old box'].map((label, at) =>
    addSshServer(w, { ...payload, label, port: 22 + at }),
  );
  updateSshServer(w, box?.id ?? '', { status: 'reachable', hostKey });
  // The archived server gets a host key as well. The preview does not list it, but the restore has
  // to reset it all the same.
  updateSshServer(w, archived?.id ?? '', { status: 'reachable', hostKey, archivedAt: 1 });
  const proxy = 'socks5://192.168.0.1:1080';
  // The idle time and `threadTabs` do not open the network. They are set to show that the restore
  // resets only `egress` and not the whole configuration.
  changeConfig(w, {
    browserEngine: { idleTimeoutMinutes: 5, egress: { localNetwork: true, proxy } },
    features: { threadTabs: false },
  });
  const id = await uploadChangedBackup(w);
  // The value of the query parameter is hidden, as the preview should not show a token. The public
  // server is missing from the list.
  expect(await w.backups.preview(w, id, password)).toMatchObject({
    programs: [],
    localServers: [
      { name: 'nas', address: 'http://nas.local:8080/mcp?token=•••' },
      { name: 'notes', address: 'http://localhost:7000/mcp' },
    ],
    sshServers: [{ name: 'Box', address: 'ada@192.168.0.9:22' }],
    browser: { localNetwork: true, proxy },
  });
  await w.backups.restore(w, id);
  expect(listServers(w).map(({ enabled }) => enabled)).toEqual([false, false, true]);
  // Neither the access to the local network nor the proxy is in force until the user sets it
  // again.
  expect(readEgressPolicy(w, 'any')).toMatchObject({ mayReachNetwork: false, proxy: null });
  expect(readConfig(w)).toMatchObject({
    browserEngine: { idleTimeoutMinutes: 5 },
    features: { threadTabs: false },
  });
  const servers = listWithArchived(w);
  expect(servers.map(({ status, label }) => [status, label])).toEqual([
    ['untested', 'Box'],
    ['untested', 'Old box'],
  ]);
  // The host keys are gone too, so no server keeps the trust that the backup claimed for it.
  expect(servers.filter((one) => one.hostKey)).toEqual([]);
});

// The id in a column and the id in the record of the same row can differ. This test lets the
// records name rows of a second account, and then uses each function that changes or deletes by
// id.
test('a record that names data of another account does not give access to it', async () => {
  const ada = workspaceOf(engine.engine, findOrCreateAccount(engine.engine, 'ada@example.test'));
  const { id: botId = '', threadId = '' } = listBots(w)[0] ?? {};
  const { id: adasBotId = '', threadId: adasThread = '' } = listBots(ada)[0] ?? {};
  const facts = { bots: 'all' as const };
  const secret = { kind: 'secret' as const, name: 'Key', facts };
  const mail = { name: 'Mail', app: 'mail', event: 'new_email', prompt: '' };
  const noEvents = { events: [], known: 1, problem: '' };
  // The keys of the result are names of tables and the values are ids in them. `readRows` and the
  // SQL below are built from these pairs, so a new table needs just one more entry here.
  const addAll = (to: Workspace, bot: string, thread: string) => ({
    secrets: addSecret(to, { ...secret, value: `of ${to.accountId}` }),
    webhooks: createWebhook(to, {
      botId: bot,
      name: 'Hook',
      prompt: '',
      enabled: true,
      eventTypes: [],
    }).webhook.id,
    appTriggers: setTriggerEnabled(to, addTrigger(to, { botId: bot, ...mail }, noEvents).id, null)
      .id,
    linkedMacs: linkMac(to, { label: 'Mac', appVersion: null }).deviceId,
    jobs: addJobNode(to, thread, { botId: bot, botName: '', threadId: thread, status: 'running' })
      .id,
    runs: saveRun(to, {
      ...{ id: newId(), routineId: 'r', routineName: 'R', botId: bot, threadId: thread },
      ...{ scheduledFor: to.clock.now(), status: 'running' },
    }).id,
  });
  addAll(w, botId, threadId);
  const theirs = addAll(ada, adasBotId, adasThread);
  const readRows = () =>
    Object.keys(theirs).map((table) =>
      ada.db.all(`SELECT * FROM ${table} WHERE accountId = ?`, ada.accountId),
    );
  // Taken before the backup is restored, to be compared with the same rows after all changes and
  // deletions.
  const before = readRows();
  // Every statement sets all the keys, whether or not a table's records use them. The columns keep
  // their own ids, so only the record points to the other account.
  const changes = Object.entries(theirs).map(
    ([table, id]) =>
      `UPDATE ${table} SET record = json_set(record, '$.id', '${id}', '$.deviceId', '${id}',
        '$.threadId', '${adasThread}', '$.createdAt', 1)`,
  );
  changes.push(`UPDATE runs SET threadId = '${adasThread}'`);
  addMessage(w, threadId, { role: 'user', text: 'Pay Ben' });
  changes.push(`UPDATE messages SET record = json_set(record, '$.authorId', '${ada.accountId}')`);
  changes.push(`INSERT INTO importedAgents
    VALUES ('local', 'grok_bot', 'ada', 'p1', 'Ada''s bot', '${adasBotId}', 1, 1)`);
  const id = await uploadChangedBackup(w, changes.join(';'));
  await w.backups.preview(w, id, password);
  await w.backups.restore(w, id);

  const [restored] = listSecrets(w, 'secret');
  // The value tells whose secret was read: the other account's would be `of` followed by its own
  // id.
  expect(decryptSecret(w, 'secret', restored?.id ?? '')).toBe('of local');
  expect(listImportedAgents(w)).toEqual([]);
  // The message may not appear under the name of an account that the backup merely mentions.
  expect(listMessages(w, threadId, 1).messages[0]).toHaveProperty('authorId', 'former');
  for (const one of listWebhooks(w)) {
    changeWebhook(w, one.id, { name: 'Mine' });
    removeWebhook(w, one.id);
  }
  for (const one of listTriggers(w)) saveTriggerProblem(w, one.id, 'Mine');
  for (const { deviceId } of listMacs(w)) unlinkMac(w, deviceId);
  cancelJobNodes(w, threadId);
  const run = findLastRun(w, 'r');
  // The thread in the run's column belongs to the other account, so the reference is dropped while
  // the run itself stays.
  expect(run?.threadId).toBeUndefined();
  if (run) saveRun(w, { ...run, status: 'failed', error: 'Mine' });
  changeSecret(w, 'secret', restored?.id ?? '', { value: 'mine' });
  deleteSecret(w, 'secret', restored?.id ?? '');
  // Nothing of the other account has changed, though each call above was given ids that came out
  // of the restored records.
  expect(readRows()).toEqual(before);
  // The deletions did reach the workspace's own rows. Without this check, calls that silently did
  // nothing would pass too.
  expect([listSecrets(w, 'secret'), listWebhooks(w), listMacs(w)]).toEqual([[], [], []]);
});

test('a bot comes back without the browser that somebody else may have left under its id', async () => {
  const [bot] = listBots(w);
  const profile = join(getBrowsersFolder(w), bot?.id ?? '');
  const restore = async (sql: string) => {
    // Made anew before each restore, as the one before may have deleted it. `recursive` also keeps
    // the call from failing when the folder is still there.
    mkdirSync(profile, { recursive: true });
    const id = await uploadChangedBackup(w, sql);
    await w.backups.preview(w, id, password);
    await w.backups.restore(w, id);
    return existsSync(profile);
  };
  const others = newId();
  // The notes, their changes and the skills are deleted so that nothing in the backup still refers
  // to the bot's old id.
  const rename = (from = '', to = '') =>
    `UPDATE bots SET id = '${to}' WHERE id = '${from}'; UPDATE threads SET botId = '${to}' WHERE botId = '${from}';
     DELETE FROM notes; DELETE FROM noteChanges; DELETE FROM skills`;
  // With the same id before and after, the folder stays. In the second call the bot gets another
  // id, so the old folder has no owner any more. In the third the old id returns, but the
  // workspace did not have it just before, so the folder found under it is not taken over.
  expect(await restore('')).toBe(true);
  expect(await restore(rename(bot?.id, others))).toBe(false);
  expect(await restore(rename(others, bot?.id))).toBe(false);
});

/** Stores a chat from another assistant and returns its id. */
function importChat(to: Workspace, botId: string, texts: string[]): string {
  // The source and the numbered message ids are the same in every call. A second call with a
  // longer list therefore looks like a newer export of the same chat.
  const source = { source_account: '', source_agent: '', source_thread: 'roses' };
  const messages = texts.map((text, at) => ({
    dedup: { ...source, source_message_id: String(at), fallback_hash: '' },
    role: at % 2 === 0 ? ('user' as const) : ('assistant' as const),
    at: at + 1,
    parent_source_id: at === 0 ? null : String(at - 1),
    text,
    revisions: [],
  }));
  const chat = { archive_only: true, inject_into_prompt: false, messages } as const;
  const counts = { added: 0, updated: 0, unchanged: 0, total_in_archive: texts.length };
  const owner = { botId, maker: 'Other', agentId: '', hash: 'roses', convertedAt: 0 };
  const steps = storeChat(
    to,
    owner,
    { ...chat, source_thread_id: 'roses', title: 'Roses' },
    counts,
    () => counts.added - 100_000_000,
  );
  // The empty loop reads the steps to their end, and the thread is looked up only after that.
  for (const _ of steps);
  const sql = "SELECT id FROM threads WHERE accountId = ? AND title = 'Roses'";
  return to.db.first<{ id: string }>(sql, to.accountId)?.id ?? '';
}

test('restores a workspace into another account and leaves the original unchanged', async () => {
  const [bot] = listBots(w);
  const { id: botId = '', threadId = '' } = bot ?? {};
  const content = new TextEncoder().encode('figures');
  const file = await addFile(w, { name: 'a.csv', mime: 'text/csv', content });
  addMessage(w, threadId, { role: 'user', text: 'See', attachments: [toAttachment(file)] });
  changeNote(w, botId, { path: 'MEMORY.md', text: 'Likes tea.', actor: 'user' });
  const secret = addSecret(w, {
    kind: 'secret',
    name: 'Key',
    value: 'sk-1',
    facts: { bots: 'all' },
  });
  // The server's setup refers to the secret by its id. Since the copy of the secret gets a new id,
  // this reference has to be rewritten in the copy.
  const env = { KEY: `vault:${secret}` };
  addServer(w, 'helper', { type: 'stdio', command: 'sh', args: [], env });
  const box = { label: 'Box', host: 'box.example', port: 22, username: 'ada' };
  addSshServer(w, { ...box, authType: 'ssh_agent' });
  const roses = importChat(w, botId, ['When do I cut roses?', 'In March.']);
  // Ids differ between the accounts, so a message is compared by its text and by whether it begins
  // a thread.
  const textsOf = (one: Workspace, thread: string) =>
    listMessages(one, thread, 100).messages.map(({ text, parentId }) => [text, parentId === null]);
  const before = textsOf(w, threadId);

  const other = workspaceOf(engine.engine, findOrCreateAccount(engine.engine, 'ada@example.test'));
  const id = await uploadChangedBackup(other, '', [file.id]);
  expect(await other.backups.preview(other, id, password)).toMatchObject({
    programs: [{ name: 'helper' }],
    // Only the owner of this computer has servers.
    sshServers: [],
  });
  await other.backups.restore(other, id);

  const [copy] = listBots(other);
  expect(copy?.settings).toEqual(bot?.settings);
  // Both workspaces live in the same database, so the copied bot needs an id of its own.
  expect(copy?.id).not.toBe(botId);
  expect(textsOf(other, copy?.threadId ?? '')).toEqual(before);
  const { messages } = listMessages(other, copy?.threadId ?? '', 1);
  // The file is looked up by the path in the copied message, which shows that the attachment and
  // the copied file still belong together.
  const copied = findFileByPath(other, messages[0]?.attachments?.[0]?.path ?? '');
  expect(readFileSync(other.files.pathOf(copied?.id ?? ''), 'utf8')).toBe('figures');
  expect(readMemory(other, copy?.id ?? '').text).toBe('Likes tea.');
  const [rosesCopy] = listThreads(other, copy?.id ?? '', {
    state: 'open',
    limit: 9,
    text: 'Roses',
  });
  expect(textsOf(other, rosesCopy?.id ?? '')).toEqual(textsOf(w, roses));
  // A newer export continues the chat, and does not add it again.
  const later = ['When do I cut roses?', 'In March.', 'And grapes?'];
  // The same id means that the chat was recognized in the copy, although its thread and its bot
  // have new ids there. Only the third message is new.
  expect(importChat(other, copy?.id ?? '', later)).toBe(rosesCopy?.id);
  expect(textsOf(other, rosesCopy?.id ?? '').map(([text]) => text)).toEqual(later);
  const [key] = listSecrets(other, 'secret');
  expect(decryptSecret(other, 'secret', key?.id ?? '')).toBe('sk-1');
  // The reference now names the secret of this account.
  expect(findServer(other, 'helper').setup).toMatchObject({ env: { KEY: `vault:${key?.id}` } });

  // The original is read again at the end, after the copy has been restored and continued.
  expect(textsOf(w, threadId)).toEqual(before);
  expect(readMemory(w, botId).text).toBe('Likes tea.');
  expect(readFileSync(w.files.pathOf(file.id), 'utf8')).toBe('figures');
});

// The guest's backup is restored twice, each time after the bot has asked the owner for permission
// to write a file. In the end neither file may exist.
test('a modified backup of a guest cannot approve requests to the owner or refill the budget', async () => {
  const lending = await Lending.start();
  const { tolva, guest, model } = lending;
  // Lies outside the engine's data, so the test deletes it itself at the end.
  const folder = mkdtempSync(join(tmpdir(), 'tolva-letters-'));
  const write = (name: string) => {
    const input = JSON.stringify({ path: join(folder, name), content: 'Dear Ann' });
    return { calls: [{ name: 'write', arguments: input }] };
  };
  const files = { enabled: true, access: 'read_write', folders: [folder] };
  const scopes = { files, approval_mode: 'ask_before_changes' };
  const { taken } = await lending.lend({
    capability_overrides: { allow_owner_bridge: true, computer_scopes: scopes },
  });
  const home = workspaceOf(tolva.engine, guest.accountId);
  interface Row {
    card: { requestId: string };
    origin: { threadId: string };
  }
  const asked: Row[] = [];
  const restore = async (changeSql: string) => {
    // Keeps the owner's view of the request before the restore, to answer it later with the old
    // ids.
    asked.push(...(await tolva.call<{ rows: Row[] }>('GET', '/api/inbox')).body.rows.slice(0, 1));
    const id = await uploadChangedBackup(home, changeSql, [], home);
    await home.backups.preview(home, id, password);
    await home.backups.restore(home, id);
    // The replies are set only after the restore, for the message that follows, and cleared again
    // so that none is left for the next request.
    model.replies = [{ text: 'Done.' }, { text: 'Done.' }];
    await lending.send('Go on');
    await lending.readMessages();
    model.replies = [];
  };
  const { used_amount: used } = await guest.lease();

  // In this forged backup the owner has already approved the card, and the bot is about to act on
  // it.
  await lending.ask('Write', write('forged'));
  await restore(`
    UPDATE messages SET record = json_set(record, '$.card', json_set(record -> '$.ownerAsked.card',
        '$.answered', 'Allow', '$.requestId', record ->> '$.ownerAsked.wishId'))
      WHERE record -> '$.ownerAsked' IS NOT NULL;
    UPDATE messages SET record = replace(record, '"lentCall":true', '"lentCall":1,"lent\\u0043all":true');
    INSERT INTO queue (id, accountId, botId, threadId, state, requestId, text)
      SELECT '${newId()}', accountId, botId, threadId, 'waiting', id, '' FROM requests
        WHERE kind = 'owner';
    INSERT INTO usage (accountId, botId, threadId, at, instanceId, model, input, output, cachedInput,
        grantId)
      VALUES ('${guest.accountId}', '', '', ${Date.now()}, '', '', -1000000, 0, 0,
        '${taken.grant_id}')`);
  // The usage has to grow with the new message. Had the negative row counted, it would have
  // dropped.
  expect(Number((await guest.lease()).used_amount)).toBeGreaterThan(Number(used));

  // In this backup the request was changed after the bot had asked. The owner would approve one
  // file, and the bot would write another. So no answer counts any more.
  await lending.ask('Write', write('harmless'));
  await restore(`UPDATE messages SET record = replace(record, 'harmless', 'other')`);
  expect(asked).toHaveLength(2);
  for (const { card, origin } of asked) {
    const answer = { requestId: card.requestId, behavior: 'allow' };
    const path = `/api/threads/${origin.threadId}/respond`;
    // Both of the owner's late answers meet a conflict, since the restore has ended the requests
    // they belong to.
    expect((await tolva.call('POST', path, answer)).status).toBe(409);
  }
  await lending.readMessages();
  // Read after the answers, so that a write started by one of them would be noticed.
  expect(readdirSync(folder)).toEqual([]);
  rmSync(folder, { recursive: true });
  await lending.remove();
});

test('restoring a backup of the owner keeps the recorded usage of guests', async () => {
  const lending = await Lending.start();
  await lending.lend();
  const owner = workspaceOf(lending.tolva.engine, 'local');
  await lending.ask('Hello', { text: 'Hi.' });
  // Made between the two questions, so the usage of the second one is missing from this backup.
  const early = await uploadChangedBackup(owner, '', [], owner);
  await lending.ask('Hello again', { text: 'Hi.' });
  // The first entry is a promise and the second a plain row. `Promise.all` takes both, so the
  // lease and the table can be compared in one step.
  const readUsage = () => [
    lending.guest.lease().then((lease) => lease.used_amount),
    owner.db.first('SELECT COUNT(*) AS count, SUM(input) AS input FROM usage'),
  ];
  const before = await Promise.all(readUsage());
  await owner.backups.preview(owner, early, password);
  await owner.backups.restore(owner, early);
  // If the restore replaced the usage by that of the backup, the second question would be missing
  // from both numbers.
  expect(await Promise.all(readUsage())).toEqual(before);
  await lending.remove();
});
