/*
 * Checks in a real Chromium how typed texts are found in sent values, and which fields and earlier
 * texts of a page are listed. Both tests share one page and a tab with just the members needed
 * here, so each sets its own content and starts with fresh `TypedTexts`.
 */
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium, headlessSwitches } from './findChromium.mjs';
import type { Tab } from './tab';
import { TypedTexts } from './typedTexts';

let browser: Browser;
let page: Page;
let tab: Tab;

beforeAll(async () => {
  const executablePath = findChromium() ?? undefined;
  browser = await chromium.launch({ executablePath, args: headlessSwitches });
  page = await browser.newPage();
  const findElement = async (ref: unknown) => page.locator(`#${ref}`);
  tab = { documentId: 'first', page, findElement } as Partial<Tab> as Tab;
});
afterAll(() => browser.close());

test('recognises typed texts in what a page sends, but not passwords that resemble them', async () => {
  await page.setContent('<input id="note"><input id="key" type="password">');
  const texts = new TypedTexts();
  await texts.add('thread', tab, 'note', '2');
  await texts.add('thread', tab, 'note', 'Allergic to nuts,\nand 7 years old');
  await texts.add('thread', tab, 'key', 'open sesame');
  // The lone `2` matches as a whole, and `gic to nu` because its seven letters without spaces
  // reach the minimum of six for a part.
  const sent = ['2', 'id=1;ALLERGIC TO NUTS, AND 7 YEARS OLD', 'gic to nu'];
  expect(sent.filter((value) => !texts.has(value))).toEqual([]);
  // `hush2` merely contains the short `2`, and `years` has five letters, one too few for a part.
  expect(['hush2', 'years', 'open sesame', ''].filter((value) => texts.has(value))).toEqual([]);
});

test('lists the fields as they are now, and earlier texts until the user has agreed', async () => {
  await page.setContent('<input id="to" name="To"><input id="gift" name="Gift" type="checkbox">');
  const texts = new TypedTexts();
  await texts.add('thread', tab, 'to', 'Ber');
  await texts.add('thread', tab, 'gift', '');
  await page.fill('#to', 'Berlin');
  const read = (shown: [string, string][] = []) => texts.readUnshown(tab, shown, undefined);
  // `Ber` is not listed as earlier, because `Berlin` still contains it.
  expect(await read()).toEqual({ fields: [['To', 'Berlin']], earlier: [] });
  expect(await read([['To', 'Berlin']])).toEqual({ fields: [], earlier: [] });
  // A person has replaced the text.
  await page.fill('#to', 'Rome');
  expect(await read()).toEqual({ fields: [['To', 'Rome']], earlier: [['To', 'Ber']] });
  texts.approve(tab);
  expect(await read()).toEqual({ fields: [['To', 'Rome']], earlier: [] });
  // Stands for a newly loaded page: texts are listed by document id, so those of `first` drop out.
  tab.documentId = 'second';
  expect(await read()).toEqual({ fields: [], earlier: [] });
});
