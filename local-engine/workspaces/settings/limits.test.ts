/*
 * Tests the limits through the HTTP interface of a real test engine. Limits are read when the
 * engine starts, so the tests that rely on a limit save it, restart the engine and only then try
 * to exceed it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';

/**
 * `restart` returns the engine to use from then on. Tests must assign it here, because the helpers
 * below and the cleanup read this variable at the time of the call.
 */
let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const limit = (change: object) => tolva.call('PATCH', '/api/tolva-limits', change);
const create = (name: string) => tolva.call('POST', '/api/bots', { name });

test('applies changed limits after a restart', async () => {
  // Only stored limits are returned, so a new account shows an empty object and not the defaults.
  expect((await tolva.call('GET', '/api/tolva-limits')).body).toEqual({ limits: {} });
  expect((await limit({ maxBots: 4 })).body).toEqual({ limits: { maxBots: 4 } });
  // The account starts with three bots. These two make five, although the saved limit is 4,
  // because the running engine still uses the limits it loaded at its start.
  expect((await create('Four')).status).toBe(201);
  expect((await create('Five')).status).toBe(201);

  tolva = await tolva.restart();
  const full = { status: 409, body: { code: 'too_many_bots' } };
  expect(await create('Six')).toMatchObject(full);
  const { id } = await tolva.mainBot();
  expect(await tolva.call('POST', `/api/bots/${id}/duplicate`, {})).toMatchObject(full);
});

test('archived bots can be excluded from the limit of bots', async () => {
  // The three initial bots fill this limit exactly. Hiding one leaves two that count, so a new bot
  // fits as the third, and showing the hidden one again would make four.
  await limit({ maxBots: 3, excludeArchivedBots: true });
  tolva = await tolva.restart();
  const bots = (await tolva.call<{ bots: { id: string }[] }>('GET', '/api/bots')).body.bots;
  const path = `/api/bots/${bots[1]?.id}`;
  await tolva.call('PATCH', path, { hidden: true });
  expect((await create('In its place')).status).toBe(201);
  expect((await tolva.call('PATCH', path, { hidden: false })).status).toBe(409);
});

test('limits the size of each file and of all files together, including those in rooms', async () => {
  const upload = async (megabytes: number, home = '') => {
    const body = new Uint8Array(megabytes * 1024 * 1024);
    const answer = await tolva.fetch(`/api${home}/files?name=a`, { method: 'POST', body });
    return { status: answer.status, code: ((await answer.json()) as { code?: string }).code };
  };
  await limit({ maxFileSizeMb: 2, fileStorageGb: 1 });
  tolva = await tolva.restart();
  // A file of exactly the permitted size is accepted.
  expect(await upload(2)).toMatchObject({ status: 201 });
  expect(await upload(3)).toEqual({ status: 413, code: 'file_too_large' });
  const { room } = (await tolva.call<{ room: { id: string } }>('POST', '/api/rooms', {})).body;
  expect(await upload(3, `/rooms/${room.id}`)).toEqual({ status: 413, code: 'file_too_large' });
  // Makes the stored file count as 1 GB less 1 MB without uploading that much. Another 2 MB would
  // then exceed the limit, 1 MB fills it exactly and is accepted, and the next 1 MB is refused.
  tolva.engine.db.run('UPDATE files SET bytes = ?', 1024 ** 3 - 1024 ** 2);
  expect(await upload(2)).toEqual({ status: 507, code: 'storage_full' });
  expect(await upload(1)).toMatchObject({ status: 201 });
  expect(await upload(1)).toEqual({ status: 507, code: 'storage_full' });
});

test('a turn over the limit of running turns waits in the queue', async () => {
  await limit({ maxRunningTurns: 1 });
  tolva = await tolva.restart();
  const { id, threadId } = await tolva.mainBot();
  const thread = await tolva.call<{ task: { threadId: string } }>('POST', `/api/bots/${id}/tasks`);
  const other = thread.body.task.threadId;
  // This turn takes the only place and keeps it until the interrupt below, so the turn in the
  // other thread has to wait.
  await tolva.send('long');
  await tolva.send('table', { threadId: other });
  // Gives the second turn time in which it would have started if the limit did not hold it back.
  // The thread must still contain a single message afterwards.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(await tolva.messages(other)).toHaveLength(1);
  await tolva.call('POST', `/api/bots/${id}/interrupt`, { threadId });
  expect((await tolva.waitUntilIdle(other)).at(-1)?.reasoning).toMatch(
    /^Others are working right now \(1\)/,
  );

  // Only one turn may run at a time. A bot that waits for the answer of another bot does not
  // count, so the other bot can work.
  expect((await tolva.ask('team')).text).toMatch(/the old orchard/);
});

// Each case breaks another rule: a count below 1, a count that is not whole, and a flag that is
// not true or false. The error must name the field.
test.each([
  [{ maxBots: 0 }, 'maxBots'],
  [{ maxSections: 2.5 }, 'maxSections'],
  [{ excludeArchivedBots: 'yes' }, 'excludeArchivedBots'],
])('rejects the limits %o', async (change, field) => {
  expect(await limit(change)).toMatchObject({ status: 400, body: { field } });
});
