/*
 * Checks against a running engine that routines survive broken schedules, that undoing a card
 * restores them, and that two queries use an index. The tests share one engine and its database,
 * so they look up their routines by id and clean up where a leftover would disturb a later case.
 * Requests go through the HTTP API, while broken data is written straight to the database.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { saveTimeZone } from '../../base/texts/timeZone';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { applyCardChange, revertCardChange } from '../threads/cardChanges';
import { archiveEarlierRuns, findRunOfThread } from './routines';

let tolva: TestEngine;
beforeAll(async () => {
  tolva = await TestEngine.start();
});
afterAll(() => tolva.remove());

interface Told {
  id: string;
  botId: string;
  schedule: object;
  enabled: boolean;
  nextRunAt: number | null;
}
const list = async () =>
  (await tolva.call<{ routines: Told[] }>('GET', '/api/routines')).body.routines;

// None of these schedules has a run ahead. Four break the rules of readSchedule; the one with the
// time 5 passes them, but lies in the past.
test.each([
  { type: 'interval', everyMinutes: 1e-9, anchorAt: 5 },
  { type: 'once', at: 9e15 },
  { type: 'once', at: 5 },
  { type: 'cron', expression: '0 9 * * *', timeZone: 'Nowhere/Nope' },
  { type: 'daily', time: 5 },
])('a stored routine with the schedule %j can be listed, copied and restored', async (broken) => {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const { id: botId } = await tolva.mainBot();
  const schedule = { type: 'daily', time: '09:00' };
  const fields = { name: 'Tea', prompt: 'Brew tea', botId, schedule };
  const { body } = await tolva.call<{ routine: Told }>('POST', '/api/routines', fields);
  const { id } = body.routine;
  const sql = 'UPDATE routines SET schedule = ?, nextRunAt = 9e15 WHERE id = ?';
  // Writing to the table skips readSchedule, which would refuse most of these values. The time
  // 9e15 is beyond what a date can hold, so parseRoutine must turn it into null.
  tolva.engine.db.run(sql, JSON.stringify(broken), id);
  const stored = async () => (await list()).find((one) => one.id === id);
  expect(await stored()).toMatchObject({ schedule: { type: broken.type }, nextRunAt: null });

  const copied = await tolva.call<{ bot: { id: string } }>('POST', `/api/bots/${botId}/duplicate`);
  expect(copied.status).toBe(201);
  const isCopy = (one: Told) => one.botId === copied.body.bot.id;
  expect((await list()).filter(isCopy)).toMatchObject([{ name: 'Tea', enabled: false }]);

  const change = { title: '', routineRequest: { ...fields, routineId: id, isRemoved: true } };
  // The result of applyCardChange is merged into the card because revertCardChange needs it to
  // restore the earlier state.
  const removed = { ...change, ...applyCardChange(w, botId, change) };
  expect(await stored()).toBeUndefined();
  revertCardChange(w, removed);
  const paused = { enabled: false, nextRunAt: null };
  expect(await stored()).toMatchObject(paused);

  const edit = { title: '', routineRequest: { ...fields, routineId: id } };
  const edited = { ...edit, ...applyCardChange(w, botId, edit) };
  expect(await stored()).toMatchObject({ schedule, enabled: true });
  // Undoing the edit brings the broken schedule back, so the routine must be paused again although
  // the edit had enabled it.
  revertCardChange(w, edited);
  expect(await stored()).toMatchObject(paused);

  const path = `/api/routines/${id}`;
  // Enabling alone is refused while the stored schedule has no run ahead. Sending a usable
  // schedule along makes it succeed.
  expect((await tolva.call('PATCH', path, { enabled: true })).status).toBe(400);
  expect((await tolva.call('PATCH', path, { enabled: true, schedule })).status).toBe(200);
  // A routine left on this bot would be copied along when a later case duplicates it, and the
  // check above expects exactly one copy.
  await tolva.call('DELETE', path);
});

test('undoing a change gives a routine its time zone back', async () => {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const { id: botId } = await tolva.mainBot();
  const fields = { name: 'Tea', prompt: 'Brew', botId, schedule: { type: 'daily', time: '09:00' } };
  const { body } = await tolva.call('POST', '/api/routines', fields, {
    'x-tolva-time-zone': 'Asia/Tokyo',
  });
  const planned = body.routine as Told;
  saveTimeZone(w, 'America/Lima');
  // Both cards move the plan: removal leaves no routine, and the edit sets the schedule anew in
  // the zone of the person. 09:00 is 00:00 UTC in Tokyo but 14:00 UTC in Lima, so a revert that
  // lost the zone would show in nextRunAt.
  for (const isRemoved of [true, false]) {
    const card = { title: '', routineRequest: { ...fields, routineId: planned.id, isRemoved } };
    const applied = { ...card, ...applyCardChange(w, botId, card) };
    const find = async () => (await list()).find(({ id }) => id === planned.id);
    expect((await find())?.nextRunAt).not.toBe(planned.nextRunAt);
    revertCardChange(w, applied);
    expect(await find()).toMatchObject({ timeZone: 'Asia/Tokyo', nextRunAt: planned.nextRunAt });
  }
});

test.each([
  ['archives earlier runs without reading all chats', 'run', archiveEarlierRuns, 'threads'],
  ['finds the run of a thread without reading all runs', 'first', findRunOfThread, 'runs'],
] as const)('%s', (_, method, work, table) => {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const query = vi.spyOn(w.db, method);
  // No row needs to match, since only the SQL text and its values are picked up from the spy.
  work(w, 'any');
  const [sql = '', ...values] = query.mock.calls[0] ?? [];
  const plan = w.db.all<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, ...values);
  const steps = plan.map(({ detail }) => detail);
  // SQLite reports SCAN for a full read. A search by accountId alone does not match either,
  // because the bracket must open with id or threadId.
  expect(steps).toContainEqual(
    expect.stringMatching(new RegExp(`^SEARCH ${table} .*\\((id|threadId)=\\?\\)`)),
  );
});
