/*
 * Checks that damaged data of one account stops neither the engine nor the work of other accounts.
 * Some tests call `guardRow` directly with a failing step, while others write broken rows into the
 * database and let the engine come across them. They then compare what was paused, what the owner
 * was told and what still ran. A fresh engine and a spy on the error log are shared through
 * `tolva` and `log`, and `db` looks up the engine at each call because a restart replaces it.
 */
import { afterEach, beforeEach, expect, type MockInstance, test, vi } from 'vitest';
import { pollTriggers } from '../../bot/routineRuns/watchApps';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { Guest } from '../../sharing/testSharing';
import { TestEngine } from '../../testEngine';
import { guardRow } from './guardRow';

let tolva: TestEngine;
let log: MockInstance;
beforeEach(async () => {
  // Silences the expected errors and records them for `logged`. It is set before the start so that
  // errors during the start are caught too.
  log = vi.spyOn(console, 'error').mockImplementation(() => {});
  tolva = await TestEngine.start();
  tolva.awayFromMidnight('UTC');
});
afterEach(() => {
  log.mockRestore();
  return tolva.remove();
});

const HOUR = 3600_000;
const db = () => tolva.engine.db;
/**
 * Waits in real time, which the clock of the engine does not shorten. A repeated attempt gets the
 * chance to show up as a second report.
 */
const waitForChecks = () => new Promise((resolve) => setTimeout(resolve, 2500));
const reportsTo = (accountId: string) =>
  db()
    .all<{ text: string }>(
      `SELECT record ->> '$.text' AS text FROM messages
        WHERE accountId = ? AND record ->> '$.incident' IS NOT NULL`,
      accountId,
    )
    .map(({ text }) => text);
const logged = (accountId: string) =>
  log.mock.calls.filter(([text]) => String(text).includes(accountId));

const cannotRead = 'Some of your data cannot be read, so I left it out.';
const isPaused = (name: string) =>
  `**${name}** could not be started, so it is now paused under “Automations”.`;

async function plan(who: Pick<Guest, 'call'>, botId = '') {
  // Counted from now, the first hour ends within the `HOUR + 1000` by which the test advances the
  // clock, and the second does not. So one run is expected.
  const schedule = { type: 'interval', everyMinutes: 60, anchorAt: tolva.engine.clock.now() };
  const fields = { name: 'Hourly', prompt: 'table', botId, enabled: true, schedule };
  const { body } = await who.call<{ routine: { id: string } }>('POST', '/api/routines', fields);
  return body.routine.id;
}

test('a damaged routine is paused, and the routines of other people run', async () => {
  const other = await tolva.mainBot();
  // The values cover an unknown time zone, intervals that are tiny or negative, JSON that is null
  // or cut off, and a bot of another account.
  const damages = [
    ['timeZone', 'Nowhere/Nope'],
    ['schedule', '{"type":"interval","everyMinutes":1e-9,"anchorAt":0}'],
    ['schedule', '{"type":"interval","everyMinutes":-5,"anchorAt":0}'],
    ['schedule', '{"type":"cron","expression":"0 9 * * *","timeZone":"Nowhere/Nope"}'],
    ['schedule', 'null'],
    ['schedule', '{"type":'],
    ['botId', other.id],
  ] as const;
  const damaged = [];
  for (const [index, [column, value]] of damages.entries()) {
    // Each damage gets an account of its own, so that its report and its log entry can be counted
    // separately.
    const guest = new Guest(tolva, `guest${index}@example.test`);
    const id = await plan(guest, (await guest.bots())[0]?.id);
    // The value goes straight into the table, past the API. The column is part of the SQL because
    // a placeholder can only stand for a value.
    db().run(`UPDATE routines SET "${column}" = ? WHERE id = ?`, value, id);
    damaged.push({ guest, id });
  }
  await plan(tolva, other.id);
  tolva.engine.clock.advance(HOUR + 1000);
  const listRuns = async () => (await tolva.call('GET', '/api/routines')).body.runs;
  // The healthy routine was planned last, so its run shows that the damaged ones before it did not
  // end the round.
  await expect.poll(listRuns).toMatchObject([{ status: 'completed' }]);
  await waitForChecks();
  for (const { guest, id } of damaged) {
    const { status, body } = await guest.call('GET', '/api/routines');
    expect([status, body]).toMatchObject([200, { routines: [{ id, enabled: false }], runs: [] }]);
    expect(reportsTo(guest.accountId)).toEqual([isPaused('Hourly')]);
    // A single entry after the wait shows that the paused routine was not tried again.
    expect(logged(guest.accountId)).toHaveLength(1);
  }
});

test('a full disk pauses nothing', () => {
  const pause = vi.fn();
  // A full disk says nothing about the row itself, so the error must reach the caller, with no
  // pause and no report.
  const fail = () => {
    throw Object.assign(new Error('full'), { code: 'SQLITE_FULL' });
  };
  const row = { accountId: LOOPBACK_ACCOUNT };
  expect(() => guardRow(tolva.engine, row, fail, pause)).toThrow('full');
  expect(pause).not.toHaveBeenCalled();
  expect(reportsTo(LOOPBACK_ACCOUNT)).toEqual([]);
});

test('a trigger is paused only if a system error lasts, and others go on meanwhile', async () => {
  const pause = vi.fn();
  const automation = { id: 'mail', name: 'Letters' };
  // With a code, the start fails with that system error. Without one, it succeeds.
  const tryToStart = (code?: string) => {
    const start = async () => {
      if (code) throw Object.assign(new Error(code), { code });
      return 'started';
    };
    return guardRow(tolva.engine, { accountId: LOOPBACK_ACCOUNT, automation }, start, pause);
  };
  const wait = (minutes: number) => tolva.engine.clock.advance(minutes * 60_000);
  // A success must end the count. The failures come at minutes 0, 9, 9 and 18, so a span measured
  // from the very first would reach 18 minutes, more than the 11 that lead to a pause below.
  for (const code of ['EMFILE', 'EBUSY']) {
    expect(await tryToStart(code)).toBeUndefined();
    wait(9);
    expect(await tryToStart(code)).toBeUndefined();
    expect(await tryToStart()).toBe('started');
  }
  expect(pause).not.toHaveBeenCalled();
  expect(reportsTo(LOOPBACK_ACCOUNT)).toEqual([]);
  await tryToStart('ENOENT');
  // No success lies between these two failures, so the error counts as lasting.
  wait(11);
  await tryToStart('ENOENT');
  expect(pause).toHaveBeenCalledOnce();
  expect(reportsTo(LOOPBACK_ACCOUNT)).toEqual([isPaused('Letters')]);
});

test('a damaged trigger is paused, and the triggers of other people are polled', async () => {
  const { id: botId } = await tolva.mainBot();
  const guest = new Guest(tolva, 'ada@example.test');
  const add = (id: string, account: string, record: string) =>
    db().run(
      'INSERT INTO appTriggers (id, accountId, botId, isEnabled, record) VALUES (?, ?, ?, 1, ?)',
      ...[id, account, botId, record],
    );
  const source = '"app":"email","event":"new_email","problem":""';
  // The bot belongs to the main account and the trigger to the guest. The record itself is
  // readable, so the report can give the name.
  add('foreignBot', guest.accountId, `{"name":"Mail",${source}}`);
  add('unreadable', guest.accountId, '{"name":');
  add('working', LOOPBACK_ACCOUNT, `{"name":"Letters",${source}}`);
  // Runs once per character, so twice. The second round would repeat the reports if the damaged
  // triggers were still enabled.
  for (const _ of 'ab') await pollTriggers(tolva.engine);
  // `instr` returns the position of the text, or 0 without a match. A positive number shows that
  // the poll has left its message in the record.
  const triggers = db().all(
    'SELECT id, isEnabled, instr(record, ?) AS isPolled FROM appTriggers',
    'Connect this app first.',
  );
  expect(triggers).toMatchObject([
    { id: 'foreignBot', isEnabled: 0 },
    { id: 'unreadable', isEnabled: 0 },
    { id: 'working', isEnabled: 1, isPolled: expect.toSatisfy((at: number) => at > 0) },
  ]);
  // The name of the second trigger cannot be read, so its report is the general one.
  expect(reportsTo(guest.accountId)).toEqual([isPaused('Mail'), cannotRead]);
});

test('a request to a service expires without its message, and others expire too', async () => {
  const ask = async () => {
    const { id: botId } = await tolva.mainBot();
    const request = { serviceName: 'Notes', serviceId: 'notes', endpointId: 'create_page' };
    const url = 'https://api.notes.example/pages';
    const playedAt = 'http://127.0.0.1:9';
    await tolva.call('POST', '/__control', {
      do: 'ask-for-change',
      botId,
      ...request,
      url,
      playedAt,
    });
    // The request must be stored before the query, which picks the newest one.
    await tolva.waitUntilIdle();
    return db().first<{ messageId: string }>(
      "SELECT messageId FROM requests WHERE kind = 'mutation' ORDER BY rowid DESC",
    )?.messageId as string;
  };
  // The calls run one after the other, so each gets its own id. The third request stays intact and
  // needs no name here.
  const [missing, damaged] = [await ask(), await ask(), await ask()];
  db().run('DELETE FROM messages WHERE id = ?', missing as string);
  db().run("UPDATE messages SET record = 'null' WHERE id = ?", damaged as string);
  tolva.engine.clock.advance(HOUR);
  const count = (sql: string) =>
    db().first<{ count: number }>(`SELECT COUNT(*) AS count FROM ${sql}`);
  // All three must expire, including the one whose message is gone and the one whose message is
  // null.
  await expect.poll(() => count("mutations WHERE state = 'expired'")).toEqual({ count: 3 });
  expect(count("requests WHERE state = 'open'")).toEqual({ count: 0 });
});

test('the engine starts with damaged data of one account, and works for the others', async () => {
  const guest = new Guest(tolva, 'ada@example.test');
  const [main, second] = (await guest.bots()) as [{ id: string; threadId: string }, { id: string }];
  // Gives the healthy account some work before the restart. The notice about the restart is
  // expected in its chat below.
  await tolva.send('slow');
  const own = [guest.accountId, main.id, main.threadId];
  // Builds one placeholder per value, so the values must match the listed columns in number and
  // order.
  const insert = (table: string, columns: string, ...values: (string | number)[]) =>
    db().run(
      `INSERT INTO ${table} (${columns}) VALUES (${values.map(() => '?').join(', ')})`,
      ...values,
    );
  const place = 'accountId, botId, threadId';
  insert('turns', `id, ${place}, state, startedAt, call`, 'turn', ...own, 'running', 5, '{"name":');
  // This entry waits for the request `gone`, which in turn names a message that does not exist.
  insert('queue', `id, ${place}, state, text, requestId`, 'next', ...own, 'waiting', '', 'gone');
  insert(
    'requests',
    `id, messageId, ${place}, kind, state`,
    'gone',
    'gone',
    ...own,
    'widget',
    'open',
  );
  const runs = 'id, accountId, routineId, scheduledFor, record';
  insert('runs', runs, 'run', guest.accountId, 'routine', 5, '{"status":"running"}');
  insert('limits', 'accountId, record', guest.accountId, '{"maxBots":');
  const mutations = 'id, accountId, threadId, state, createdAt, expiresAt, record';
  const sent = ['change', guest.accountId, main.threadId, 'in_flight', 5, 5, '{"url":'];
  insert('mutations', mutations, ...sent);
  const fact = '- Anna eats no nuts.';
  // A JavaScript date ends at 8.64e15 ms, so 9e15 cannot be turned into a valid one.
  insert('notes', 'botId, path, text, modifiedAt', main.id, 'memory/food.md', fact, 9e15);
  const changes = 'id, botId, path, at, actor, after';
  insert('noteChanges', changes, 'note', main.id, 'memory/food.md', 9e15, 'bot', fact);
  const invites = 'id, ownerId, botId, token, code, status, createdAt, record';
  insert('botInvites', invites, 'lent', guest.accountId, main.id, 'a', 'b', 'active', 5, '{}');
  const grants = 'id, inviteId, guestId, botId, claimId, status, setBy, takenAt, record';
  // The grant names a bot that does not exist, and the request below hangs on it with a record
  // that is null.
  const grant = ['lent', 'lent', LOOPBACK_ACCOUNT, 'gone', 'c', 'revoked', 'guest', 5, '{}'];
  insert('grants', grants, ...grant);
  insert('lentRequests', 'id, grantId, record', 'lent', 'lent', 'null');
  const listings = 'id, slug, ownerId, botId, createdAt, record';
  insert('listings', listings, 'shown', 'shown', guest.accountId, second.id, 5, 'null');
  const asked = 'id, listingId, accountId, status, createdAt, message';
  insert('listingRequests', asked, 'asks', 'shown', LOOPBACK_ACCOUNT, 'pending', 5, '');
  db().run("UPDATE threads SET record = '{' WHERE botId = ?", second.id);

  // The variable must take the new engine, since `db` and the cleanup after the test both use it.
  tolva = await tolva.restart();
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toMatch(/Tolva was restarted/);
  expect((await tolva.ask('table')).text).toContain('|');
  // Many rows are damaged, but the owner gets a single report.
  expect(reportsTo(guest.accountId)).toEqual([cannotRead]);
  // The account limits only the turns. Runs, mutations and lent requests are looked up across all
  // accounts.
  const unfinished = `SELECT id FROM turns WHERE accountId = ?1 AND state = 'running'
    UNION SELECT id FROM runs WHERE record ->> '$.status' = 'running'
    UNION SELECT id FROM mutations WHERE state = 'in_flight' UNION SELECT id FROM lentRequests`;
  expect(db().all(unfinished, guest.accountId)).toEqual([]);
  // A second start must not repeat the report.
  tolva = await tolva.restart();
  expect(reportsTo(guest.accountId)).toEqual([cannotRead]);
});
