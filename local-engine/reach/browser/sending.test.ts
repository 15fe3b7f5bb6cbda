/*
 * Tries the judgement of presses in a real Chromium, because it depends on visible text and
 * computed styles. All cases share one page: each replaces its content, describes the element with
 * the id "it" as clicked or as typed into with Enter, and compares the verdict with the expected
 * one.
 */
import type { Browser, Page } from 'playwright-core';
import { chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium, quietBrowser } from './installed.mjs';
import { readPress, sendsAway } from './sending';

let browser: Browser;
let page: Page;

beforeAll(async () => {
  // With undefined instead of null, Playwright looks for its own browser.
  const executablePath = findChromium() ?? undefined;
  browser = await chromium.launch({ executablePath, args: quietBrowser });
  page = await browser.newPage();
}, 60_000);
afterAll(() => browser.close());

// The form of a script names no method, which the browser reports as "get" all the same; having no
// search field either, it counts as sending. The filter states its method and passes as a search.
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
  ['Enter in a search', 'enter', '<input id="it" type="search">', false],
  ['Enter in a chat', 'enter', '<div id="it" contenteditable>Hi</div>', true],
])('%s', async (_, way, html, sends) => {
  await page.setContent(html);
  // Enter is given a form even where the page has none, so the chat sends, while the search field
  // is spared by its type.
  expect(sendsAway(await readPress(page.locator('#it'), way === 'enter'))).toBe(sends);
});
