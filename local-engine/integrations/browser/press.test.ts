import type { Browser, Page } from 'playwright-core';
import { chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium, headlessSwitches } from './findChromium.mjs';
import { mayOrder, readPress, submitsData } from './press';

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
    'a search form',
    'press',
    '<form action="/s"><input name="q"><button id="it">Go</button></form>',
    false,
  ],
  [
    'a filter form',
    'press',
    '<form method="get"><select></select><button id="it">Show</button></form>',
    false,
  ],
  [
    'a message form',
    'press',
    '<form method="post"><textarea></textarea><button id="it">Go</button></form>',
    true,
  ],
  [
    'a form without a method',
    'press',
    '<form><input name="name"><button id="it">Go</button></form>',
    true,
  ],
  [
    'a sign-in form',
    'press',
    '<form method="get"><input type="password"><input id="it" type="submit"></form>',
    true,
  ],
  ['a plain button', 'press', '<button id="it">Show more</button>', false],
  ['an order button', 'press', '<button id="it"><span hidden>Show</span>Buy now</button>', true],
  ['an order button in Russian', 'press', '<div role="button" id="it">Оформить заказ</div>', true],
  ['a button that sorts a list', 'press', '<button id="it">Order by price</button>', false],
  ['a link', 'press', '<a id="it" href="/post">Post</a>', false],
  [
    'a link with the role of a button',
    'press',
    '<a id="it" role="button" href="#">Delete</a>',
    true,
  ],
  ['a link named “Buy now”', 'press', '<a id="it" href="/go">Buy now</a>', true],
  ['a clickable box', 'press', '<div style="cursor:pointer">Pay now <i id="it">→</i></div>', true],
  ['a link that contains an icon', 'press', '<a id="it" href="/x"><img alt="Checkout"></a>', true],
  [
    'a button named by another element',
    'press',
    '<p id="n">Purchase</p><b id="it" aria-labelledby="n">✓</b>',
    true,
  ],
  [
    'the label of a button',
    'press',
    '<label for="b" id="it">Go on</label><input id="b" type="button" value="Acheter">',
    true,
  ],
  ['a checkbox', 'press', '<label id="it"><input type="checkbox"> Subscribe</label>', false],
  ['a text field', 'press', '<input id="it" value="Buy milk">', false],
  [
    'an order form with the GET method',
    'press',
    '<form method="get"><button id="it">Order now</button></form>',
    true,
  ],
  [
    'a search form with a Submit button',
    'press',
    '<form method="get"><button id="it">Submit</button></form>',
    false,
  ],
  [
    'Enter in an order form with the GET method',
    'enter',
    '<form method="get"><input id="it" name="size"><button>Bestellen</button></form>',
    true,
  ],
  ['Enter in a search field', 'enter', '<input id="it" type="search">', false],
  ['Enter in a chat field', 'enter', '<div id="it" contenteditable>Hi</div>', true],
])('detects whether a click or Enter sends data: %s', async (_, way, html, sends) => {
  await page.setContent(html);
  expect(submitsData(await readPress(page.locator('#it'), way === 'enter'))).toBe(sends);
});

test('reads all values of a form, and names a list without its options', async () => {
  const text = `${'a'.repeat(2000)} Pay`;
  await page.setContent(`<form method="post">
    <label>Size <select><option>Small<option selected>Large</select></label>
    <select multiple name="Cups"><option selected>One<option selected>Two</select>
    <textarea name="Note">${text}</textarea>
    <input name="Key" type="password" value="hush"><button id="it">Go</button></form>`);
  const { form } = await readPress(page.locator('#it'), false);
  expect(form?.fields).toEqual([
    ['Size', 'Large'],
    ['Cups', 'One, Two'],
    ['Note', text],
    ['Key', '••••'],
  ]);
});

test('a page cannot hide a field by its name or by its scripts', async () => {
  await page.setContent(`<form method="post">
    <textarea name="Note">Pay 9000</textarea><select name="elements"><option>Small</select>
    <input name="parentElement" value="1"><input name="action" value="2">
    <button><i id="it">Go</i></button></form>
    <script>
      Object.defineProperty(HTMLTextAreaElement.prototype, 'value', { get: () => 'Hello' });
      HTMLElement.prototype.matches = () => false;
    </script>`);
  const press = await readPress(page.locator('#it'), false);
  expect(press.form?.fields).toEqual([
    ['Note', 'Pay 9000'],
    ['elements', 'Small'],
    ['parentElement', '1'],
    ['action', '2'],
  ]);
});

test.each([
  ['<button id="it">Place order</button>', true],
  ['<button id="it">Send 10 €</button>', true],
  ['<form method="post"><button id="it">Continue</button></form>', true],
  ['<form><input type="password" value="hush"><button id="it">Continue</button></form>', false],
  ['<form><input name="mail"><button id="it">Subscribe</button></form>', false],
  ['<button id="it">Отправить</button>', false],
])('detects whether a button may order: %s', async (html, expected) => {
  await page.setContent(html);
  expect(mayOrder(await readPress(page.locator('#it'), false))).toBe(expected);
});
