/*
 * Checks how model usage is priced, stored and reported: first the price calculation and the local
 * day boundaries on their own, then recording and reporting with a running test engine. Rows are
 * written directly with `recordUsage` and read back through SQL, `readUsageSince` or the
 * `/api/usage` route. The tests that record share one database and one clock, so they delete rows,
 * move the clock or filter by bot to keep earlier rows out of their sums.
 */
import type { LanguageModelUsage } from 'ai';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { parseDay, startOfDay, startOfMonth } from '../../base/texts/startOfDay';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { listBots } from '../../workspaces/bots/bots';
import { readUsageSince, recordUsage, SHOWCASE_GRANT_ID } from './modelUsage';
import { costOf, readPrice } from './prices';
import { TestModel } from './testModel';

let tolva: TestEngine;
let model: TestModel;
let paid: string;
let own: string;

beforeAll(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  const add = async (displayName: string, key?: string) => {
    const server = { displayName, url: model.url, key };
    const path = '/api/instances/openai-compat';
    return (await tolva.call<{ instanceId: string }>('POST', path, server)).body.instanceId;
  };
  // A provider with a key counts as billed and one without a key as free, so a single model server
  // can serve both cases.
  paid = await add('Paid', 'sesame');
  own = await add('Mine');
});
afterAll(() => Promise.all([tolva.remove(), model.stop()]));

// Cached tokens are part of `input`: 750,000 tokens at $0.75 and 250,000 at $0.075 per million,
// plus $4.50 for the output, make $5.08125. A vendor prefix, capitals and a date suffix still find
// the price, but `-turbo` must not borrow that of the shorter name. Plain objects inherit
// `constructor`, so a careless lookup would find a function there.
test.each([
  ['gpt-5.4-mini', 0.75 * 0.75 + 0.25 * 0.075 + 4.5],
  ['openai/GPT-5.4-mini-2026-03-17', 0.75 * 0.75 + 0.25 * 0.075 + 4.5],
  ['gpt-5.4-mini-turbo', null],
  ['constructor', null],
])('calculates the cost of a million input and output tokens of %s', (name, cost) => {
  expect(costOf(name, { input: 1e6, cachedInput: 250_000, output: 1e6 })).toBe(cost);
});

test('charges more for cache writes and for long requests', () => {
  // The 100,000 input tokens include 20,000 read from the cache and 70,000 written to it, which
  // leaves 10,000 at the normal price. Without a listed price this makes $0.207.
  const tokens = { input: 100_000, cachedInput: 20_000, keptInput: 70_000, output: 1000 };
  const sonnet = (10_000 * 2 + 20_000 * 0.1 + 70_000 * 2.5 + 1000 * 10) / 1e6;
  expect(costOf('claude-sonnet-5-5', tokens)).toBeCloseTo(sonnet);
  const listed = readPrice({
    prompt: '0.000002',
    completion: '0.00001',
    input_cache_write: '0.000004',
  });
  // The listed prices are per token and include none for cache reads, so those 20,000 tokens cost
  // the full input price like the 10,000 others. The total is $0.35.
  const hub = (30_000 * 2 + 70_000 * 4 + 1000 * 10) / 1e6;
  expect(costOf('anthropic/claude-sonnet-5-5', tokens, listed)).toBeCloseTo(hub);
  const long = { input: 300_000, cachedInput: 0, output: 1000 };
  expect(costOf('gpt-6-sol', long)).toBeCloseTo((300_000 * 2 * 2 + 1000 * 10 * 1.5) / 1e6);
});

test('a day starts at local midnight, also when it has only 23 hours', () => {
  const home = 'America/New_York';
  const day = parseDay('2026-03-08', home) ?? 0;
  // New York switches to daylight saving time on this day, so it starts at 05:00 UTC and the next
  // one at 04:00 UTC. Adding 24 hours to midnight would land at 1:00 on the next day.
  expect(new Date(day).toISOString()).toBe('2026-03-08T05:00:00.000Z');
  expect(startOfDay(day, home, 1) - day).toBe(23 * 3600_000);
  expect(startOfDay(day + 22 * 3600_000, home)).toBe(day);
  expect(startOfMonth(day, home, 1) - startOfMonth(day, home)).toBe((31 * 24 - 1) * 3600_000);
  // `Date` would turn February 30 into March 2, so the right format alone is not enough.
  for (const no of ['2026-02-30', '8 March', '']) expect(parseDay(no, home)).toBeNull();
});

// A negative or absurdly high cost gives way to the list price: 1000 tokens at $2.50 and 100 at
// $15 per million make $0.004. If both token counts are negative, the estimate of 2000 input
// tokens replaces them.
test.each([
  ['cost', { inputTokens: 1000, outputTokens: 100, raw: { cost: -5 } }, 1000, 0.0025 + 0.0015],
  ['cost', { inputTokens: 1000, outputTokens: 100, raw: { cost: 9e15 } }, 1000, 0.0025 + 0.0015],
  ['number of tokens', { inputTokens: -1e9, outputTokens: -5 }, 2000, 0.005],
])('an impossible %s counts as not reported: %j', (_, usage, input, cost) => {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const spender = { id: 'impossible', w, botId: '', threadId: '' };
  const choice = { instanceId: paid, model: 'gpt-5.4' };
  recordUsage(spender, choice, usage as object, { input: 2000, output: 0 });
  // Deleting the row while reading it keeps it out of the next case and of the report tested
  // below.
  const sql = "DELETE FROM usage WHERE turnId = 'impossible' RETURNING input, costUsd";
  expect(w.db.first(sql)).toEqual({ input, costUsd: expect.closeTo(cost) });
});

const day = (at: number) => {
  const date = new Date(at);
  const padTwo = (part: number) => String(part).padStart(2, '0');
  return `${date.getFullYear()}-${padTwo(date.getMonth() + 1)}-${padTwo(date.getDate())}`;
};

test('the usage report counts turns, tokens and known costs per day', async () => {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const [first, second] = listBots(w);
  const note = (bot = first, id = '', selection = { instanceId: paid, model: 'gpt-5.4' }) => {
    const usage = { inputTokens: 1000, outputTokens: 100, inputTokenDetails: {} };
    const spender = { id, w, botId: bot?.id ?? '', threadId: bot?.threadId ?? '' };
    recordUsage(spender, selection, usage as LanguageModelUsage);
  };
  // The first record must fall on an earlier day than the others, because the report expects 3
  // turns for today but 4 from yesterday on. The second call therefore has to take the clock into
  // the next day.
  tolva.awayFromMidnight();
  note();
  tolva.awayFromMidnight();
  note(first, 'one');
  note(first, 'one');
  note(second, 'two');
  note(second, 'two', { instanceId: own, model: 'small' });
  for (const _ of 'ab') note(second, 'three', { instanceId: paid, model: 'large' });

  const today = day(w.clock.now());
  const read = async (groupBy: string, from = today) => {
    const path = `/api/usage?from=${from}&to=${today}&groupBy=${groupBy}`;
    return (await tolva.call('GET', path)).body;
  };
  const each = 0.0025 + 0.0015;
  // Mira's row mixes one priced request, one free one and two of unknown price: the sum keeps the
  // known $0.004, and `unpriced` marks it as incomplete. Its 4400 tokens put it before the other
  // bot with 2200. Turn `two` used both providers, so it counts in the total and under
  // `notBilled`.
  expect(await read('bot')).toMatchObject({
    from: today,
    groups: [
      { label: 'Mira', turns: 2, input: 4000, output: 400, costUsd: each, unpriced: true },
      { label: 'Tolva', turns: 1, input: 2000, output: 200, costUsd: 2 * each, unpriced: false },
    ],
    total: { turns: 3, costUsd: 3 * each, billableUsd: 3 * each },
    notBilled: { usd: 0, turns: 1, tokens: 1100 },
  });
  expect((await read('model')).groups).toMatchObject([
    { label: 'gpt-5.4 · Paid', turns: 2, costUsd: 3 * each },
    { label: 'large · Paid', costUsd: null, billableUsd: null, billed: true, unpriced: true },
    { label: 'small · Mine', costUsd: 0, billableUsd: 0, billed: false, unpriced: false },
  ]);
  const yesterday = day(w.clock.now() - 24 * 3600_000);
  expect((await read('bot', yesterday)).total).toMatchObject({ turns: 4 });
  expect((await tolva.call('GET', '/api/usage?from=now&to=then')).status).toBe(400);
});

test.each([
  ['a negative cost', { inputTokens: 1000, outputTokens: 100, raw: { cost: -50 } }, 0.004],
  ['a negative token count', { inputTokens: -1e9, outputTokens: 100 }, 0.0015],
])('%s that a provider reports cannot lower the recorded usage', (_, usage, cost) => {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // The row of the previous case has the same bot ID and is not deleted. `readUsageSince` includes
  // its start time, so a row from the same moment would be added to the sum.
  w.clock.advance(1000);
  const now = w.clock.now();
  const spender = { id: 'reported', w, botId: 'reported', threadId: '' };
  recordUsage(
    spender,
    { instanceId: paid, model: 'gpt-5.4' },
    usage as Partial<LanguageModelUsage>,
  );
  expect(readUsageSince(w, now, 'reported').usd).toBeCloseTo(cost, 6);
});

test('the usage report groups all showcase demos in one row, also after their bots are deleted', async () => {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // `toMatchObject` compares the length of arrays, so a group left over from an earlier test on
  // the same day would fail the expectation below.
  w.clock.advance(3 * 24 * 3600_000);
  for (const botId of ['one demo', 'another demo']) {
    const spender = { id: botId, w, botId, threadId: '', grantId: SHOWCASE_GRANT_ID };
    recordUsage(spender, { instanceId: own, model: 'small' }, { inputTokens: 10, outputTokens: 5 });
  }
  const today = day(w.clock.now());
  const { body } = await tolva.call('GET', `/api/usage?from=${today}&to=${today}&groupBy=bot`);
  expect(body.groups).toMatchObject([{ label: 'Explore bots', turns: 2, input: 20 }]);
});
