/*
 * Checks in a real Chromium how a press is read from a page and classed. One browser and one page
 * are shared, so each test that needs the page first replaces its content, then reads the element
 * with the id `it` through `readPress`. The result goes to `isSerious` or `mayOrder`, or its form
 * fields are compared. The test of addresses needs no page, because `changesByAddress` works on
 * text.
 */
import type { Browser, Page } from 'playwright-core';
import { chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium, headlessSwitches } from './findChromium.mjs';
import { changesByAddress, isSerious, mayOrder, readPress } from './press';

let browser: Browser;
let page: Page;

beforeAll(async () => {
  // `launch` takes a path or undefined, not null. With undefined, Playwright looks for the browser
  // it would use by default.
  const executablePath = findChromium() ?? undefined;
  browser = await chromium.launch({ executablePath, args: headlessSwitches });
  page = await browser.newPage();
});
afterAll(() => browser.close());

/** What a click on an element, or Enter in it, does. */
const presses: [
  kind: 'search' | 'link' | 'serious' | 'press',
  way: 'click' | 'enter',
  html: string,
][] = [
  ['search', 'click', '<form action="/s"><input name="q"><button id="it">Go</button></form>'],
  ['search', 'click', '<form><input name="city"><button id="it">Find</button></form>'],
  ['search', 'enter', '<input id="it" type="search">'],
  ['press', 'enter', '<input id="it" name="q" aria-label="Message">'],
  ['press', 'enter', '<input id="it" placeholder="Search or add a label">'],
  ['press', 'click', '<form><input name="a"><input name="b"><button id="it">Find</button></form>'],
  [
    'press',
    'click',
    '<form method="get"><input type="password"><button id="it">Go</button></form>',
  ],
  ['press', 'click', '<form method="post"><textarea></textarea><button id="it">Go</button></form>'],
  ['press', 'enter', '<div id="it" contenteditable>Hi</div>'],
  ['press', 'click', '<button id="it">Show more</button>'],
  ['press', 'click', '<button id="it">Order by price</button>'],
  ['press', 'click', '<label id="it"><input type="checkbox"> Subscribe</label>'],
  ['press', 'click', '<input id="it" value="Buy milk">'],
  ['link', 'click', '<a href="/tea"><b id="it">Green tea</b></a>'],
  ['press', 'click', '<a id="it" href="#tea">Green tea</a>'],
  ['press', 'click', '<a id="it" href="javascript:join()">Green tea</a>'],
  ['link', 'click', '<a id="it" href="/tea" role="button">Green tea</a>'],
  ['press', 'click', '<a id="it" href="/tea" data-method="post">Green tea</a>'],
  ['press', 'click', `<a id="it" href="/tea?delete=1" onclick="return confirm('Sure?')">🗑</a>`],
  ['press', 'click', '<a id="it" href="/tea?delete=1" data-turbo-confirm="Sure?">🗑</a>'],
  ['link', 'click', '<a id="it" href="/tea" onclick="count()">Green tea</a>'],
  ['serious', 'click', '<a id="it" role="button" href="#">Delete</a>'],
  ['serious', 'click', '<a id="it" href="/go">Buy now</a>'],
  ['serious', 'click', '<a id="it" href="/x"><img alt="Checkout"></a>'],
  ['serious', 'click', '<button id="it"><span hidden>Show</span>Buy now</button>'],
  ['serious', 'click', '<div role="button" id="it">Оформить заказ</div>'],
  ['serious', 'click', '<div style="cursor:pointer">Pay now <i id="it">→</i></div>'],
  ['serious', 'click', '<p id="n">Purchase</p><b id="it" aria-labelledby="n">✓</b>'],
  [
    'serious',
    'click',
    `<div id="it" style="position: relative">${'Long tea. '.repeat(20)}<button style="position: absolute; inset: 0">Delete</button></div>`,
  ],
  [
    'serious',
    'click',
    '<label for="b" id="it">Go</label><input id="b" type="button" value="Acheter">',
  ],
  ['serious', 'click', '<form method="get"><button id="it">Order now</button></form>'],
  ['serious', 'enter', '<form><input id="it" name="size"><button>Bestellen</button></form>'],
];

test.each(presses)('%s: %s in %s', async (kind, way, html) => {
  await page.setContent(`<base href="http://tea.example/">${html}`);
  const press = await readPress(page.locator('#it'), way === 'enter');
  // Serious wins over the other kinds, so a row that expects `link`, `search` or `press` also
  // proves that `isSerious` returned false, as for “Order by price”.
  const other = press.link ? 'link' : press.form?.isSearch ? 'search' : 'press';
  expect(isSerious(press) ? 'serious' : other).toBe(kind);
});

test.each([
  ['cancel_order=true&_wpnonce=8f14e45fce', true],
  ['hide=12&sesskey=8f14e45fce', true],
  ['action=rollback&token=8f14e45fce%2B%5C', true],
  ['t=12&watch=topic&hash=8f14e45fce', true],
  ['action=RESPOND&rst=2&tok=MTQ3', true],
  ['id=12&how=up&auth=8f14e45fce', true],
  ['do=hide&csrfKey=8f14e45fce', true],
  ['action=lock;topic=17.0;b7a61c3f2=9f14e45fceea167a5a36dedd4bea2543', true],
  ['task=notify&id=17&9f14e45fceea167a5a36dedd4bea2543=1', true],
  ['id=12&token=', false],
  ['author=eve&page=2', false],
  ['hash=item3b9b2c3d4e:g:KzEAAOSw5ZBj', false],
  ['next=%2Fcart%3Ftoken%3D8f14e45fce', false],
  ['url=https%3A%2F%2Fcoffee.example%2Fdo%3Ftoken%3D8f14e45fce', true],
])('an address with “%s” changes something: %s', (query, expected) => {
  // One parameter that looks like a code is enough. After `;` is read as `&`, `b7a61c3f2` counts
  // by its name: nine hexadecimal characters with a digit and a letter. `token=` fails because it
  // is empty, `hash=item3b…` because its value is not hexadecimal. `url` is no code itself, so its
  // row is true only through the address nested in it.
  expect(changesByAddress(`https://tea.example/do?${query}`)).toBe(expected);
});

test('reads all values of a form, and names a list without its options', async () => {
  // The last word stands after 2,000 letters, so a value that was cut short would fail the
  // comparison.
  const text = `${'a'.repeat(2000)} Pay`;
  await page.setContent(`<form method="post">
    <label>Size <select><option>Small<option selected>Large</select></label>
    <select multiple name="Cups"><option selected>One<option selected>Two</select>
    <textarea name="Note">${text}</textarea>
    <input name="Key" type="password" value="hush"><button id="it">Go</button></form>`);
  const { form } = await readPress(page.locator('#it'), false);
  // `mayOrder` recognizes a password by exactly these four dots, so the mask must stay the same in
  // both places.
  expect(form?.fields).toEqual([
    ['Size', 'Large'],
    ['Cups', 'One, Two'],
    ['Note', text],
    ['Key', '••••'],
  ]);
});

test('a page cannot hide a field by its name or by its scripts', async () => {
  // On a form, a control named `elements` or `action` takes the place of the property with that
  // name. The script also replaces `value` and `matches` for code that runs among the page's own
  // scripts, where the note would read “Hello”.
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

// “Continue” does not say what it sends, so it may order, unless a masked password is among the
// fields. “Subscribe” says what it does without being an order, so it is false.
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
