/*
 * Tests the schedule of routines from their creation to the end of their runs, mostly through the
 * HTTP interface. A test creates a routine with create, moves time forward and then reads the runs
 * and the next planned time with runs and plan. Time moves either with the engine's clock or by
 * replacing Date.now, where the clock has to jump under a running check. The prompt decides how a
 * run goes: “table” simply finishes, “ask” waits for approval and “question” waits for a written
 * answer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TestEngine } from '../../testEngine';
import type { Run } from '../../workspaces/routines/routines';
import { createRoutineCheck } from './routineScheduler';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
  tolva.awayFromMidnight('UTC');
});
afterEach(() => tolva.remove());

const HOUR = 3600_000;
const DAY = 24 * HOUR;
const runs = async () => (await tolva.call<{ runs: Run[] }>('GET', '/api/routines')).body.runs;

interface Planned {
  nextRunAt: number;
  schedule: object;
}
/**
 * Returns just the first routine, so a test with several must create the one it wants to look at
 * first.
 */
const plan = async () =>
  (await tolva.call<{ routines: Planned[] }>('GET', '/api/routines')).body.routines[0] as Planned;

/**
 * The status and the whole answer are returned besides the routine, because a refused schedule has
 * no routine and its test reads the other two.
 */
async function create(prompt: string, schedule: object) {
  const { id: botId } = await tolva.mainBot();
  const body = { name: 'Daily', prompt, botId, enabled: true, schedule };
  const { status, body: answer } = await tolva.call('POST', '/api/routines', body);
  return { status, answer, routine: answer.routine as { id: string; nextRunAt: number } };
}
const nightly = { type: 'cron', expression: '0 3 * * *', timeZone: 'UTC' };

test('a run works in its own thread, and reports its status to every page', async () => {
  const { routine } = await create('table', nightly);
  // The stream is opened before the run starts, as otherwise the “queued” status could be missed.
  const stream = await tolva.stream();
  const started = await tolva.call('POST', `/api/routines/${routine.id}/run`, {});
  expect(started.body.run).toMatchObject({ status: 'queued', routineName: 'Daily' });
  const ended = (await stream.next(({ run }) => run?.status === 'completed')).run;
  // Frames about other things have no run, and the empty list makes flatMap drop them.
  const runStatuses = stream.frames.flatMap(({ run }) => run?.status ?? []);
  expect(runStatuses).toEqual(['queued', 'running', 'completed']);
  expect(ended?.output).toBe((await tolva.messages(ended?.threadId)).at(-1)?.text);
  stream.close();
});

// The words that ask for a reminder are removed in English and Russian, and the rest is the
// subject. In the last case nothing would be left, so the whole prompt is kept.
test.each([
  ['Remind me to plan a page', 'plan a page'],
  ['Напоминай мне полить цветы', 'полить цветы'],
  ['Напомни мне об уроке', 'уроке'],
  ['Can you remind me that my tea is ready', 'my tea is ready'],
  ['Remind me: my tea is ready', 'my tea is ready'],
  ['Remind me', 'Remind me'],
])('the reminder “%s” names its subject', async (prompt, subject) => {
  const { routine } = await create(prompt, nightly);
  const stream = await tolva.stream();
  await tolva.call('POST', `/api/routines/${routine.id}/run`, {});
  const ended = (await stream.next(({ run }) => run?.status === 'completed')).run;
  expect(ended?.output).toBe(`Your reminder: **${subject}**`);
  stream.close();
});

test('a scheduled run starts when it is due, and waits for approval where it is needed', async () => {
  const { routine } = await create('ask', nightly);
  const untilNextRun = routine.nextRunAt - tolva.engine.clock.now();
  await tolva.call('POST', '/__control', { do: 'advance', ms: untilNextRun + 1000 });
  await expect.poll(runs).toMatchObject([{ status: 'waiting' }]);
  const [run] = await runs();
  // The run keeps the time for which it was planned, although the clock was moved one second
  // further.
  expect(run?.scheduledFor).toBe(routine.nextRunAt);
  const threadId = run?.threadId ?? '';
  const requestId = (await tolva.messages(threadId)).at(-1)?.card?.requestId;
  // A refusal is an answer too, so the run goes on and completes instead of failing.
  const no = { requestId, behavior: 'deny' };
  expect((await tolva.call('POST', `/api/threads/${threadId}/respond`, no)).status).toBe(200);
  await expect.poll(runs).toMatchObject([{ status: 'completed' }]);
});

test('a run that waits for approval asks only once, and later runs are left out', async () => {
  const { routine } = await create('ask', nightly);
  tolva.engine.clock.advance(routine.nextRunAt - tolva.engine.clock.now());
  await expect.poll(runs).toMatchObject([{ status: 'waiting' }]);
  const [{ threadId = '', attention } = {} as Run] = await runs();
  expect(attention).toMatch(/^I can send you a summary/);
  // The next night falls due while the first run still waits for approval. That run is not
  // started, but counted in leftOut.
  tolva.engine.clock.advance(DAY);
  tolva = await tolva.restart();
  // Waits until the restarted engine has planned a time in the future. Before that, the skipped
  // night may not have been counted yet.
  await expect.poll(async () => (await plan()).nextRunAt > tolva.engine.clock.now()).toBe(true);
  expect(await runs()).toMatchObject([
    { status: 'waiting', leftOut: 1, attention: `${attention}\n\nRuns skipped since then: 1.` },
  ]);
  const russian = { 'accept-language': 'ru' };
  const inRussian = await tolva.call<{ runs: Run[] }>('GET', '/api/routines', undefined, russian);
  expect(inRussian.body.runs[0]?.attention).toMatch(/Пропущено запусков с тех пор: 1\.$/);
  expect((await tolva.call('GET', '/api/routines')).body.routines).toHaveLength(1);
  // The match requires exactly one row, so the skipped run has not asked a second time.
  const { body } = await tolva.call<{ rows: { origin: object }[] }>('GET', '/api/inbox');
  expect(body.rows).toMatchObject([{ origin: { threadId }, tab: 'inbox' }]);

  const requestId = (await tolva.messages(threadId)).at(-1)?.card?.requestId;
  const stream = await tolva.stream();
  await tolva.call('POST', `/api/threads/${threadId}/respond`, { requestId, behavior: 'allow' });
  const end = await stream.next(({ run }) => run?.status === 'completed');
  // The same run continues after the approval, so it goes straight to “running” and is not queued
  // again.
  expect(stream.frames.flatMap(({ run }) => run?.status ?? [])).toEqual(['running', 'completed']);
  expect(end.run?.attention).toBeUndefined();
  stream.close();
});

test('a run that asks a question ends after the user has written the answer', async () => {
  const { routine } = await create('question', nightly);
  await tolva.call('POST', `/api/routines/${routine.id}/run`, {});
  await expect.poll(runs).toMatchObject([{ status: 'waiting' }]);
  const [{ threadId } = {} as Run] = await runs();
  await tolva.send('On Sunday', { threadId });
  await expect
    .poll(runs)
    .toMatchObject([{ status: 'completed', output: expect.stringMatching(/On Sunday/) }]);
});

test('after three days of sleep each routine runs once or is marked as missed', async () => {
  const clock = tolva.engine.clock;
  const minutes = (count: number) => ({
    type: 'interval',
    everyMinutes: count,
    anchorAt: clock.now(),
  });
  // These hours place the last daily run shortly before and long before the clock's new time. If
  // the test starts at 12:30, early is 11 and its last run is an hour and a half late. Late is 13,
  // and its last run was due 23 and a half hours ago.
  const early = new Date(clock.now() + 3 * DAY - HOUR).getUTCHours();
  const late = new Date(clock.now() + 3 * DAY + HOUR).getUTCHours();
  const daily = (hour: number) => ({ ...nightly, expression: `0 ${hour} * * *` });
  const slots = [
    (await create('table', minutes(15))).routine,
    (await create('table', daily(early))).routine,
    (await create('table', { type: 'once', at: clock.now() + HOUR })).routine,
    (await create('table', daily(late))).routine,
  ];
  clock.advance(3 * DAY);
  const statuses = async () => {
    const all = await runs();
    return slots.map(({ id }) =>
      all.filter((run) => run.routineId === id).map((run) => run.status),
    );
  };
  // However many times have passed, each routine gets one entry. The interval of 15 minutes has
  // 288 of them in three days and still runs once.
  const once = [['completed'], ['completed'], ['missed'], ['missed']];
  await expect.poll(statuses).toEqual(once);
  // Another check at the same time must find nothing left to do.
  createRoutineCheck(tolva.engine)();
  expect(await statuses()).toEqual(once);
  const missed = (await runs()).find(({ routineId }) => routineId === slots[3]?.id);
  // The entry names the latest time that was missed. Starting at 12:30, the runs at 13:00 on the
  // first, second and third day have passed, and the third is two days after the first.
  expect(missed?.scheduledFor).toBe((slots[3]?.nextRunAt ?? 0) + 2 * DAY);
});

test('a due run starts only some time after the computer has woken up', async () => {
  const { routine } = await create('table', nightly);
  // The original function is kept, because the replacement below calls it and would otherwise call
  // itself.
  const read = Date.now;
  let untilNextRun = routine.nextRunAt - tolva.engine.clock.now();
  const check = createRoutineCheck(tolva.engine);
  // The replacement reads the variable at each call, so raising untilNextRun later moves the clock
  // on. The check was created before this jump and is used for all three attempts.
  vi.spyOn(Date, 'now').mockImplementation(() => read() + untilNextRun);
  check();
  expect(await runs()).toEqual([]);
  // Fifteen seconds after the jump the run is still held back, and after thirty it starts.
  untilNextRun += 15_000;
  check();
  expect(await runs()).toEqual([]);
  untilNextRun += 15_000;
  check();
  await expect.poll(runs).toMatchObject([{ status: 'completed' }]);
});

test('a run that is 13 hours late is marked as missed', async () => {
  const { routine } = await create('table', nightly);
  const untilNextRun = routine.nextRunAt - tolva.engine.clock.now();
  tolva.engine.clock.advance(untilNextRun + 13 * HOUR);
  await expect.poll(runs).toMatchObject([{ status: 'missed' }]);
});

// The numbers say how far the clock was ahead and by how much the next run may differ from the
// first plan once the time is right. The delay of a day belongs to the case where that night's run
// has already taken place, so it is not repeated.
test.each([
  ['while the engine runs', 30 * DAY, 0],
  ['before a start', 30 * DAY, 0],
  ['before a start, after the planned run has taken place', HOUR, DAY],
])('a clock that was ahead is set right %s', async (moment, lead, delay) => {
  const { routine } = await create('table', nightly);
  // Two hours lie between the two leads. The one-time routine passes its time with a lead of 30
  // days, but not with a lead of one hour.
  const at = tolva.engine.clock.now() + 2 * HOUR;
  const { routine: reminder } = await create('table', { type: 'once', at });
  const planned = async () =>
    (await tolva.call<{ routines: object[] }>('GET', '/api/routines')).body.routines;
  tolva.engine.clock.advance(lead);
  await expect.poll(async () => (await plan()).nextRunAt).toBeGreaterThan(routine.nextRunAt);
  // With the long lead the one-time routine has been used up and switched off, which the
  // correction has to reverse.
  if (lead > DAY) await expect.poll(planned).toMatchObject([{}, { enabled: false }]);

  if (moment === 'while the engine runs') {
    // The engine's own clock stays ahead here, and the time beneath it goes back by the same
    // amount, so the two cancel out for a running engine.
    const read = Date.now;
    vi.spyOn(Date, 'now').mockImplementation(() => read() - lead);
  } else {
    tolva.engine.clock.advance(-lead);
    tolva = await tolva.restart();
  }
  await expect.poll(planned).toMatchObject([
    { id: routine.id, nextRunAt: routine.nextRunAt + delay },
    { id: reminder.id, nextRunAt: at, enabled: true },
  ]);
  // Times that passed only on the wrong clock must not remain in the history as missed.
  expect((await runs()).filter(({ status }) => status === 'missed')).toEqual([]);
});

test('a time of day keeps the time zone in which it was set', async () => {
  const zone = (timeZone: string) => ({ 'x-tolva-time-zone': timeZone });
  const { id: botId } = await tolva.mainBot();
  const schedule = { type: 'daily', time: '09:00' };
  const body = { name: 'Daily', prompt: 'table', botId, schedule };
  const { routine } = (await tolva.call('POST', '/api/routines', body, zone('Asia/Tokyo'))).body;
  const { id, nextRunAt } = routine as { id: string; nextRunAt: number };
  // Tokyo is nine hours ahead of UTC, so 09:00 there is 00:00 in UTC.
  const inTokyo = new Date(nextRunAt).toISOString().slice(11, 16);
  expect(inTokyo).toBe('00:00');

  const path = `/api/routines/${id}`;
  // Switching the routine off and on from another time zone plans it anew, but must not move it to
  // that zone.
  for (const change of [{ enabled: false }, { enabled: true }]) {
    await tolva.call('PATCH', path, change, zone('America/Lima'));
  }
  expect((await plan()).nextRunAt).toBe(nextRunAt);
  await tolva.call('PATCH', path, { schedule }, zone('Not/There'));
  // 14:00 in UTC is 09:00 in Lima. The unknown zone of this request is ignored, and the new
  // schedule takes the last valid one.
  expect(new Date((await plan()).nextRunAt).toISOString().slice(11, 16)).toBe('14:00');
  expect((await plan()).schedule).toEqual(schedule);
});

test('frequent runs crowd out neither the list of threads nor the history of other routines', async () => {
  const rareRoutine = (await create('table', nightly)).routine;
  const frequentRoutine = (await create('table', nightly)).routine;
  const run = async (id: string) => {
    const { threadId = '' } = (
      await tolva.call<{ run: Run }>('POST', `/api/routines/${id}/run`, {})
    ).body.run;
    // Each run is finished before the next one starts, which gives the threads a definite order.
    await tolva.waitUntilIdle(threadId);
    return threadId;
  };
  const first = await run(rareRoutine.id);
  const threads = [];
  for (let count = 0; count < 8; count += 1) threads.push(await run(frequentRoutine.id));
  const { id } = await tolva.mainBot();
  const { body } = await tolva.call<{ threads: { threadId: string }[] }>(
    'GET',
    `/api/bots/${id}/threads?state=open&limit=40`,
  );
  const open = body.threads.map(({ threadId }) => threadId);
  // Of the eight frequent runs the last six must be listed, and the single run of the other
  // routine must be there although it is older than all of them.
  expect(open).toEqual(expect.arrayContaining([first, ...threads.slice(-6)]));
  expect(open).not.toContain(threads[0]);

  tolva.engine.clock.advance(40 * DAY);
  await tolva.call('PATCH', `/api/routines/${rareRoutine.id}`, { enabled: false });
  const since = tolva.engine.clock.now() - 30 * DAY;
  const listed = await tolva.call<{ runs: Run[] }>('GET', `/api/routines?since=${since}`);
  expect(listed.body.runs.some(({ routineId }) => routineId === rareRoutine.id)).toBe(true);
});

// Each case names the field that the answer must blame. Minutes end at 59, so 61 is invalid, and a
// time of 5 lies just after the start of 1970.
test.each([
  ['an invalid cron expression', { type: 'cron', expression: '61 * * * *' }, 'expression'],
  ['an unknown time zone', { ...nightly, timeZone: 'Europe/Nowhere' }, 'timeZone'],
  ['a time in the past', { type: 'once', at: 5 }, 'schedule'],
  ['an unknown type', { type: 'sometimes' }, 'schedule.type'],
])('refuses a schedule with %s', async (_, schedule, field) => {
  expect(await create('table', schedule)).toMatchObject({ status: 400, answer: { field } });
});

test('a one-time routine can only be switched on again with a new time', async () => {
  const at = tolva.engine.clock.now() + HOUR;
  const { routine } = await create('help', { type: 'once', at });
  const change = async (fields: object) =>
    (await tolva.call('PATCH', `/api/routines/${routine.id}`, fields)).status;
  tolva.engine.clock.advance(HOUR);
  await expect.poll(runs).toMatchObject([{ status: 'completed' }]);

  // The only planned time has passed, so there is nothing to switch on. Other changes still go
  // through while the routine stays off.
  expect(await change({ enabled: true })).toBe(400);
  expect(await change({ name: 'Renamed', enabled: false })).toBe(200);
  expect(await plan()).toMatchObject({ name: 'Renamed', enabled: false, nextRunAt: null });
  const later = { type: 'once', at: at + DAY };
  expect(await change({ enabled: true, schedule: later })).toBe(200);
  expect(await plan()).toMatchObject({ enabled: true, nextRunAt: at + DAY });
});

test('an archived bot skips its runs, and works again after it is restored', async () => {
  const { body } = await tolva.call('POST', '/api/bots', { name: 'Nora' });
  const path = `/api/bots/${body.id}`;
  await tolva.call('POST', '/api/routines', {
    ...{ name: 'Daily', prompt: 'table', botId: body.id, schedule: nightly },
  });
  const { nextRunAt } = await plan();
  await tolva.call('PATCH', path, { hidden: true });
  // Archiving takes away the next run but leaves the routine enabled, so that restoring the bot
  // can plan it again.
  expect(await plan()).toMatchObject({ enabled: true, nextRunAt: null });
  tolva.engine.clock.advance(5 * DAY);

  await tolva.call('PATCH', path, { hidden: false });
  // The plan continues from the day of the restoration. The five nights in between are neither
  // made up for nor counted as runs, as the single run below shows.
  expect((await plan()).nextRunAt).toBe(nextRunAt + 5 * DAY);
  tolva.engine.clock.advance(DAY);
  await expect.poll(runs).toHaveLength(1);
});

test('a routine runs with the bot to which it was moved, unless that one is archived', async () => {
  const { id: main } = await tolva.mainBot();
  const { body: nora } = await tolva.call('POST', '/api/bots', { name: 'Nora' });
  const { routine } = await create('table', nightly);
  // Every move also switches the routine on, as a user does who saves the whole form, so the
  // result depends on the bot and the present plan.
  const moveTo = async (botId: unknown) => {
    await tolva.call('PATCH', `/api/routines/${routine.id}`, { botId, enabled: true });
    return (await plan()).nextRunAt;
  };
  const { db, clock } = tolva.engine;
  const planAt = (at: number | null) => db.run('UPDATE routines SET nextRunAt = ?', at);
  // A run that is due or delayed is not skipped.
  const delayed = clock.now() + HOUR;
  planAt(delayed);
  expect(await moveTo(nora.id)).toBe(delayed);
  await tolva.call('PATCH', `/api/bots/${nora.id}`, { hidden: true });
  // Archiving Nora has removed the delayed time, so moving the routine away plans it from its
  // schedule again.
  expect(await moveTo(main)).toBe(routine.nextRunAt);
  expect(await moveTo(nora.id)).toBeNull();
  expect(await moveTo(main)).toBe(routine.nextRunAt);
  // This is how earlier versions left such a routine.
  planAt(null);
  tolva = await tolva.restart();
  // The start of the engine must plan an enabled routine that has no next run although its bot is
  // not archived.
  await expect.poll(async () => (await plan()).nextRunAt).toBe(routine.nextRunAt);
});
