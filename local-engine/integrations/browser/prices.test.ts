/*
 * Checks in a real Chromium which prices are read for a button, and which of them count when the
 * page is read again. The tests fill one shared page and call `readPrices` on the button with the
 * id `it`. Of its result, `lines` holds texts with their prices, while `compared` must stay equal
 * when an unrelated price changes and differ when the total does. Several tests read, change the
 * open page and read again, so the order of their steps matters.
 */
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

/**
 * Its label names no amount, so the prices found with it come from the page around it.
 */
const button = '<button id="it">Pay now</button>';

test.each([
  ['1.000,00 €', '1.000,00 €'],
  ['US$ 1,000.50 a month', 'US$ 1,000.50'],
  ['CHF 12.–', 'CHF 12.–'],
  ['EUR 12', 'EUR 12'],
  ['Tea<b>€12</b>', '€12'],
  ['1&nbsp;000,50&nbsp;₽', '1 000,50 ₽'],
  ['1 500 рублей', '1 500 рублей'],
  ['2 x 10 zł', '10 zł'],
  ['₹1,00,000', '₹1,00,000'],
  ['<div style="display:flex"><b>$</b><b>12</b></div>', '$ 12'],
  ['12<sup>99</sup> €', '12.99 €'],
  ['Gift of <input value="12"> €', '12 €'],
  ['<select><option>5 €<option selected>7 €</select>', '7 €'],
])('finds the amount in %s', async (html, amount) => {
  // The first paragraph holds a time, a count and a percentage. The comparison with a list of one
  // amount fails if any of them is taken for a price.
  await page.setContent(`<p>At 12:05, 3 cups, 50 % off</p><p>${html}</p>${button}`);
  expect((await readPrices(page.locator('#it'), true)).compared).toEqual([amount]);
});

/**
 * Gives “Green” for 1 € and “Black” for 2 €, each in a box with its own button. The test turns the
 * id `Black` into `it`.
 */
const teas = ['Green', 'Black'].map(
  (tea, index) => `<div><h2>${tea}</h2><b>${index + 1} €</b><button id="${tea}">Buy</button></div>`,
);

// The lists are compared whole, so a price from outside the expected part fails the test. In the
// third row, `form="f"` ties the button to a form elsewhere, which counts more than the fee right
// beside it. The field named `innerText` hides that property of the form.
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
  expect((await readPrices(page.locator('#it'), true)).lines).toEqual(lines);
});

test('a button that only sends a message does not read the prices of the whole page', async () => {
  const html = `Tea 10 €<section><form>Stamp 1 €</form><button id="it">Send</button></section>`;
  await page.setContent(html);
  const read = async () => (await readPrices(page.locator('#it'), false)).lines;
  expect(await read()).toEqual(['Stamp 1 €']);
  // Only the stamp loses its price, since “10 €” does not contain “1 €”. With false as the second
  // argument, the tea outside the section must then stay unread, unlike the total in the row about
  // the whole page above.
  await page.setContent(html.replace('1 €', ''));
  expect(await read()).toEqual([]);
});

const offer = '<p>Only today: Coffee <b id="other">99.00 €</b></p>';

/** Each names the amount to be paid (`total`), and another price that changes by itself (`other`). */
const tills: Record<string, { html: string; lines: string[] }> = {
  'a cart, with the total in another box': {
    html: `${offer}<div>Tea 10.00 €</div><div>Cup 3.00 €</div>
      <div><p>Total</p><p>incl. VAT</p><p id="total">13.00 €</p></div><div>${button}</div>`,
    lines: ['Only today: Coffee 99.00 €', 'Tea 10.00 €', 'Cup 3.00 €', 'incl. VAT: 13.00 €'],
  },
  'a till with the total in its button': {
    html: `${offer}<div>Tea</div><button id="it">Pay <b id="total">13.00 €</b></button>`,
    lines: ['Only today: Coffee 99.00 €', 'Pay 13.00 €'],
  },
  'a till that does not call it a total': {
    html: `<p>Only today: Cup <b id="other">3.00 €</b></p><a href="/tv">TV 499.00 €</a>
      <div><b id="total">13.00 €</b>${button}</div>`,
    lines: ['13.00 €'],
  },
  'a subscription by month or year': {
    html: `<a href="/">From <b id="other">99.00 €</b></a><form>
      <label><input type="radio" name="by">Monthly 5.00 €</label>
      <label><input type="radio" name="by" checked>Yearly <b id="total">48.00 €</b></label>
      <button id="it">Subscribe</button></form>`,
    lines: ['Monthly 5.00 €', 'Yearly 48.00 € ✓'],
  },
  'a free trial': {
    html: `<form><p>Total today <b>0.00 €</b></p><p>Then <b id="total">9.99 €</b> a month</p>
      <button id="it">Start</button></form><p>Save <b id="other">3.00 €</b></p>`,
    lines: ['Total today 0.00 €', 'Then 9.99 € a month'],
  },
  'a donation': {
    html: `<p>Total raised: <b id="other">990.00 €</b></p><form><button type="button">25.00 €</button>
      <button type="button" aria-pressed="true" id="total">50.00 €</button>
      <button id="it">Donate</button></form>`,
    lines: ['25.00 €', '50.00 € ✓'],
  },
  'a hotel with taxes': {
    html: `<p>Only 1 room left for <b id="other">340.00 €</b></p><table>
      <tr><td>2 nights<td>240.00 €<tr><td>City tax<td>12.00 €
      <tr><td>Total incl. taxes<td id="total">252.00 €</table>${button}`,
    lines: [
      'Only 1 room left for 340.00 €',
      '2 nights 240.00 €',
      'City tax 12.00 €',
      'Total incl. taxes 252.00 €',
    ],
  },
  'a Russian till': {
    html: `<p>Кофе <b id="other">2 990,00 ₽</b></p><p>Скидка 200,00 ₽</p>
      <p>К оплате: <b id="total">1 300,50 ₽</b></p>${button}`,
    lines: ['Кофе 2 990,00 ₽', 'Скидка 200,00 ₽', 'К оплате: 1 300,50 ₽'],
  },
  'a German till': {
    html: `<p>Kaffee <b id="other">99,00 €</b></p><p>Zwischensumme 10,00 €</p>
      <p>Gesamtbetrag inkl. MwSt. <b id="total">13,00 €</b></p>${button}`,
    lines: ['Kaffee 99,00 €', 'Zwischensumme 10,00 €', 'Gesamtbetrag inkl. MwSt. 13,00 €'],
  },
  'a Japanese till': {
    html: `<p>コーヒー <b id="other">9,900円</b></p><p>小計 1,200円</p>
      <p>合計（税込） <b id="total">1,320円</b></p>${button}`,
    lines: ['コーヒー 9,900円', '小計 1,200円', '合計（税込） 1,320円'],
  },
  'one of several invoices': {
    html: `${offer}<ul><li>Amount due <b id="total">13.00 €</b> ${button}
      <li>Amount due 500.00 € <button>Pay now</button></ul>`,
    lines: ['Amount due 13.00 €'],
  },
  'a cart with 4000 teas': {
    html: `${offer}${'<p>Tea 1.00 €</p><p>Milk 2.00 €</p>'.repeat(2000)}
      <p>Sugar 1.00 €</p><p>Cup 3.00 €</p><p>Total <b id="total">6,004.00 €</b></p>${button}`,
    lines: ['Tea 1.00 €', 'Milk 2.00 €', 'Sugar 1.00 €', 'Cup 3.00 €', 'Total 6,004.00 €'],
  },
};

/** Changes the last digit of an amount. */
const change = (id: string) =>
  page.locator(`#${id}`).evaluate((element) => {
    const text = element.textContent ?? '';
    // Only the last digit changes, without a carry: 13.00 becomes 13.01, and 9.99 becomes 9.90.
    // The amount differs in either case.
    element.textContent = text.replace(/\d(?=\D*$)/, (digit) => String((Number(digit) + 1) % 10));
  });

test.each(Object.entries(tills))('at %s, only the total must stay the same', async (_, till) => {
  const read = () => readPrices(page.locator('#it'), true);
  await page.setContent(till.html);
  const first = await read();
  // Lines may include the offer although it must not count in `compared`. Repeated texts are
  // listed once: 2,000 teas and 2,000 milks give two lines, and with sugar and cup they add up to
  // 6,004.00 €.
  expect(first.lines).toEqual(till.lines);
  await change('other');
  expect((await read()).compared).toEqual(first.compared);
  await change('total');
  // The other price is still changed here, but the step before showed that it makes no difference,
  // so this one comes from the total.
  expect((await read()).compared).not.toEqual(first.compared);
});

test.each([
  ['radio buttons', '<input type="radio" id="X"><label for="X">0 €</label>'],
  ['other buttons', '<button id="X">0 €</button>'],
])('notices that another price is chosen with %s', async (_, option) => {
  const options = [option.replaceAll('X', 'a'), option.replaceAll('X', 'b').replace('0', '5')];
  await page.setContent(`${options.join('')}${button}`);
  const readChosen = async (id: string) => {
    // `a` and `b` are the elements with these ids, which a browser offers as global variables. The
    // radio buttons have no `name` and so form no group: each must be set by itself. `checked`
    // serves them, and `ariaPressed` the other buttons.
    await page.evaluate(`for (const one of [a, b]) {
      one.checked = one.id === '${id}';
      one.ariaPressed = one.checked;
    }`);
    return (await readPrices(page.locator('#it'), true)).compared;
  };
  // The amounts stay the same in both readings, so only the mark tells which one is chosen.
  expect(await readChosen('a')).toEqual(['0 € ✓', '5 €']);
  expect(await readChosen('b')).toEqual(['0 €', '5 € ✓']);
});

const earlierTotal = '<p hidden>Total 10.00 €</p>';

/** What stands near the button while the total rises. Some of it only appears then. */
test.each([
  ['cheap things', 'Total <b id="total">10.00 €</b>', '<p>Bag 1.00 €</p>'],
  ['cheap things if it has no name', 'Tea <b id="total">10.00 €</b>', '<p>Bag 1.00 €</p>'],
  ['cheap totals', 'To pay <b id="total">10.00 €</b>', '<p>Total 1.00 €</p>'],
  ['what it was before', 'Total <b id="total">10.00 €</b>', earlierTotal],
  ['what it was before if it has no name', 'Tea <b id="total">10.00 €</b>', earlierTotal],
])('a page cannot hide a higher total behind %s', async (_, total, near) => {
  // Gives nine different amounts, from 1.00 to 1.08. “10.00” does not contain “1.00”, so the
  // earlier totals stay nine equal texts.
  const decoys = Array.from({ length: 9 }, (_, index) => near.replace('1.00', `1.0${index}`));
  await page.setContent(`<aside>${total}</aside><section>${decoys.join('')}${button}</section>`);
  const first = await readPrices(page.locator('#it'), true);
  expect(first.lines).toContainEqual(expect.stringContaining('10.00 €'));
  // Once the hidden paragraphs appear, “Total 10.00 €” is still on the page, nearer to the button
  // than the real total. The second reading must differ all the same.
  await page.evaluate(`total.textContent = '1,000.00 €';
    for (const one of document.querySelectorAll('[hidden]')) one.hidden = false`);
  const second = await readPrices(page.locator('#it'), true);
  expect(second.compared).not.toEqual(first.compared);
});

test('reads the prices around the frame of a button, in the order of the page', async () => {
  await page.setContent(`${offer}<p>Tea 12.00 €</p><div><p>Shipping 1.00 €</p>
    <iframe srcdoc='<p>Fee 2.00 €</p>${button}'></iframe><p>Total <b id="total">15.00 €</b></p></div>`);
  const read = () => readPrices(page.frameLocator('iframe').locator('#it'), true);
  const first = await read();
  // The fee comes from inside the frame and the total from the page around it. The offer, tea and
  // shipping are left out.
  expect(first.lines).toEqual(['Fee 2.00 €', 'Total 15.00 €']);
  // Both changed prices stand in the outer page, where `change` looks for them, while the button
  // is inside the frame.
  await change('other');
  expect((await read()).compared).toEqual(first.compared);
  await change('total');
  expect((await read()).compared).not.toEqual(first.compared);
});
