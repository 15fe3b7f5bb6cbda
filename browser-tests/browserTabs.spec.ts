/*
 * Checks that many tabs of one browser can work at the same time without blocking each other or
 * losing messages. Both tests load the first page themselves and let openTabs add the others in
 * the same context, so that all share the connections to the engine. One counts answers in a
 * common chat, also after a tab is closed, and the other compares the lines of a room.
 */
import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';

// A browser opens at most six connections to one server, and further requests wait for a free
// one. Open tabs must therefore not use one connection each.
test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

/**
 * The given page counts as the first tab and must already be loaded, since only the added ones are
 * sent to the engine. With a count of 6, five are opened.
 */
async function openTabs(page: Page, engine: TestEngine, count: number): Promise<Page[]> {
  const pages = [page];
  while (pages.length < count) pages.push(await page.context().newPage());
  await Promise.all(pages.slice(1).map((each) => each.goto(engine.url)));
  return pages;
}

test('six tabs each send a message and show every answer once, also after one tab is closed', {
  tag: '@long',
}, async ({ page, engine }) => {
  test.slow();
  await page.goto(engine.url);
  const pages = await openTabs(page, engine, 6);
  const answers = (each: Page) =>
    each.locator('.message--assistant').filter({ hasText: 'You are welcome' });
  // Shared by all tabs, because they show the same chat. The third tab to send expects 3 answers,
  // its own and the two before.
  let answerCount = 0;
  const sendThanks = async (each: Page) => {
    const field = each.locator('#tolva-composer');
    await field.fill('thanks');
    await field.press('Enter');
    answerCount += 1;
    await expect(answers(each)).toHaveCount(answerCount);
  };
  // One after the other, since each call relies on the count that the previous one left.
  for (const each of pages) await sendThanks(each);

  await page.close();
  const others = pages.slice(1);
  // The first tab is gone, so the seventh answer has to reach the remaining five without it.
  await sendThanks(others[0] as Page);
  // Every window shows each answer exactly once.
  for (const each of others) await expect(answers(each)).toHaveCount(answerCount);
});

test('five tabs that show the same room receive all its messages', {
  tag: '@long',
}, async ({ page, engine }) => {
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'New Project Group' }).click();
  await page.getByLabel('Room name').fill('Summer fair');
  await page.getByRole('button', { name: 'Create group' }).click();
  await expect(page.getByRole('heading', { name: 'Summer fair' })).toBeVisible();
  const pages = await openTabs(page, engine, 5);
  for (const [index, each] of pages.entries()) {
    await each.locator('[data-r20a-group]').click();
    await each.locator('[data-r20a-input]').fill(`Line ${index}`);
    await each.locator('[data-r20a-input]').press('Enter');
    // An empty field shows that the line was accepted before the next tab writes, which fixes the
    // order of the lines.
    await expect(each.locator('[data-r20a-input]')).toHaveValue('');
  }
  const lines = pages.map((_, index) => `Line ${index}`);
  for (const each of pages) {
    // A list demands the same number of lines in the same order, so a lost, doubled or misplaced
    // one fails.
    await expect(each.locator('[data-r20a-msg] .r20a-msg__body > p')).toHaveText(lines);
  }
});
