/*
 * Drives routines through the HTTP interface of a fresh engine for each test, and moves its clock
 * instead of waiting for a real slot. The tests cover a run started by hand, a slot that comes
 * due, a slot missed by far, and schedules that are refused.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';
import type { Run } from '../workspace/routines';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

/**
 * Well beyond the ten minutes a slot may be late, so advancing by this much past a slot makes it
 * count as missed.
 */
const HOUR = 3600_000;
const runs = async () => (await tolva.call<{ runs: Run[] }>('GET', '/api/routines')).body.runs;

/**
 * For a refused schedule routine is undefined despite its type, so such tests may only look at
 * status and answer.
 */
async function create(prompt: string, schedule: object) {
  const { id: botId } = await tolva.mainBot();
  const body = { name: 'Daily', prompt, botId, enabled: true, schedule };
  const { status, body: answer } = await tolva.call('POST', '/api/routines', body);
  return { status, answer, routine: answer.routine as { id: string; nextRunAt: number } };
}
const nightly = { type: 'cron', expression: '0 3 * * *', timeZone: 'UTC' };

test('a run works in a thread of its own, and every page follows it', async () => {
  const { routine } = await create('table', nightly);
  // The stream is opened before the run starts; opened later, it could miss the queued state that
  // is expected below.
  const stream = await tolva.stream();
  const started = await tolva.call('POST', `/api/routines/${routine.id}/run`, {});
  expect(started.body.run).toMatchObject({ status: 'queued', routineName: 'Daily' });
  const ended = (await stream.next(({ run }) => run?.status === 'completed')).run;
  const told = stream.frames.flatMap(({ run }) => run?.status ?? []);
  expect(told).toEqual(['queued', 'running', 'completed']);
  expect(ended?.output).toBe((await tolva.messages(ended?.threadId)).at(-1)?.text);
  stream.close();
});

test('a slot runs once when its time comes, and waits for a yes where one is needed', async () => {
  const { routine } = await create('ask', nightly);
  // The slot is computed by the engine, so the distance is taken from its own clock. One more
  // second puts the time just past the slot, well within the permitted delay.
  const untilThen = routine.nextRunAt - tolva.engine.clock.now();
  await tolva.call('POST', '/__control', { do: 'advance', ms: untilThen + 1000 });
  // The longer timeout leaves room for the look at the clock, which happens only once a second.
  // Matching a list of one also proves that the slot ran once.
  await expect.poll(runs, { timeout: 5000 }).toMatchObject([{ status: 'waiting' }]);
  const [run] = await runs();
  expect(run?.scheduledFor).toBe(routine.nextRunAt);
  const threadId = run?.threadId ?? '';
  const requestId = (await tolva.messages(threadId)).at(-1)?.card?.requestId;
  // Even a refusal completes the run: what counts is that the turn after the decision ends
  // normally.
  const no = { requestId, behavior: 'deny' };
  expect((await tolva.call('POST', `/api/threads/${threadId}/respond`, no)).status).toBe(200);
  await expect.poll(runs).toMatchObject([{ status: 'completed' }]);
});

test('a slot that passed long ago, with nobody at work, is told as missed', async () => {
  const { routine } = await create('table', nightly);
  const untilThen = routine.nextRunAt - tolva.engine.clock.now();
  tolva.engine.clock.advance(untilThen + HOUR);
  await expect.poll(runs, { timeout: 5000 }).toMatchObject([{ status: 'missed' }]);
});

// Each row breaks one thing, and the answer must name the field at fault. Minute 61 lies outside 0
// to 59, and at: 5 is five milliseconds after the start of 1970.
test.each([
  ['a broken expression', { type: 'cron', expression: '61 * * * *' }, 'expression'],
  ['an unknown zone', { ...nightly, timeZone: 'Europe/Nowhere' }, 'timeZone'],
  ['a time that is over', { type: 'once', at: 5 }, 'schedule'],
  ['an unknown kind', { type: 'sometimes' }, 'schedule.type'],
])('refuses %s', async (_, schedule, field) => {
  expect(await create('table', schedule)).toMatchObject({ status: 400, answer: { field } });
});
