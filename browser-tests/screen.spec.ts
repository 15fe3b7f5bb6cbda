/*
 * Checks how a user watches and controls a bot's browser, in the side panel, in the large view and
 * on a phone. The tests ask the engine to post a screen message or open the computer view, then
 * act on the picture. SimulatedBotBrowser stands at the other end: it sends pictures and records
 * in its actions list what the page passed on. Most positions and keys are therefore checked in
 * that list and not in the page.
 */
import type { Locator, Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { test as base, expect, type TestEngine } from './engine';
import { expectAccessible } from './expectAccessible';
import { findLivePreview } from './findLivePreview';
import { SimulatedBotBrowser } from './simulatedBotBrowser';

/**
 * The simulated browser is attached before the test body runs, and so before the page is opened.
 * Playwright sets up a fixture only for tests that name it, so the first phone test runs without
 * one. The code after use runs when the test has ended.
 */
const test = base.extend<{ botBrowser: SimulatedBotBrowser }>({
  botBrowser: async ({ page }, use) => {
    const browser = new SimulatedBotBrowser();
    await browser.attach(page);
    await use(browser);
    browser.close();
  },
});

/**
 * The composer becomes enabled only after the page has started, so waiting for it keeps later
 * clicks and keys from coming too early.
 */
async function openChat(page: Page, engine: TestEngine): Promise<void> {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
}

/** Converts a position in the bot's page of 1280 × 800 to a position in the window. */
async function toWindowPosition(picture: Locator, x: number, y: number): Promise<[number, number]> {
  const [box] = await getStableBoxes(picture);
  // The picture keeps its proportions and is centred, so empty strips can lie beside it or above
  // and below it. In a box of 640 × 500 at the corner of the window, the scale is min(0.5, 0.625)
  // = 0.5. The picture is then 400 high and starts at 50, and the position (640, 200) becomes
  // (320, 150).
  const scale = Math.min(box.width / 1280, box.height / 800);
  const left = box.left + (box.width - 1280 * scale) / 2;
  const top = box.top + (box.height - 800 * scale) / 2;
  return [left + x * scale, top + y * scale];
}

test('the panel opens when a bot shows its screen, and the user takes and returns control', async ({
  page,
  engine,
  botBrowser,
}) => {
  await openChat(page, engine);
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const picture = page.getByAltText("Bot's browser screen");
  // If the screen message of the bot arrives before the page has loaded, the panel does not open.
  // The test therefore repeats the message.
  await expect(async () => {
    await engine.control({ do: 'say', botId: bots[0]?.id, message: { kind: 'screen' } });
    await expect(picture).toBeVisible({ timeout: 3000 });
  }).toPass();

  await page.getByRole('button', { name: 'Take control' }).click();
  const stage = page.locator('[data-side577-stage]');
  await expect(stage).toHaveClass(/is-controlling/);
  await expect(page.getByRole('button', { name: /give back to bot/ })).toBeEnabled();

  // When the bot's screen changes, only the address of one image in the panel may change.
  const changes = await page.evaluateHandle(() => {
    // The handle refers to this array in the page, and the observer goes on adding to it. Each
    // jsonValue call below therefore reads the entries collected up to that moment.
    const seen: string[] = [];
    const note = ({ target, attributeName }: MutationRecord) =>
      seen.push(`${target.nodeName} ${attributeName}`);
    new MutationObserver((list) => list.forEach(note)).observe(
      document.querySelector('.side577') as Element,
      { subtree: true, childList: true, characterData: true, attributes: true },
    );
    return seen;
  });
  botBrowser.showPicture(1);
  // The whole list is compared, so a single extra change of an element, a text or an attribute in
  // the panel fails the test.
  await expect.poll(() => changes.jsonValue()).toEqual(['IMG src']);

  await page.mouse.click(...(await toWindowPosition(picture, 640, 200)));
  await page.keyboard.type('a');
  await page.keyboard.press('Escape');
  // Actions arrive with a delay. Waiting for the last key first means that the click and the
  // letter, which were sent earlier, can then be read without waiting.
  await expect
    .poll(() => botBrowser.actions.at(-1))
    .toMatchObject({ eventType: 'keyUp', key: 'Escape' });
  const press = botBrowser.actions.find(({ eventType }) => eventType === 'mousePressed');
  // The position was scaled to the window and back, so a distance of a few pixels is allowed for
  // rounding.
  expect(Math.hypot(Number(press?.x) - 640, Number(press?.y) - 200)).toBeLessThan(5);
  expect(botBrowser.actions.some(({ text }) => text === 'a')).toBe(true);

  // All keys go to the bot's page, except F6, which moves the focus out of it.
  await page.keyboard.press('F6');
  // If F6 had not released the keyboard, this Tab would go to the bot's page and the stage would
  // keep the focus.
  await page.keyboard.press('Tab');
  await expect(stage).not.toBeFocused();

  // The user keeps control after changing the tab, and gets it back after a lost connection.
  const tabs = page.getByRole('tablist', { name: 'Panel mode' });
  const words = ['Screen', 'Preview', 'Activity', 'Computer', 'Files', 'Data'];
  await expect(tabs.getByRole('tab')).toHaveText(words);
  await page.locator('[data-side577-tab-computer]').click();
  await (await findLivePreview(page)).click();
  await expect(page.getByText("You're in control")).toBeVisible();
  await expectAccessible(page, '.comp589');
  botBrowser.disconnect();
  await expect(page.getByText('Reconnecting…')).toBeVisible();
  await expect(page.getByText("You're in control")).toBeVisible();
  // A set drops duplicates, so a size of 1 means that the page used the same viewer id after the
  // reconnection as before. No recorded id at all would fail as well.
  expect(new Set(botBrowser.viewerIds).size).toBe(1);

  // While the user controls the browser, Escape closes nothing, wherever the focus is.
  const view = page.locator('.comp589-browser');
  await view.getByRole('button', { name: 'Fullscreen' }).click();
  await page.keyboard.press('Escape');
  // This click also proves that Escape did not leave the fullscreen view, because “Collapse” has
  // to be there still.
  await view.getByRole('button', { name: 'Collapse' }).click();

  // When a click moves the focus out of the page, the clicked button must not move.
  await page.keyboard.press('Tab');
  await page.locator('.comp589-stage').focus();
  await expect(page.getByText(/F6 leads back/)).toBeVisible();
  await view.getByRole('button', { name: 'Reload page' }).click();
  await expect.poll(() => botBrowser.actions.at(-1)).toMatchObject({ type: 'reload' });
  await view.getByRole('button', { name: /give back to bot/ }).click();
  await expect(page.getByText('Watching')).toBeVisible();
  // With control returned, Escape belongs to the app again and closes the panel.
  await page.keyboard.press('Escape');
  await expect(page.locator('.side577')).toHaveCount(0);
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 360, height: 640 }, hasTouch: true, isMobile: true });

  test('the panel opens by itself until the user closes it', async ({ page, engine }) => {
    await openChat(page, engine);
    const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
    const postMessage = (message: object) =>
      engine.control({ do: 'say', botId: bots[0]?.id, message });
    const panel = page.locator('[data-side577]');
    await expect(async () => {
      await postMessage({ kind: 'screen' });
      await expect(panel).toBeVisible({ timeout: 3000 });
    }).toPass();
    await panel.locator('[data-side577-close]').tap();
    // From here on the panel must stay closed. New screen messages may only raise the number on
    // the button, and the test waits for each number before it goes on.
    await expect(panel).toHaveCount(0);
    const button = page.getByRole('button', { name: 'Bot screen · new activity' });
    for (const count of ['1', '2']) {
      await postMessage({ kind: 'screen' });
      await expect(button).toHaveText(count);
    }
    await expect(panel).toHaveCount(0);
  });

  test('controls the browser of a bot by touch, including scrolling and a password', async ({
    page,
    engine,
    botBrowser,
  }) => {
    await openChat(page, engine);
    await page.evaluate(() => window.dispatchEvent(new Event('tolva:open-computer-590')));
    const tabs = ['Screen', 'Preview', 'Activity', 'Computer', 'Files', 'Data'];
    // The rendered text is compared, so text that the phone layout hides does not count.
    await expect(page.getByRole('tab')).toHaveText(tabs, { useInnerText: true });
    await (await findLivePreview(page)).tap();
    const view = page.getByRole('dialog', { name: 'Browser · live' });
    await view.getByRole('button', { name: 'Take control' }).tap();
    const picture = view.getByAltText("Bot's browser screen");

    await page.touchscreen.tap(...(await toWindowPosition(picture, 100, 700)));
    const lock = view.getByRole('button', { name: /^Secret input/ });
    await lock.tap();
    // The label pattern also fits the lock button, so the locator is narrowed to the input
    // element.
    const field = view.getByLabel(/^Secret input/).and(view.locator('input'));
    await expect(field).toHaveAttribute('type', 'password');
    await field.fill('open sesame');
    await view.getByRole('button', { name: 'Send text' }).tap();
    // “open sesame” has 4 + 1 + 6 = 11 characters. The message gives only the length, and the
    // field is emptied.
    await expect(view.getByText('Sent 11 characters')).toBeVisible();
    await expect(field).toHaveValue('');
    await view.getByRole('button', { name: 'Scroll down' }).tap();
    await expect.poll(() => botBrowser.actions.at(-1)).toMatchObject({ deltaY: 360 });
    // Each action is reduced to its text or, without one, to its event type, and actions with
    // neither are dropped. The exact list shows that the tap became one move, press and release,
    // and that the password went out as one text and not key by key.
    const done = botBrowser.actions.map(({ eventType, text }) => text ?? eventType).filter(Boolean);
    const tap = ['mouseMoved', 'mousePressed', 'mouseReleased'];
    expect(done).toEqual([...tap, 'open sesame', 'mouseWheel']);

    // All controls are large enough for a thumb, and none is outside the window.
    const buttons = await view.locator('button:visible, input:visible').all();
    for (const button of buttons) {
      const [{ width, height, right }] = await getStableBoxes(button);
      expect(Math.min(width, height)).toBeGreaterThanOrEqual(44);
      expect(right).toBeLessThanOrEqual(360);
    }
    // The on-screen keyboard covers half of the window, and the field moves up.
    await page.setViewportSize({ width: 360, height: 340 });
    // A ratio of 1 requires the whole element to be visible, so the field and the picture must
    // both fit into the 340 pixels that are left.
    await expect(field).toBeInViewport({ ratio: 1 });
    await expect(picture).toBeInViewport({ ratio: 1 });
    await expectAccessible(page, '.r13-live');

    await view.getByRole('button', { name: /give back to bot/ }).tap();
    await expect(view.getByRole('button', { name: 'Take control' })).toBeVisible();
    // Going back closes the view but stays in the app, as the button used next to open the view
    // again shows.
    await page.goBack();
    await expect(view).toHaveCount(0);
    await page.getByRole('button', { name: 'Comfortable mode' }).tap();
    await expect(view).toBeVisible();
  });
});
