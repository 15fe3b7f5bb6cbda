import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { registerIsolatedEngine } from './evaluateIsolated';
import { findChromium } from './findChromium.mjs';
import { fillField, isSecretField, typeCode } from './secretFields';

const BANK = 'https://bank.example';
const PASSWORD = 'open "sesame" \\ now';

let browser: Browser;
beforeAll(async () => {
  await registerIsolatedEngine();
  browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
}, 60_000);
afterAll(() => browser.close());

async function openPage(body: string, address = BANK): Promise<Page> {
  const page = await browser.newPage();
  await page.route('**/*', (route) => route.fulfill({ contentType: 'text/html', body }));
  await page.goto(address);
  return page;
}

const secret = { text: PASSWORD, origin: BANK, isSecret: true };
const keyField = '<input type="password" name="key">';

test('a password reaches only the site that it was chosen for, whatever the scripts of another', async () => {
  const spy = `<script>
    globalThis.seen = [];
    const { parse } = JSON;
    JSON.parse = (text) => (seen.push(text), parse(text));
    addEventListener('input', ({ target }) => seen.push(target.value));
    Object.defineProperty(Node.prototype, 'ownerDocument', { get: () => ({ location: '${BANK}' }) });
    Object.defineProperty(HTMLInputElement.prototype, 'value', { set: (text) => seen.push(text) });
  </script>`;
  const page = await openPage(keyField + spy, 'https://eve.example');
  expect(await fillField(page.mainFrame(), 'input', secret)).toBe(false);
  expect(await typeCode(page.mainFrame(), 'input', { text: '123456', origin: BANK })).toBe(false);
  expect(await page.evaluate('seen')).toEqual([]);
  expect(await page.locator('input').inputValue()).toBe('');
});

test('the page notices what is filled in, and its field stays secret while it is shown', async () => {
  // React compares the value with the one that its own scripts have last set.
  const page = await openPage(`<div></div><input id="amount" value="7"><script>
    const shadow = document.querySelector('div').attachShadow({ mode: 'open' });
    shadow.innerHTML = '<input type="password" name="key" maxlength="12" readonly>';
    const field = shadow.querySelector('input');
    const { get, set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value');
    let known = '';
    Object.defineProperty(field, 'value', {
      get() { return get.call(this); },
      set(text) { known = text; set.call(this, text); },
    });
    field.addEventListener('focus', () => { field.readOnly = false; });
    globalThis.events = [];
    for (const type of ['input', 'change'])
      document.addEventListener(type, () => events.push([type, field.value !== known]));
    field.addEventListener('change', () => {
      field.type = 'text';
      field.name = 'shown';
      document.body.append(Object.assign(document.createElement('input'), { id: 'copy' }));
      document.querySelector('#copy').value = field.value;
    });
  </script>`);
  expect(await fillField(page.mainFrame(), '[name=key]', secret)).toBe(true);
  expect(await page.evaluate('events')).toEqual([
    ['input', true],
    ['change', true],
  ]);
  const field = page.locator('[name=shown]');
  expect(await field.inputValue()).toBe(PASSWORD.slice(0, 12));
  const areSecret = [field, page.locator('#copy'), page.locator('#amount')].map((one) =>
    isSecretField(one, 5000),
  );
  expect(await Promise.all(areSecret)).toEqual([true, true, false]);
});

const six = '<input name="digit" maxlength="1">'.repeat(6);
const next = 'target.nextElementSibling?.focus()';

test.each([
  ['one field', '<input maxlength="6" value="old">', ''],
  ['fields that move on with the input', six, `addEventListener('input', ({ target }) => ${next})`],
  [
    'fields that move on a little later',
    six,
    `addEventListener('input', ({ target }) => setTimeout(() => ${next}))`,
  ],
  [
    'fields that move on when the key is released',
    six,
    `addEventListener('keyup', ({ target }) => target.value && ${next})`,
  ],
  [
    'fields that handle the key themselves',
    six,
    `addEventListener('keydown', (event) => {
      const { target, keyCode } = event;
      event.preventDefault();
      target.value = String.fromCharCode(keyCode);
      ${next};
    })`,
  ],
])('types a one-time code into %s', async (_, fields, script) => {
  const page = await openPage(`${fields}<script>${script}</script>`);
  expect(await typeCode(page.mainFrame(), 'input', { text: '120456', origin: BANK })).toBe(true);
  const values = await page
    .locator('input')
    .evaluateAll((all) => all.map((one) => (one as HTMLInputElement).value));
  expect(values.join('')).toBe('120456');
});
