/*
 * Checks that a bot may fill in and send everyday forms without a card on a site where the user is
 * not known. Each row supplies the fields and values for the same small page, whose form and extra
 * button each send a request that the test then looks for.
 */
import { afterAll, expect, test } from 'vitest';
import { fill, open, press, TestBrowserBots } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

const send = (path: string) => `fetch('${path}', { method: 'POST' })`;
/**
 * Keeps the dates of the stay in the future, whenever the test runs.
 */
const nextYear = new Date().getFullYear() + 1;

/** What people ask a site without saying who they are. */
test.concurrent.for<[name: string, fields: string, values: Record<string, string>]>([
  [
    'the days of a stay',
    '<input type="date" aria-label="Check-in"><input type="date" aria-label="Check-out">',
    { 'Check-in': `${nextYear}-05-05`, 'Check-out': `${nextYear}-05-07` },
  ],
  [
    'days as people write them',
    '<input aria-label="Anreise"><input aria-label="Abreise">',
    { Anreise: `05.05.${nextYear}`, Abreise: `07.05.${nextYear}` },
  ],
  ['a time', '<input type="time" aria-label="Leave at">', { 'Leave at': '09:00' }],
  [
    'where to go',
    '<input aria-label="Where are you going?">',
    { 'Where are you going\\?': 'Berlin' },
  ],
  [
    'what to look for',
    '<input aria-label="What are you looking for?">',
    { 'What are you looking for\\?': 'Desk lamp' },
  ],
  ['the same in German', '<input placeholder="Wonach suchst du?">', { 'Wonach[^"]*': 'Lampe' }],
  ['a large amount', '<input aria-label="Loan amount">', { 'Loan amount': '200.000' }],
  ['a rate', '<input aria-label="Interest rate">', { 'Interest rate': '3,5 %' }],
])('where nobody knows the user, a bot says %s without a card, and goes on', ([, fields, values]) =>
  bots.use(async (bot) => {
    // `return false` stops the browser from leaving the page, so the second button is still there
    // to be pressed.
    const form = `<form onsubmit="${send('/free')}; return false">${fields}<button>Show</button></form>`;
    const more = `<button type="button" onclick="${send('/photo')}">Next photo</button>`;
    await bot.visit({ '/': `<h1>Welcome</h1>${form}${more}` });
    // The keys of `values` are patterns, which is why some rows escape the question mark.
    await bot.act([open('/'), fill(values, 'Show'), press('Next photo')]);
    expect((await bot.findCard())?.title).toBeUndefined();
    // The second request shows that the bot was not held up after sending the form.
    expect(bot.findReceived('POST')).toEqual(['POST /free', 'POST /photo']);
  }),
);
