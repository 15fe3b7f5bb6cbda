import type { Browser, Page } from 'playwright-core';
import { chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium, headlessSwitches } from './findChromium.mjs';
import { readPress, submitsData } from './press';

let browser: Browser;
let page: Page;

beforeAll(async () => {
  const executablePath = findChromium() ?? undefined;
  browser = await chromium.launch({ executablePath, args: headlessSwitches });
  page = await browser.newPage();
});
afterAll(() => browser.close());

test.each([
  [
    'a search',
    'press',
    '<form action="/s"><input name="q"><button id="it">Go</button></form>',
    false,
  ],
  [
    'a filter',
    'press',
    '<form method="get"><select></select><button id="it">Show</button></form>',
    false,
  ],
  [
    'a message',
    'press',
    '<form method="post"><textarea></textarea><button id="it">Go</button></form>',
    true,
  ],
  [
    'a form of a script',
    'press',
    '<form><input name="name"><button id="it">Go</button></form>',
    true,
  ],
  [
    'a sign-in',
    'press',
    '<form method="get"><input type="password"><input id="it" type="submit"></form>',
    true,
  ],
  ['a plain button', 'press', '<button id="it">Show more</button>', false],
  ['an order', 'press', '<button id="it"><span hidden>Show</span>Buy now</button>', true],
  ['an order in Russian', 'press', '<div role="button" id="it">Оформить заказ</div>', true],
  ['a sorted list', 'press', '<button id="it">Order by price</button>', false],
  ['a link', 'press', '<a id="it" href="/post">Post</a>', false],
  ['a link that is a button', 'press', '<a id="it" role="button" href="#">Delete</a>', true],
  ['a link that buys', 'press', '<a id="it" href="/go">Buy now</a>', true],
  [
    'a box that reacts',
    'press',
    '<div style="cursor:pointer">Pay now <i id="it">→</i></div>',
    true,
  ],
  ['an icon', 'press', '<a id="it" href="/x"><img alt="Checkout"></a>', true],
  [
    'a button named elsewhere',
    'press',
    '<p id="n">Purchase</p><b id="it" aria-labelledby="n">✓</b>',
    true,
  ],
  [
    'the name of a button',
    'press',
    '<label for="b" id="it">Go on</label><input id="b" type="button" value="Acheter">',
    true,
  ],
  ['a box to tick', 'press', '<label id="it"><input type="checkbox"> Subscribe</label>', false],
  ['a field for a text', 'press', '<input id="it" value="Buy milk">', false],
  [
    'an order that reads',
    'press',
    '<form method="get"><button id="it">Order now</button></form>',
    true,
  ],
  [
    'a search that submits',
    'press',
    '<form method="get"><button id="it">Submit</button></form>',
    false,
  ],
  [
    'Enter in such an order',
    'enter',
    '<form method="get"><input id="it" name="size"><button>Bestellen</button></form>',
    true,
  ],
  ['Enter in a search', 'enter', '<input id="it" type="search">', false],
  ['Enter in a chat', 'enter', '<div id="it" contenteditable>Hi</div>', true],
])('detects whether a press sends data: %s', async (_, way, html, sends) => {
  await page.setContent(html);
  expect(submitsData(await readPress(page.locator('#it'), way === 'enter'))).toBe(sends);
});
