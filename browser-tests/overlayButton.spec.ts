/*
 * Checks where the floating `.tm1-pill` button stands and when it is hidden. Positions are reduced
 * to one number, the distance from the lower window edge, which is polled because the layout
 * settles some time after a click or a resize. At rest that number is 12, and it grows when a
 * control occupies the corner. The first test works in desktop windows, the second on a touch
 * screen.
 */
import type { Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { chooseInConversationMenu } from './conversationMenu';
import { expect, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

const overlayButton = (page: Page) => page.locator('.tm1-pill');
/**
 * `evaluate` takes a single argument, so name and detail travel together as a tuple. The detail
 * must be serializable.
 */
const dispatchPageEvent = (page: Page, name: string, detail: object = {}) =>
  page.evaluate(([event, data]) => dispatchEvent(new CustomEvent(event, { detail: data })), [
    name,
    detail,
  ] as const);

/** Returns the distance of the overlay button from the lower edge of the window. */
const getPlace = (page: Page) =>
  overlayButton(page).evaluateAll(([button]) =>
    button ? Math.round(window.innerHeight - button.getBoundingClientRect().bottom) : null,
  );

/** Expects the button directly above an element that lies in the corner of the window. */
async function expectAbove(page: Page, selector: string): Promise<void> {
  await expect
    .poll(async () => {
      const [control] = await getStableBoxes(page.locator(selector));
      // The lower edge of the button must lie 8 pixels above the top of the control. In a window
      // 900 high with a control at 800, that is 900 - 800 + 8 = 108. Each poll measures both sides
      // again, so a control that is still moving does no harm.
      return (await getPlace(page)) === Math.round((await getHeight(page)) - control.top + 8);
    })
    .toBe(true);
}

/** Expects the button in its corner, below the text field and on the right of the line there. */
async function expectBesideNote(page: Page): Promise<void> {
  // Polled first, because the comparisons further down run only once and need a button that has
  // arrived.
  await expect.poll(() => getPlace(page)).toBe(12);
  const [button, field] = await getStableBoxes(overlayButton(page), page.locator('form.composer'));
  expect(button.top).toBeGreaterThan(field.bottom);
  // The box of the note can be wider than its words. A range around its contents measures the text
  // itself.
  const textEnd = await page.locator('[data-ai-disclaimer]').evaluate((note) => {
    const text = document.createRange();
    text.selectNodeContents(note);
    return text.getBoundingClientRect().right;
  });
  expect(textEnd).toBeLessThan(button.left);
}

const getHeight = (page: Page) => page.evaluate(() => window.innerHeight);

async function openChat(page: Page, url: string): Promise<void> {
  await page.goto(url);
  await expect(page.locator('.chat-find590-open')).toBeAttached();
}

test('the overlay button stands in its corner, or above the controls there', async ({
  page,
  engine,
}) => {
  await page.setViewportSize({ width: 1440, height: 900 });
  await openChat(page, engine.url);
  await expect.poll(() => getPlace(page)).toBe(12);
  await chooseInConversationMenu(page, 'Split view');
  await expectAbove(page, '.split-pane-seq70__composer');
  await page.getByRole('button', { name: 'Close split view' }).click();
  await expect.poll(() => getPlace(page)).toBe(12);

  await page.setViewportSize({ width: 1100, height: 800 });
  await expectBesideNote(page);
  await dispatchPageEvent(page, 'tolva:open-automations-590');
  await expect.poll(() => getPlace(page)).toBe(12);
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true });

  test('sheets and the side panel hide the overlay button, and it follows the language', async ({
    page,
    engine,
  }) => {
    await openChat(page, engine.url);
    await expectBesideNote(page);
    // The first messages need no scrolling.
    await expect(page.locator('.chief60-start')).toBeVisible();
    const feed = page.locator('.chat-feed');
    // `scrollHeight` is never less than `clientHeight`, so 0 means that the whole feed fits.
    expect(await feed.evaluate((one) => one.scrollHeight - one.clientHeight)).toBe(0);

    await page.locator('[data-r20b-model-pill]').tap();
    await expect(overlayButton(page)).toBeHidden();
    await page.keyboard.press('Escape');
    await expect(overlayButton(page)).toBeVisible();
    await dispatchPageEvent(page, 'tolva:open-activity-590');
    await expect(overlayButton(page)).toBeHidden();
    // Several buttons can bear this name, and a locator with more than one match would make `tap`
    // fail.
    await page.getByRole('button', { name: 'Close panel' }).last().tap();
    await expect(overlayButton(page)).toBeVisible();
    await dispatchPageEvent(page, 'tolva:open-settings');
    await expect.poll(() => getPlace(page)).toBe(12);
    await page.locator('[data-r18-row="language"]').tap();
    await page.getByRole('button', { name: 'Русский' }).tap();
    await expect(overlayButton(page)).toHaveText('TolvaRU');
    // The text field has to be back on the screen before the last check, which measures
    // `form.composer`.
    await page.goBack();
    await page.goBack();
    await expectBesideNote(page);
  });
});
