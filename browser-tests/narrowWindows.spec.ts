/*
 * Checks that tabs, banners and title bars still fit when width or height is scarce: in a desktop
 * window split between two chats, and on a phone held upright or sideways, partly with Russian
 * labels. The tests bring the page into the wanted state through engine commands, window events
 * and taps, and then measure it. `getStableBoxes` takes several locators and returns their boxes
 * in the same order.
 */
import { getStableBoxes } from './boundingBoxes';
import { chooseInConversationMenu } from './conversationMenu';
import { expect, test } from './engine';
import { GUEST_HOST, signInByEmail } from './guest';

// The engine is given `GUEST_HOST` as well, because the offline test opens the page under that
// name.
test.use({ engineEnv: { TOLVA_PACE: 'fast', TOLVA_HOSTS: GUEST_HOST } });

test('the tabs of the side panel fit beside its buttons, and chat tabs stay readable', async ({
  page,
  engine,
}) => {
  await page.setViewportSize({ width: 1440, height: 900 });
  await engine.control({ do: 'populate', bots: 7, threads: 0 });
  await page.goto(engine.url);
  // The event below has no effect unless the page already listens, so this waits for a late part
  // of the page first.
  await expect(page.locator('.chat-find590-open')).toBeAttached();
  await page.evaluate(() => dispatchEvent(new CustomEvent('tolva:open-activity-590')));
  const panel = page.locator('[data-side577]');
  await expect(panel.getByRole('button', { name: 'Refresh activity' })).toBeVisible();
  const tabs = panel.getByRole('tablist');
  // `scrollWidth` is larger than `clientWidth` when the content does not fit. A difference of 0
  // means that no tab is cut off.
  expect(await tabs.evaluate((row) => row.scrollWidth - row.clientWidth)).toBe(0);
  await panel.getByRole('button', { name: 'Close panel' }).click();

  const bots = page.locator('.r18-sb__list .r18-sb__select');
  for (let at = 0; at < 7; at += 1) await bots.nth(at).click();
  await expect(page.locator('.chat-tab')).toHaveCount(7);
  await chooseInConversationMenu(page, 'Split view');
  await expect(page.getByRole('region', { name: 'Second chat' })).toBeVisible();
  const widths = await page
    .locator('.chat-tab')
    .evaluateAll((all) => all.map((tab) => tab.getBoundingClientRect().width));
  // Seven tabs of 130 pixels need at least 910, which may be more than the split view leaves. The
  // tabs may then overflow but not shrink further, so the selected one must be scrolled fully into
  // view.
  expect(Math.min(...widths)).toBeGreaterThanOrEqual(130);
  await expect(page.locator('.chat-tab.is-selected')).toBeInViewport({ ratio: 1 });
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true });

  test('held sideways, only banners that report a state stay above the chat', async ({
    page,
    engine,
  }) => {
    await page.goto(engine.url);
    const advice = page.getByText('A practice bot answers for now');
    await expect(advice).toBeVisible();
    // Swapping width and height has the effect of turning the phone.
    await page.setViewportSize({ width: 844, height: 390 });
    await expect(advice).toBeHidden();
    // Ten minutes without streams, so the connection does not come back while the banner is
    // awaited.
    await engine.control({ do: 'cut-streams', ms: 600_000 });
    await expect(page.locator('.outbox-banner')).toBeVisible();
  });

  test('the offline banner has its button beside its text', async ({ page, engine }) => {
    // An init script runs before the page's own scripts on every load, so the language is already
    // set at the first render.
    await page.addInitScript(() => localStorage.setItem('tolva.ui.lang', 'ru'));
    // An engine on the same computer is reachable without a network.
    await page.goto(engine.url.replace('127.0.0.1', GUEST_HOST));
    await expect(page.getByLabel('Код подключения')).toBeVisible();
    await signInByEmail(page, engine);
    await page.reload();
    await expect(page.locator('.chat-find590-open')).toBeAttached();
    await page.context().setOffline(true);
    const banner = page.locator('.outbox-banner.is-offline');
    await expect(banner).toContainText('Нет сети');
    const [text, button] = await getStableBoxes(
      banner.locator('.chat-banner__text'),
      banner.getByRole('button'),
    );
    expect(button.left).toBeGreaterThanOrEqual(text.right);
    // Top plus bottom is twice the middle of a box, so the middles may be less than 1.5 pixels
    // apart. A text from 100 to 120 and a button from 96 to 126 give 222 − 220 = 2, which passes.
    expect(Math.abs(button.top + button.bottom - text.top - text.bottom)).toBeLessThan(3);
  });

  test('the bars of rooms and settings are low in Russian, too', async ({ page, engine }) => {
    const headers = { origin: engine.url, 'idempotency-key': 'repairs' };
    const data = { title: 'Ремонт', trustTier: 'family_full', humans: [], bots: [] };
    await page.request.post(`${engine.url}/api/rooms`, { headers, data });
    await page.addInitScript(() => localStorage.setItem('tolva.ui.lang', 'ru'));
    await page.goto(engine.url);
    await page.getByRole('button', { name: 'Боты и диалоги' }).tap();
    await page.getByRole('tab', { name: 'Команда' }).tap();
    await page.getByRole('button', { name: /Ремонт/ }).tap();
    const [bar] = await getStableBoxes(page.locator('.r20a-ribbon__bar'));
    // A title or button that wraps onto a second line would make the bar higher than this.
    expect(bar.height).toBeLessThanOrEqual(44);

    await page.evaluate(() => dispatchEvent(new CustomEvent('tolva:open-settings')));
    const [back, title] = await getStableBoxes(
      page.getByRole('button', { name: 'Назад в чат' }),
      page.locator('.mobile-pane-w1').getByText('Настройки', { exact: true }),
    );
    expect(title.left).toBeGreaterThanOrEqual(back.right);
    expect(Math.abs(back.top + back.bottom - title.top - title.bottom)).toBeLessThan(3);
  });
});
