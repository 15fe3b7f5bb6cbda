import { afterAll, expect, test } from 'vitest';
import { fill, open, press, TestBrowserBots } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

test.concurrent.for<[name: string, field: string, values: Record<string, string>]>([
  ['a tick', '<input type="checkbox" aria-label="Green">', { Green: 'on' }],
  ['a list', '<select aria-label="Sort"><option>Name<option>Price</select>', { Sort: 'Price' }],
  ['an amount', '<input type="number" aria-label="Up to">', { 'Up to': '60' }],
])('on an allowed site, a form with %s asks no more than a press', ([, field, values]) =>
  bots.use(async (bot) => {
    const send = "fetch('/did', { method: 'POST' })";
    const page = `<button type="button" onclick="${send}">More</button><form onsubmit="${send}; return false">${field}<button>Show</button></form>`;
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), press('More')]);
    const requestId = (await bot.findCard())?.requestId;
    const answer = { requestId, behavior: 'allow', always: true };
    await bot.tolva.call('POST', `/api/threads/${bot.threadId}/respond`, answer);
    await bot.tolva.waitUntilIdle(bot.threadId);
    await bot.act([fill(values, 'Show')]);
    expect((await bot.findCard())?.title).toBeUndefined();
    expect(bot.findReceived('POST /did')).toHaveLength(2);
  }),
);
