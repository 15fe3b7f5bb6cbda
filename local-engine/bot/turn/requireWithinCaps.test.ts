/*
 * Checks spending caps from the API down to the request that is or is not sent to the model. The
 * tests set caps, use up tokens through real turns and move the engine's clock to reach the next
 * reset. The number of requests the model received proves whether a turn was stopped before it
 * cost anything.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startOfDay } from '../../base/texts/startOfDay';
import { TestModel, toolCall } from '../../integrations/models/testModel';
import { readSettings } from '../../settings';
import { TestEngine } from '../../testEngine';
import type { Run } from '../../workspaces/routines/routines';

let tolva: TestEngine;
let model: TestModel;
let bot: { id: string; threadId: string };

beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  // Daily use starts again at midnight, so a test that ran across it would lose the tokens it has
  // counted on.
  tolva.awayFromMidnight('Asia/Tokyo');
  await tolva.connectModel(model);
  bot = await tolva.mainBot();
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

/** Sets the spending caps. One answer of the test model uses 120 tokens. */
const saveCaps = (stops: string, server: object, bots = {}) =>
  tolva.call<{ caps: object[] }>('PUT', '/api/usage/caps', { stops, server, bots });

test('a used-up cap stops the next answer and gives the reason, until the next day', async () => {
  // The first answer starts with nothing used and takes 120 tokens. A cap can thus be exceeded by
  // the answer that reaches it, which gives 120 percent here.
  await saveCaps('everything', {}, { [bot.id]: { dailyTokens: 100 } });
  model.replies = [{ text: 'Hello!' }, { text: 'A new day!' }];
  expect((await tolva.ask('Hi')).text).toBe('Hello!');
  const { caps } = (await tolva.call<{ caps: object[] }>('GET', '/api/usage/caps')).body;
  expect(caps).toMatchObject([
    { scope: 'bot', botId: bot.id, period: 'day', limit: 100, used: 120, percent: 120, warn: true },
  ]);

  const stopped = await tolva.ask('And now?');
  expect(stopped).toMatchObject({ stoppedByCap: true, turnTerminal: true, turnSucceeded: false });
  expect(stopped.text).toMatch(
    /^I have used up my 100 tokens for today, .* from \w+ \d+ at 12:00 AM/,
  );
  // The stopped turn never reached the model, and the second reply is still waiting for the next
  // day.
  expect(model.requests).toHaveLength(1);

  // A full day passes midnight whatever time it is now.
  tolva.engine.clock.advance(24 * 3600_000);
  expect((await tolva.ask('Good morning')).text).toBe('A new day!');
});

test('a cap on automatic work stops routines, but not answers to the user', async () => {
  // The two answers use 240 tokens against a cap of 120. The second is still given because the
  // user waits for it.
  await saveCaps('unattended', { monthlyTokens: 120 });
  model.replies = [{ text: 'One.' }, { text: 'Two.' }];
  await tolva.ask('First');
  expect((await tolva.ask('Second')).text).toBe('Two.');

  const schedule = { type: 'cron', expression: '0 3 * * *' };
  const fields = { name: 'Nightly', prompt: 'Look around', botId: bot.id, enabled: true, schedule };
  const { routine } = (await tolva.call('POST', '/api/routines', fields)).body;
  await tolva.call('POST', `/api/routines/${(routine as { id: string }).id}/run`, {});
  const runs = async () => (await tolva.call<{ runs: Run[] }>('GET', '/api/routines')).body.runs;
  // The run goes on after the request to start it has returned, so its result is polled.
  await expect
    .poll(runs)
    .toMatchObject([
      { status: 'failed', error: expect.stringMatching(/^All of Tolva has used up/) },
    ]);
  // Both requests come from the questions; the routine sent none.
  expect(model.requests).toHaveLength(2);
});

test('a scheduled run waits until the cap is reset or raised', async () => {
  await saveCaps('unattended', { dailyTokens: 100 });
  model.replies = [{ text: 'One.' }, { text: 'Two.' }, { text: 'Three.' }];
  await tolva.ask('First');
  const schedule = { type: 'cron', expression: '* * * * *' };
  const fields = { name: 'Often', prompt: 'Look around', botId: bot.id, enabled: true, schedule };
  // The routine gets the same time zone in which the test computes midnight.
  const home = { 'x-tolva-time-zone': 'Asia/Tokyo' };
  const { routine } = (await tolva.call('POST', '/api/routines', fields, home)).body;
  const read = async () =>
    (await tolva.call<{ routines: object[]; runs: Run[] }>('GET', '/api/routines')).body;
  tolva.engine.clock.advance(60_000);
  const midnight = startOfDay(tolva.engine.clock.now(), 'Asia/Tokyo', 1);
  // Unlike the run started by hand above, a scheduled one is not recorded as failed. It leaves no
  // run and moves to the next midnight.
  const held = { routines: [{ heldFor: 'server.dailyTokens', nextRunAt: midnight }], runs: [] };
  await expect.poll(read).toMatchObject(held);

  // With 120 tokens used, a cap of 200 has room again and the held run starts at once. It brings
  // the use to 240, so the run a minute later is held again.
  await saveCaps('unattended', { dailyTokens: 200 });
  await expect.poll(read).toMatchObject({ runs: [{ status: 'completed', output: 'Two.' }] });
  expect((await read()).routines[0]).not.toHaveProperty('heldFor');

  tolva.engine.clock.advance(60_000);
  await expect.poll(read).toMatchObject({ routines: held.routines });
  // At midnight the use of the new day is zero, and the third reply completes a second run.
  tolva.engine.clock.advance(midnight - tolva.engine.clock.now());
  await expect.poll(async () => (await read()).runs.length).toBe(2);
  // The schedule is due each minute, so it is switched off before the engine is removed.
  await tolva.call('PATCH', `/api/routines/${(routine as { id: string }).id}`, { enabled: false });
});

test('an approved action is completed although the cap is used up', async () => {
  // The first answer already exceeds this cap. The approved action and the answer that follows it
  // must still come through, while the next question is stopped.
  await saveCaps('everything', { dailyTokens: 1 });
  const routine = { name: 'Weekly', prompt: 'Plan', schedule: '0 8 * * 1' };
  model.replies = [{ calls: [toolCall('trigger', routine)] }, { text: 'It is planned.' }];
  const { card } = await tolva.ask('Plan every week');
  const yes = { requestId: card?.requestId, behavior: 'allow' };
  await tolva.call('POST', `/api/threads/${bot.threadId}/respond`, yes);
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('It is planned.');
  expect((await tolva.ask('Thanks')).stoppedByCap).toBe(true);
});

test('caps are kept after a restart, and environment variables override them', async () => {
  // A cap of zero and a cap for an unknown bot are saved along with the others. The list of caps
  // at the end must contain neither, since `toMatchObject` also compares the length of arrays.
  const saved = await saveCaps(
    'everything',
    { dailyUsd: 5, monthlyUsd: 0 },
    { [bot.id]: { monthlyTokens: 7 }, gone: { dailyUsd: 1 } },
  );
  const caps = { [bot.id]: { monthlyTokens: 7 } };
  expect(saved.body).toMatchObject({
    savedStops: 'everything',
    server: { dailyUsd: 5 },
    bots: caps,
  });
  await tolva.stop();
  const pinnedCaps = { stops: 'unattended', server: { dailyUsd: 2 } } as const;
  // Starts on the same data folder, so the saved caps are read again beside the pinned ones.
  tolva = await TestEngine.start({ dataFolder: tolva.folder, pinnedCaps });
  // The saved 5 dollars stay visible, but the limit in force is the pinned 2.
  expect((await tolva.call('GET', '/api/usage/caps')).body).toMatchObject({
    stops: 'unattended',
    savedStops: 'everything',
    server: { dailyUsd: 5 },
    bots: caps,
    env: { stops: true, server: ['dailyUsd'], values: pinnedCaps },
    caps: [{ id: 'server.dailyUsd', limit: 2, used: 0 }, { scope: 'bot' }],
  });
});

test('reads caps from environment variables, and reports invalid ones', () => {
  // Values arrive as text and must become numbers. A zero is kept instead of being treated as
  // unset.
  const env = { TOLVA_CAP_DAILY_USD: '2.5', TOLVA_CAP_MONTHLY_TOKENS: '0', TOLVA_CAP_STOPS: '' };
  const server = { dailyUsd: 2.5, monthlyTokens: 0 };
  expect(readSettings(env).pinnedCaps).toEqual({ stops: undefined, server });
  // The error has to name the variable, so that the user knows which one to correct.
  expect(() => readSettings({ TOLVA_CAP_DAILY_USD: '5 $' })).toThrow('TOLVA_CAP_DAILY_USD');
  expect(() => readSettings({ TOLVA_CAP_STOPS: 'all' })).toThrow('TOLVA_CAP_STOPS');
});

// Refused are negative amounts, fractions of a token and numbers sent as text. The answer names
// the field by its path.
test.each([
  [{ dailyUsd: -1 }, 'server.dailyUsd'],
  [{ dailyTokens: 1.5 }, 'server.dailyTokens'],
  [{ monthlyUsd: '5' }, 'server.monthlyUsd'],
])('refuses the cap %o', async (server, field) => {
  expect(await saveCaps('everything', server)).toMatchObject({ status: 400, body: { field } });
});
