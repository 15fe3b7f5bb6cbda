/*
 * Runs whole turns against a scripted model server and checks what they cost and when a cap ends
 * them. Before each test, a fresh engine is connected to a fresh model server; the test then picks
 * a model, sets caps, scripts the replies and reads the sums from the usage table.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Reply, TestModel } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';

let tolva: TestEngine;
let model: TestModel;
let botId: string;

beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  const pricing = { prompt: '0.001', completion: '0.01' };
  model.models = [{ id: 'priced', pricing }, { id: 'odd' }];
  // The caps are daily, so usage on both sides of midnight would not add up.
  tolva.awayFromMidnight();
  botId = (await tolva.mainBot()).id;
  model.key = 'sesame';
  const instanceId = await tolva.connectModel(model);
  choose = (name) => {
    const modelSelection = { instanceId, model: name };
    return tolva.call('PATCH', `/api/bots/${botId}`, { modelSelection });
  };
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

let choose: (name: string) => Promise<unknown>;
const cap = (server: object) =>
  tolva.call('PUT', '/api/usage/caps', { stops: 'everything', server, bots: {} });
/**
 * SUM skips nulls, so costUsd is null only if no request at all has a cost.
 */
const used = () =>
  tolva.engine.db.first<{ input: number; output: number; costUsd: number | null }>(
    'SELECT SUM(input) AS input, SUM(output) AS output, SUM(costUsd) AS costUsd FROM usage',
  );
/**
 * Each reply calls a tool, which makes the turn send another request until something stops it.
 */
const searches = (count: number): Reply[] =>
  Array.from({ length: count }, (_, index) => ({
    calls: [{ name: 'session_search', arguments: `{"words":"${index}"}` }],
  }));

// At 100 tokens in and 20 out, a request would take 120 tokens or $0.30, so the third passes 300
// tokens and the second $0.50.
test.each([
  ['tokens', { dailyTokens: 300 }, 3],
  ['dollars, at the prices that the server lists', { dailyUsd: 0.5 }, 2],
])('a turn exceeds a cap in %s by at most one request', async (_, limit, count) => {
  await choose('priced');
  await cap(limit);
  model.replies = searches(20);
  const last = await tolva.ask('Search');
  expect(last).toMatchObject({
    stoppedByCap: true,
    text: expect.stringMatching(/so I'm stopping here/),
  });
  expect(model.requests).toHaveLength(count);
});

test('the cost reported by the server takes precedence over the listed price', async () => {
  await choose('priced');
  // The listed prices would give 100 * 0.001 + 20 * 0.01 = 0.30, so 0.07 can only be the reported
  // cost.
  const usage = { prompt_tokens: 100, completion_tokens: 20, cost: 0.07 };
  model.replies = [{ text: 'Hello!', usage }];
  await tolva.ask('Hi');
  expect(used()).toMatchObject({ input: 100, output: 20, costUsd: 0.07 });
});

test('caps in dollars do not apply to a model without a price, which is reported once', async () => {
  await choose('odd');
  await cap({ dailyUsd: 0.01 });
  model.replies = [{ text: 'One.' }, { text: 'Two.' }];
  await tolva.ask('First');
  expect((await tolva.ask('Second')).text).toBe('Two.');
  expect(used()).toMatchObject({ costUsd: null });
  const notices = tolva.engine.db.all<{ text: string }>(
    "SELECT record ->> '$.text' AS text FROM messages WHERE record ->> '$.incident' IS NOT NULL",
  );
  expect(notices).toEqual([{ text: expect.stringMatching(/what \*\*odd\*\* costs/) }]);
});

test('usage that a server does not report is estimated, also for a stopped answer', async () => {
  await choose('priced');
  const text = 'Twenty words about tea. '.repeat(40);
  model.replies = [
    { text, usage: null },
    { text, isSilent: true },
  ];
  await tolva.ask('Tea?');
  const whole = used();
  expect(whole?.input).toBeGreaterThan(500);
  expect(whole?.output).toBeGreaterThan(150);

  const stream = await tolva.stream();
  await tolva.send('More tea?');
  // Interrupts only once text has arrived, so that a request is really under way.
  await stream.next(({ event }) => String(event?.delta).includes('tea'));
  await tolva.call('POST', `/api/bots/${botId}/interrupt`, {
    threadId: (await tolva.mainBot()).threadId,
  });
  stream.close();
  // The second request also carries the first exchange. If the first took 600, the sum must pass
  // 1100.
  await expect.poll(() => used()?.input).toBeGreaterThan(2 * (whole?.input ?? 0) - 100);
});
