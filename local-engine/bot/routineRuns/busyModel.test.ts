/*
 * Tests how a routine's run copes with a model that refuses a request as busy. Each test gets a
 * new engine, a scripted model and an hourly routine, and startBusyRun brings a run to the point
 * where one step is done and the next is refused. From there a test restarts the engine, moves the
 * clock to the next planned run or writes into the run's thread. The results are read from the
 * list of runs and from the requests that reached the model.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Reply, TestModel } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import type { Run } from '../../workspaces/routines/routines';

let tolva: TestEngine;
let model: TestModel;
let routine: { id: string; nextRunAt: number };

beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  tolva.awayFromMidnight('UTC');
  await tolva.connectModel(model, 'large');
  const { id: botId } = await tolva.mainBot();
  const schedule = { type: 'cron', expression: '0 * * * *', timeZone: 'UTC' };
  const body = { name: 'News', prompt: 'What is new?', botId, enabled: true, schedule };
  const planned = await tolva.call<{ routine: typeof routine }>('POST', '/api/routines', body);
  routine = planned.body.routine;
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

const runs = async () => (await tolva.call<{ runs: Run[] }>('GET', '/api/routines')).body.runs;
const search: Reply = { calls: [{ name: 'session_search', arguments: '{"words":"news"}' }] };
/**
 * The header asks for a pause of 3000 seconds, which is 50 minutes, so a test does not reach the
 * end of it by polling alone.
 */
const busy: Reply = { status: 529, headers: { 'retry-after': '3000' } };
const fine: Reply = { text: 'Nothing is new.' };

/** Starts a run whose model becomes busy after the first step. */
async function startBusyRun(): Promise<void> {
  model.replies = [search, busy];
  await tolva.call('POST', `/api/routines/${routine.id}/run`, {});
  // A queued run that already has a start time is one that waits for its model, as opposed to one
  // that has not begun.
  await expect.poll(runs).toMatchObject([{ status: 'queued', startedAt: expect.any(Number) }]);
}

test('a run waits for a busy model over a restart, and repeats only the refused request', async () => {
  await startBusyRun();
  model.replies = [fine];
  tolva = await tolva.restart();
  await expect.poll(runs).toMatchObject([{ status: 'completed', output: 'Nothing is new.' }]);
  const [run] = await runs();
  const messages = await tolva.messages(run?.threadId);
  expect(messages.filter(({ tool }) => tool)).toHaveLength(1);
  expect(JSON.stringify(messages)).not.toContain('was cut off');
  const asked = model.requests.filter(({ stream }) => stream);
  // The three are the search step, the refused request and its repetition after the restart.
  // Because the last two carry equal messages, the search was not done again.
  expect(asked).toHaveLength(3);
  expect(asked[2]?.messages).toEqual(asked[1]?.messages);
});

test('a run that still waits for its model fails when the next run starts', async () => {
  await startBusyRun();
  model.replies = [fine];
  // One second past the planned time makes the next run due.
  const ms = routine.nextRunAt - tolva.engine.clock.now() + 1000;
  await tolva.call('POST', '/__control', { do: 'advance', ms });
  await expect
    .poll(runs)
    .toMatchObject([{ status: 'completed' }, { status: 'failed', error: 'The model is busy.' }]);
  const inRussian = { 'accept-language': 'ru' };
  const { body } = await tolva.call('GET', '/api/routines', undefined, inRussian);
  expect(body.runs).toMatchObject([{}, { error: 'Модель занята.' }]);
});

test('a message to a run that waits for its model is sent to the model at once', async () => {
  await startBusyRun();
  model.replies = [busy];
  const [run] = await runs();
  await tolva.send('Well?', { threadId: run?.threadId });
  // Two requests come from startBusyRun, and the third is the one for “Well?”, which is refused
  // too.
  await expect.poll(() => model.requests.length).toBe(3);
  // A new message makes the bot ask the model again at once, and the answer covers both messages.
  model.replies = [fine];
  await tolva.send('Still nothing?', { threadId: run?.threadId });
  await expect.poll(runs).toMatchObject([{ status: 'completed' }]);
  const asked = model.requests.filter(({ stream }) => stream);
  expect(asked).toHaveLength(4);
  expect(JSON.stringify(asked[3]?.messages)).toMatch(/Well\?.*Still nothing\?/);
});
