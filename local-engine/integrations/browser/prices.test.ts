import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium, headlessSwitches } from './findChromium.mjs';
import { readPrices } from './prices';

let browser: Browser;
let page: Page;

beforeAll(async () => {
  const executablePath = findChromium() ?? undefined;
  browser = await chromium.launch({ executablePath, args: headlessSwitches });
  page = await browser.newPage();
});
afterAll(() => browser.close());

const button = '<button id="it">Pay now</button>';

test.each([
  ['1.000,00 €', '1.000,00 €'],
  ['US$ 1,000.50 a month', 'US$ 1,000.50'],
  ['CHF 12.–', 'CHF 12.–'],
  ['EUR 12', 'EUR 12'],
  ['1&nbsp;000,50&nbsp;₽', '1 000,50 ₽'],
  ['1 500 рублей', '1 500 рублей'],
  ['2 x 10 zł', '10 zł'],
  ['₹1,00,000', '₹1,00,000'],
  ['<div style="display:flex"><b>$</b><b>12</b></div>', '$ 12'],
  ['12<sup>99</sup> €', '12.99 €'],
  ['Gift of <input value="12"> €', '12 €'],
  ['<select><option>5 €<option selected>7 €</select>', '7 €'],
])('finds the amount in %s', async (html, amount) => {
  await page.setContent(`<p>At 12:05, 3 cups, 50 % off</p><p>${html}</p>${button}`);
  const prices = await readPrices(page.locator('#it'), true);
  expect(prices.flatMap(({ amounts }) => amounts)).toEqual([amount]);
});

const teas = ['Green', 'Black'].map(
  (tea, index) => `<div><h2>${tea}</h2><b>${index + 1} €</b><button id="${tea}">Buy</button></div>`,
);

test.each([
  [
    'its form',
    `Free from 50 € <form><p>Tea <s>20 €</s> 10 €</p><p>Total</p><p>13 €</p>${button}</form>`,
    ['Tea (20 €) 10 €', 'Total: 13 €'],
  ],
  [
    'the section around its form',
    `Free from 50 € <section>Total 10 €<form>${button}</form></section>`,
    ['Total 10 €'],
  ],
  [
    'a form elsewhere',
    `<form id="f"><input name="innerText">Total 10 €</form><p>Fee 1 € <button id="it" form="f">Pay</button></p>`,
    ['Total 10 €'],
  ],
  [
    'the product, and not its neighbours in a list',
    teas.join('').replace('id="Black"', 'id="it"'),
    ['Black: 2 €'],
  ],
  [
    'the whole page, if no part names a price',
    `<p>Total 10 €</p><div>${button}</div>`,
    ['Total 10 €'],
  ],
])('reads the prices that belong to a button: those of %s', async (_, html, lines) => {
  await page.setContent(html);
  const prices = await readPrices(page.locator('#it'), true);
  expect(prices.map(({ text }) => text)).toEqual(lines);
});

test('a button that only sends a message does not read the prices of the whole page', async () => {
  const html = `Tea 10 €<section><form>Stamp 1 €</form><button id="it">Send</button></section>`;
  await page.setContent(html);
  const read = async () => (await readPrices(page.locator('#it'), false)).map(({ text }) => text);
  expect(await read()).toEqual(['Stamp 1 €']);
  await page.setContent(html.replace('1 €', ''));
  expect(await read()).toEqual([]);
});
