/*
 * Takes workspaces through export, upload, preview and restore over the HTTP API of test engines,
 * then looks at what the workspace holds. The helpers follow that order: a restore is refused
 * until a preview has opened the same upload, and the upload's id links the requests. Some tests
 * restore into the engine that made the archive, others into a second one with data of its own. A
 * few examine the snapshot or the table layout directly. `start` records each engine so that it is
 * removed after its test.
 */
import { mkdtempSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { Database } from '../../base/database/database';
import { newId } from '../../base/ids';
import { workspaceOf } from '../../context';
import { pollPairing, startPairing } from '../../integrations/computers/bridgePairing';
import { NotesService } from '../../integrations/connectors/testing/notesService';
import { TestModel, toolCall } from '../../integrations/models/testModel';
import { readConfig } from '../../integrations/settings/config';
import { findOrCreateAccount } from '../../people/accounts';
import { addPasskey, validPasskeys } from '../../people/passkeys';
import { type ApiResponse, TestEngine } from '../../testEngine';
import { listBots } from '../bots/bots';
import { runSql } from '../data/botData';
import { addFile, findFileByPath } from '../files/files';
import { changeNote } from '../memory/memory';
import { addMessage, changeMessage } from '../threads/messages';
import { enqueue } from '../threads/queue';
import { changeThread, listThreads } from '../threads/threads';
import { addSecret, decryptSecret, listSecrets } from '../vault/secrets';
import { readArchive } from './archive';
import { checkSnapshot } from './checkSnapshot';
import { listWorkspaceTables, takeSnapshot } from './snapshot';

const password = 'a long enough password';
const engines: TestEngine[] = [];
afterEach(async () => {
  // `splice(0)` empties the list while handing over its engines, so the next test begins with
  // none.
  for (const engine of engines.splice(0)) await engine.remove();
});

async function start(): Promise<TestEngine> {
  const engine = await TestEngine.start();
  engines.push(engine);
  return engine;
}
const workspaceIn = (engine: TestEngine) => workspaceOf(engine.engine, 'local');

/**
 * The job id in the path is fixed, and an existing job is not started again. A second call on the
 * same engine therefore returns the first archive, without anything written since. The download
 * uses the other id, which the job was given by the engine.
 */
async function exportFrom(engine: TestEngine): Promise<Uint8Array<ArrayBuffer>> {
  const path = '/api/workspace-backup/export-jobs/job';
  await engine.call('POST', path, { password });
  // The first request may return while the archive is still being written, so the state is polled.
  await expect.poll(async () => (await engine.call('GET', path)).body.state).toBe('ready');
  const job = await engine.call('GET', path);
  expect(job.body.filename).toMatch(/\.tolva$/);
  const file = await engine.fetch(`/api/workspace-backup/download/${job.body.id}`);
  return new Uint8Array(await file.arrayBuffer());
}

/**
 * Returns the id under which the engine keeps the archive. `preview` and `restore` both need it.
 */
async function upload(engine: TestEngine, body: Uint8Array<ArrayBuffer>): Promise<string> {
  const answer = await engine.fetch(`/api/workspace-backup/upload`, { method: 'POST', body });
  return ((await answer.json()) as { id: string }).id;
}
const preview = (engine: TestEngine, id: string, used = password): Promise<ApiResponse> =>
  engine.call('POST', '/api/workspace-backup/preview', { id, password: used });
/**
 * The confirmation is a parameter so that a test can send a wrong one.
 */
const restore = (engine: TestEngine, id: string, confirmation = 'RESTORE') =>
  engine.call('POST', '/api/workspace-backup/restore', { id, confirmation });
const passkey = {
  label: 'Key',
  rpId: 'localhost',
  publicKey: '',
  counter: 0,
  transports: [],
  isBackedUp: false,
  createdAt: 0,
};
const textsIn = async (engine: TestEngine) => (await engine.messages()).map(({ text }) => text);

// Both engines begin with the same default bots, so the old one is changed until its bots, texts
// and files can be told from those of the new one.
it('restores a whole workspace on another engine and replaces the existing data', async () => {
  const old = await start();
  const { id: botId } = await old.mainBot();
  const w = workspaceIn(old);
  await old.send('A walrus sings');
  const texts = await old.waitUntilIdle().then((all) => all.map(({ text }) => text));
  changeNote(w, botId, { path: 'MEMORY.md', text: 'Likes tea.', actor: 'user' });
  const content = new TextEncoder().encode('figures');
  const file = await addFile(w, { name: 'a.csv', mime: 'text/csv', content, maxBytes: 1e6 });
  addSecret(w, { kind: 'secret', name: 'Key', value: 'sk-1', facts: { bots: [botId] } });
  addPasskey(w, 'of the old engine', passkey);
  // Without Otto, the rename below leaves two bots, Tolva and Ada, where a fresh engine has Tolva,
  // Mira and Otto.
  w.db.run("DELETE FROM bots WHERE record ->> '$.name' = 'Otto'");
  w.db.run("UPDATE bots SET record = json_set(record, '$.name', 'Ada') WHERE id <> ?", botId);
  const archive = await exportFrom(old);
  // Latin-1 turns each byte into one character, so the expression can search the binary archive
  // for text that was left readable.
  expect(Buffer.from(archive).toString('latin1')).not.toMatch(/walrus|sk-1|figures/);

  const engine = await start();
  // Each engine has a passkey of its own. After the restore only this one may be left, because
  // passkeys stay with the engine and do not travel in a backup.
  addPasskey(workspaceIn(engine), 'of this engine', passkey);
  await engine.send('Gone afterwards');
  await engine.waitUntilIdle();
  const id = await upload(engine, archive);
  expect((await preview(engine, id)).body).toMatchObject({
    savedAt: expect.any(Number),
    botNames: ['Tolva', 'Ada'],
    messages: texts.length,
    files: 1,
    here: { botNames: ['Tolva', 'Mira', 'Otto'], messages: 4, files: 0 },
  });
  // The preview has decrypted and checked everything by now, yet the old messages must still be
  // there.
  expect(await textsIn(engine)).toContain('Gone afterwards');
  expect((await restore(engine, id)).status).toBe(200);

  const restored = workspaceIn(engine);
  expect(await textsIn(engine)).toEqual(texts);
  // The id comes from the old engine, so this also shows that the bot has kept it.
  expect((await engine.call('GET', `/api/bots/${botId}/memory`)).body.text).toBe('Likes tea.');
  expect(readFileSync(restored.files.pathOf(file.id), 'utf8')).toBe('figures');
  // Comparing the decrypted value shows that the secret can still be opened on an engine that did
  // not encrypt it.
  const [secret] = listSecrets(restored, 'secret');
  expect(decryptSecret(restored, 'secret', secret?.id ?? '')).toBe('sk-1');
  expect(validPasskeys(restored).map(({ id }) => id)).toEqual(['of this engine']);
  // The term is the end of "walrus", so the search has to match inside a word of a restored
  // message.
  const found = await engine.call('GET', '/api/tolva-search?q=alrus&scope=messages');
  expect(found.body.totalReturned).toBeGreaterThan(0);
  // The restored workspace accepts new messages, also after a restart.
  await engine.send('And on');
  await engine.waitUntilIdle();
  // The restarted engine takes the place of the second one in the list, so that `afterEach`
  // removes the one that is running.
  engines[1] = await engine.restart();
  expect(await textsIn(engines[1])).toContain('And on');
});

// The first response waits for the archive for up to 20 s, so a small workspace needs no polling.
// That is why this test does not use `exportFrom`.
it('responds only when the archive of a small workspace is ready', async () => {
  const engine = await start();
  const path = '/api/workspace-backup/export-jobs/job';
  const { state, id } = (await engine.call('POST', path, { password })).body;
  expect(state).toBe('ready');
  expect((await engine.fetch(`/api/workspace-backup/download/${id}`)).status).toBe(200);
});

/**
 * Gives the number of rows by table name. A table name cannot be bound as a parameter, so it is
 * quoted inside the statement.
 */
const countRows = (db: Database) =>
  Object.fromEntries(
    listWorkspaceTables(db).map((name) => [
      name,
      db.first(`SELECT COUNT(*) AS count FROM "${name}"`),
    ]),
  );

// The archive is a stored file and not one that the current code has just written. It fails here
// when a change to the format or the tables makes existing backups unreadable.
it('restores a backup of the December 2026 release completely', async () => {
  const engine = await start();
  const path = join(import.meta.dirname, 'testing', 'backup-2026-12.tolva');
  const used = 'december roses 2026';
  const id = await upload(engine, new Uint8Array(readFileSync(path)));
  expect((await preview(engine, id, used)).body).toMatchObject({ bots: 2, messages: 18 });
  expect((await restore(engine, id)).status).toBe(200);

  const w = workspaceIn(engine);
  const bots = listBots(w);
  expect(bots.map(({ settings }) => settings.name)).toEqual(['Tolva', 'Juno']);
  const juno = bots[1]?.id ?? '';
  const [roses] = listThreads(w, juno, { state: 'open', limit: 9, text: 'Roses in winter' });
  const [question, answer, card] = await engine.messages(roses?.id);
  // Cyrillic letters and an emoji show that text outside ASCII survives the whole way.
  expect(question?.text).toBe('When do I cut them? Ёлка 🌹');
  expect(answer?.text).toBe('In **March**, when the forsythia blooms.');
  expect(card?.card).toMatchObject({ title: 'Remind you in March?', options: ['Yes', 'No'] });
  const file = findFileByPath(w, question?.attachments?.[0]?.path ?? '');
  expect(readFileSync(w.files.pathOf(file?.id ?? ''), 'utf8')).toBe('rose;cut\nwhite;march\n');
  const [secret] = listSecrets(w, 'secret');
  expect(decryptSecret(w, 'secret', secret?.id ?? '')).toBe('rain-4711');
  expect(readConfig(w).privacy).toMatchObject({ dailyCheckin: true });

  // The same archive is opened a second time beside the engine, to have its own rows for
  // comparison.
  const opened = mkdtempSync(join(engine.folder, 'opened-'));
  await readArchive(path, used, opened);
  await checkSnapshot(opened);
  const archive = new Database(join(opened, 'workspace.db'));
  const rows = countRows(archive);
  archive.close();
  // Comparing the counts of all workspace tables also reveals a table that the restore skipped and
  // that no check above looks at.
  expect(countRows(w.db)).toEqual(rows);
});

// On Windows, only administrators may create links.
const canLink = process.platform !== 'win32';
// The path decides between the two cases: a removed file gives ENOENT and is skipped, while any
// other error has to fail the job, since the file may still exist.
it.runIf(canLink)(
  'leaves out a file only if it is missing, and fails if one cannot be read',
  async () => {
    const engine = await start();
    const w = workspaceIn(engine);
    const content = Buffer.from('Tea');
    const file = { name: 'a.txt', mime: 'text/plain', content, maxBytes: 9 };
    const path = w.files.pathOf((await addFile(w, file)).id);
    rmSync(path);
    expect(await exportFrom(engine)).toHaveProperty('length');
    // A link that points to itself makes `stat` fail with ELOOP instead of ENOENT.
    symlinkSync(path, path);
    // A new job id is needed, because the first one would return the archive that is ready
    // already.
    const job = '/api/workspace-backup/export-jobs/second';
    await engine.call('POST', job, { password });
    await expect.poll(async () => (await engine.call('GET', job)).body.state).toBe('failed');
  },
);

// Each bad case must stop at its own step: the upload checks the magic bytes, the preview the
// password and the content, the restore the preview and the confirmation.
it('changes nothing for an invalid file, a wrong password or a missing confirmation', async () => {
  const engine = await start();
  await engine.send('Still here');
  const before = (await engine.waitUntilIdle()).map(({ text }) => text);
  const archive = await exportFrom(engine);
  const damagedArchive = archive.slice();
  // Flips one bit in the encrypted part. The last 16 bytes are the authentication tag, so 200
  // bytes from the end lies before it, and the header with the key hash stays intact.
  damagedArchive[damagedArchive.length - 200] = (damagedArchive.at(-200) ?? 0) ^ 1;
  for (const [file, used, code] of [
    [damagedArchive, password, 'damaged_backup'],
    [archive.slice(0, -500), password, 'damaged_backup'],
    [archive, 'another long password', 'wrong_password'],
  ] as const) {
    const id = await upload(engine, file as Uint8Array<ArrayBuffer>);
    expect((await preview(engine, id, used)).body.code).toBe(code);
    // A failed preview leaves the upload unopened, so the restore is refused even though the
    // upload exists.
    expect((await restore(engine, id)).body.code).toBe('not_previewed');
  }
  const address = '/api/workspace-backup/upload';
  const picture = await engine.fetch(address, { method: 'POST', body: 'PNG and more' });
  expect(await picture.json()).toMatchObject({ code: 'not_a_backup' });
  const id = await upload(engine, archive);
  await preview(engine, id);
  // The confirmation is compared by case: "restore" is not "RESTORE".
  expect((await restore(engine, id, 'restore')).body.code).toBe('not_confirmed');
  expect(await textsIn(engine)).toEqual(before);
});

// The message written after the export tells the two states apart: it is there as long as the old
// data is, and gone once the restore has succeeded.
it('keeps the old data if a restore fails midway', async () => {
  const engine = await start();
  const archive = await exportFrom(engine);
  await engine.send('Written later');
  const before = (await engine.waitUntilIdle()).map(({ text }) => text);
  const id = await upload(engine, archive);
  await preview(engine, id);
  // The trigger makes the first insert of a message fail, when the restore has already begun to
  // replace rows.
  engine.engine.db.exec(
    "CREATE TRIGGER breakOff BEFORE INSERT ON messages BEGIN SELECT RAISE(ABORT, 'broken'); END",
  );
  expect((await restore(engine, id)).status).toBe(500);
  engine.engine.db.exec('DROP TRIGGER breakOff');
  expect(await textsIn(engine)).toEqual(before);
  // The same id works again without a new preview, because the upload and its opened folder are
  // deleted only at the end of a successful restore.
  expect((await restore(engine, id)).status).toBe(200);
  expect(await textsIn(engine)).not.toContain('Written later');
});

it('a backup contains no data of another account', async () => {
  const engine = await start();
  const other = workspaceOf(engine.engine, findOrCreateAccount(engine.engine, 'ada@example.test'));
  // The text is 16 characters repeated 500 times, so 8000 bytes, which is more than a short value
  // that a single check could miss.
  const text = 'A walrus sings. '.repeat(500);
  changeNote(other, listBots(other)[0]?.id ?? '', { path: 'MEMORY.md', text, actor: 'user' });
  const folder = mkdtempSync(join(engine.folder, 'snapshot-'));
  await takeSnapshot(workspaceIn(engine), folder);
  // Searching the bytes of the file instead of its rows also finds text that is left in unused
  // pages of the SQLite database.
  const snapshot = readFileSync(join(folder, 'workspace.db'));
  expect(snapshot.includes('A walrus sings')).toBe(false);
});

// The pairing begins before the export and is polled after the restore. It must still wait,
// because only a person may confirm the code.
it('a restore does not pair a computer that waits for its code to be confirmed', async () => {
  const engine = await start();
  const { deviceCode } = startPairing(engine.engine, { label: 'Mac', appVersion: null });
  const id = await upload(engine, await exportFrom(engine));
  await preview(engine, id);
  expect((await restore(engine, id)).status).toBe(200);
  expect(pollPairing(engine.engine, deviceCode)).toBe('pending');
});

// Lists the tables that break the rule, so a failure shows their names. A new table needs an
// `accountId` that is required or part of the primary key, or a foreign key to `bots`.
it('every table in a backup belongs to an account or to a bot', async () => {
  const { db } = (await start()).engine;
  const isOwned = (table: string) =>
    db.first(
      `SELECT 1 FROM pragma_table_info(?) WHERE name = 'accountId' AND ("notnull" OR pk)
        UNION SELECT 1 FROM pragma_foreign_key_list(?) WHERE "table" = 'bots'`,
      table,
      table,
    );
  expect(listWorkspaceTables(db).filter((table) => !isOwned(table))).toEqual([]);
});

it('restores the data tables of a bot', async () => {
  const engine = await start();
  const w = workspaceIn(engine);
  const { id: botId } = await engine.mainBot();
  await runSql(w, botId, 'CREATE TABLE marks AS SELECT 1 AS n', 1);
  const archive = await exportFrom(engine);
  // Dropping the table after the export means that the last query can only succeed if the restore
  // has brought it back.
  await runSql(w, botId, 'DROP TABLE marks', 1);
  const id = await upload(engine, archive);
  await preview(engine, id);
  expect((await restore(engine, id)).status).toBe(200);
  expect(await runSql(w, botId, 'SELECT n FROM marks', 1)).toMatchObject({ rows: [[1]] });
});

// The backup is made at an awkward moment: one answer is half written, one message is queued, and
// one approved tool call waits to be carried out. Afterwards the queue goes on, while the
// interrupted answer and the approved call are only reported as cut off.
it('continues with queued messages after a restore, but does no approved work twice', async () => {
  const engine = await start();
  const w = workspaceIn(engine);
  const { id: botId, threadId } = await engine.mainBot();
  await engine.send('slow');
  await engine.send('thanks', { followUp: 'queue' });
  const begun = "SELECT 1 FROM turns WHERE partialText LIKE 'Good things%'";
  // The export must not begin before part of the answer is stored, or the backup would hold no
  // interrupted turn.
  await vi.waitFor(() => expect(w.db.first(begun)).toBeDefined());
  engine.engine.turns.breakpoint.set('Good things');
  const call = { id: 'c1', name: 'write_file', input: { name: 'a.txt', content: 'x' } };
  const card = { title: 'Write?', tool: 'write_file', requestId: newId(), ownCall: true };
  const { id } = addMessage(w, threadId, { role: 'bot', text: '', card, call });
  // Marks the card as allowed without running the tool, which leaves the approval in the backup
  // with no result.
  changeMessage(w, threadId, id, () => ({ card: { ...card, answered: 'Allow' } }));
  // The chat was summarised while the card was open.
  changeThread(w, threadId, { contextFrom: id });
  enqueue(w, { botId, threadId, text: '', requestId: card.requestId });
  const archive = await exportFrom(engine);

  const other = await start();
  const uploaded = await upload(other, archive);
  await preview(other, uploaded);
  expect((await restore(other, uploaded)).status).toBe(200);
  const messages = await other.waitUntilIdle();
  // A tool message is represented by its output and any other by its text, so one list shows the
  // order of both.
  const texts = messages.map(({ text, tool }) => tool?.output ?? text);
  // Starts at "slow" so that messages from before this test's own do not matter. The empty text is
  // the card, which has no words of its own.
  expect(texts.slice(texts.indexOf('slow'))).toEqual([
    'slow',
    '',
    expect.stringContaining('This was cut off before its result came'),
    expect.stringMatching(/^Good things take a moment/),
    expect.stringContaining('The backup was made while the bot was working.'),
    'thanks',
    expect.stringContaining('You are welcome'),
  ]);
  // With no row in `files`, the approved `write_file` has not run on the second engine.
  expect(other.engine.db.all('SELECT name FROM files')).toEqual([]);
});

// An interrupted tool call leaves a turn that still names its call. The check of a backup has to
// accept that state as it is.
it('opens a backup that was made after a tool call was stopped', async () => {
  const engine = await start();
  const [model, service] = await Promise.all([TestModel.start(), NotesService.start()]);
  await engine.connectModel(model);
  const { id, threadId } = await engine.mainBot();
  await engine.call('PATCH', `/api/bots/${id}`, { approvalMode: 'full' });
  const server = { name: 'notes', type: 'http', url: service.url };
  await engine.call('POST', '/api/mcp/servers', server);
  await engine.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
  // The promise never settles, so the tool call hangs until the bot is interrupted.
  Object.defineProperty(service.notes, 'isSlow', { get: () => new Promise(() => {}) });
  model.replies = [{ calls: [toolCall('mcp__notes__add_note', { text: 'Milk' })] }];
  await engine.send('Note milk');
  const isCalling = () => engine.engine.db.first('SELECT 1 FROM turns WHERE call IS NOT NULL');
  await expect.poll(isCalling).toBeTruthy();
  await engine.call('POST', `/api/bots/${id}/interrupt`, { threadId });
  await engine.waitUntilIdle();
  // The premise of the test: the stopped turn has kept its call, and the export below contains it.
  expect(isCalling()).toBeTruthy();

  const uploaded = await upload(engine, await exportFrom(engine));
  // An empty `corrections` means that the check found nothing in the backup that it had to change.
  expect(await preview(engine, uploaded)).toMatchObject({ status: 200, body: { corrections: [] } });
  await Promise.all([model.stop(), service.stop()]);
});

// The webhook may have been handled on the old engine after the backup was made, so a restored run
// is marked as failed and not started.
it('does not start what waited for a free slot, because it may have been done since', async () => {
  const engine = await start();
  // With a single slot, the long answer occupies it and the run of the webhook is still waiting
  // when the archive is written.
  engine.engine.limits.set('local', { maxRunningTurns: 1 });
  await engine.send('long');
  const { id: botId } = await engine.mainBot();
  const hook = { name: 'Orders', prompt: 'table', botId, enabled: true };
  const created = await engine.call<{ webhook: { id: string } }>('POST', '/api/webhooks', hook);
  await engine.call('POST', `/api/webhooks/${created.body.webhook.id}/test`, {});
  const archive = await exportFrom(engine);

  const other = await start();
  const uploaded = await upload(other, archive);
  await preview(other, uploaded);
  expect((await restore(other, uploaded)).status).toBe(200);
  expect((await other.call('GET', '/api/routines')).body.runs).toMatchObject([
    { status: 'failed', error: 'The backup was made during this run.' },
  ]);
});
