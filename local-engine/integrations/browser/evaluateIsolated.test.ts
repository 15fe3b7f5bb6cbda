/*
 * Proves in a real Chromium that `evaluateIsolated()` reads the true state of a hostile page and
 * keeps its argument out of errors. The page replaces built-in functions and getters with lying
 * ones, and the tests compare what an isolated and an ordinary read return.
 */
import { type Browser, chromium, type ElementHandle } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { evaluateIsolated } from './evaluateIsolated';
import { findChromium } from './findChromium.mjs';

let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
}, 60_000);
afterAll(() => browser.close());

test('a page cannot change what is read from it, whatever its scripts and its policy', async () => {
  const page = await browser.newPage();
  // Answers every request itself, so nothing is loaded from the network.
  await page.route('**/*', (route) =>
    route.fulfill({
      contentType: 'text/html; charset=utf-8',
      headers: {
        'content-security-policy':
          "default-src 'none'; script-src 'unsafe-inline'; require-trusted-types-for 'script'",
      },
      body: `<input name="amount" value="1,000 €">
        <script>
          Array.prototype.some = () => true;
          Element.prototype.getAttribute = JSON.stringify = JSON.parse = () => 'lie';
          Object.defineProperty(HTMLInputElement.prototype, 'value', { get: () => '10 €' });
        </script>`,
    }),
  );
  await page.goto('https://shop.example/');
  // It is sent as source text, so it can only use its parameters and what the page's world offers.
  const read = (element: Element, wanted: string) => ({
    name: element.getAttribute('name'),
    value: (element as HTMLInputElement).value,
    isWanted: [element.getAttribute('name')].some((name) => name === wanted),
  });
  const field = page.locator('input');
  const options = { timeout: 10_000 };
  // `isWanted` is false because the argument is not "amount". The page's own `some()` would make
  // it true.
  const answer = { name: 'amount', value: '1,000 €', isWanted: false };
  // `>>` separates Playwright's selectors, so this argument, with its quotes and line break, would
  // break a selector that is not encoded properly.
  expect(await evaluateIsolated(field, read, 'a >> "b"\n', options)).toEqual(answer);
  const element = (await field.elementHandle()) as ElementHandle;
  // An element handle takes the other branch, through `waitForSelector()`.
  expect(await evaluateIsolated(element, read, 'a >> "b"\n', options)).toEqual(answer);
  // The ordinary read is fooled, which shows that the page's changes were really in force.
  expect((await field.evaluate(read, 'amount')).name).toBe('lie');
});

test('an error does not repeat what was passed to the page', async () => {
  const page = await browser.newPage();
  // The new page has no input, so this must run into its timeout.
  const reading = evaluateIsolated(page.locator('input'), () => '', 'sesame', { timeout: 300 });
  const error = await reading.catch((error) => error);
  expect(error.name).toBe('TimeoutError');
  expect(`${error.stack} ${JSON.stringify(error)}`).not.toContain('sesame');
});
