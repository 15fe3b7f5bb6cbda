/*
 * Checks how canvas pages are saved, filled with new data, shared by link or file, and kept apart
 * from the engine. All tests but the last plant a bot reply with postBotMessage before the
 * workspace loads, and then work on it through the library or the canvas. The last one creates its
 * share through the API and lets the page itself try to get out. Where a link is opened, the
 * visitor's view is compared with what the owner set: the PIN, the revocation and the frame that
 * holds the page.
 */
import type { Page } from '@playwright/test';
import { expect, strangerState, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { extendAppTimeout } from './extendAppTimeout';

test.use({ engineEnv: { TOLVA_PACE: 'fast' }, viewport: { width: 1440, height: 900 } });
test.beforeEach(({ page }) => extendAppTimeout(page));

/**
 * The message goes to the first bot in the engine's list, with exactly the given content, so the
 * tests do not depend on what a model would answer.
 */
async function postBotMessage(engine: TestEngine, message: Record<string, unknown>) {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  await engine.control({ do: 'say', botId: bots[0]?.id, message });
}

async function openLibrary(page: Page) {
  await page.getByRole('button', { name: 'Add to message' }).click();
  await page.getByRole('menuitem', { name: /^My tools/ }).click();
  return page.getByRole('dialog', { name: 'My tools' });
}

/**
 * In the canvas the app sits two frames deep. A shared page, by contrast, is reached through a
 * single frame further down.
 */
const getApp = (page: Page) =>
  page.locator('.canvas-seq70').frameLocator('iframe').frameLocator('iframe');

test('a saved itinerary keeps its checked items, and can be refreshed with real data', async ({
  page,
  engine,
}) => {
  // These two items are the whole plan. After the refresh below, the counter must therefore read
  // "0 of 2 done" instead of counting the 15 items of the sample.
  const days = [{ day: 'Monday', title: 'Bergen', items: ['09:00 Fish market', '11:00 Fløyen'] }];
  await postBotMessage(engine, {
    text: `Your plan:\n\n\`\`\`json\n${JSON.stringify({ days })}\n\`\`\``,
  });
  await page.goto(engine.url);
  let library = await openLibrary(page);
  await library.getByRole('tab', { name: 'Templates' }).click();
  const template = library.getByRole('listitem').filter({ hasText: 'Day-by-day itinerary' });
  await template.getByRole('button', { name: 'Save to My tools' }).click();
  await expect(library.getByText('Saved to My tools')).toBeVisible();
  await expectAccessible(page, '[data-library-seq78]');
  await template.getByRole('button', { name: 'Open' }).click();
  // Opening a tool closes the library, which is why openLibrary is called again each time it is
  // needed.
  await expect(library).toHaveCount(0);

  await getApp(page).getByLabel('Check in, Alfama').check();
  await getApp(page).getByLabel('Pena Palace').check();
  await expect(getApp(page).getByText('2 of 15 done')).toBeVisible();
  await page.getByRole('button', { name: 'Close canvas' }).click();

  // The reload discards everything the page held in memory, so the two checked items can only come
  // back from what was saved.
  await page.reload();
  library = await openLibrary(page);
  await library.getByRole('button', { name: /^Day-by-day itinerary/ }).click();
  await expect(getApp(page).getByText('2 of 15 done')).toBeVisible();
  await expect(getApp(page).getByLabel('Pena Palace')).toBeChecked();
  await expect(getApp(page).getByText('Sample data')).toBeVisible();

  library = await openLibrary(page);
  await library.getByRole('button', { name: 'Refresh with data' }).click();
  // The field must already hold the JSON from the planted reply, since the test never types it.
  await expect(library.getByLabel(/^JSON from the bot's last reply/)).toHaveValue(/Fish market/);
  await library.getByRole('button', { name: 'Open with new data' }).click();
  await expect(page.getByText('Data updated')).toBeVisible();
  // New data starts a new count: none of the earlier checks may carry over to other items, and the
  // sample label has to disappear.
  await expect(getApp(page).getByText('0 of 2 done')).toBeVisible();
  await expect(getApp(page).getByText('Sample data')).toBeHidden();
});

test('a shared page with a PIN opens for others until its link is revoked', async ({
  page,
  browser,
  engine,
}) => {
  // The button replaces its own text with three results joined by commas: what sendAction
  // returned, the origin of the frame, and whether its parent is the top window. The middle one is
  // the string "null", which browsers report for a frame without an origin; a real null would be
  // joined as nothing.
  const html = `<h1>Summer trip</h1><button onclick="this.textContent = [
    tolvaCanvas.sendAction({ label: 'Chosen' }), origin, window.parent === top].join()">Choose</button>`;
  await postBotMessage(engine, { text: 'Here it is.', html: { html, title: 'Trip' } });
  // Without these permissions the test could not read the clipboard to compare it with the
  // address.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.goto(engine.url);
  const answer = page.locator('[id^="message-"]').filter({ hasText: 'Here it is.' });
  await answer.getByRole('button', { name: 'Open in Canvas' }).click();
  await page.locator('.canvas-seq70').getByRole('button', { name: 'Share' }).click();
  const dialog = page.getByRole('dialog', { name: 'Share' });
  await expect(dialog.getByRole('radio', { name: '7 days' })).toBeFocused();
  await expect(
    dialog.getByText('The link opens the page without what you have entered.'),
  ).toBeVisible();
  await dialog.getByRole('radio', { name: '24 hours' }).check();
  // The space is typed on purpose. The visitor gets in with "Oslo7" below, so spaces in a PIN must
  // not matter.
  await dialog.getByLabel(/^PIN/).fill('Os lo7');
  await dialog.getByRole('button', { name: 'Create link' }).click();
  const address = await dialog.getByRole('textbox', { name: 'Link' }).inputValue();
  const selected = () => page.evaluate(() => document.getSelection()?.toString());
  // The new address must be selected right away, so that it can also be copied with the keyboard.
  expect(await selected()).toBe(address);
  await dialog.locator('[data-share-copy-seq78]').click();
  await expect(dialog.getByText('Copied').first()).toBeVisible();
  // Writing to the clipboard is asynchronous, so the value is polled instead of read once.
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe(address);
  await expect(dialog.getByText(/^v1 · until .* · PIN · Tolva$/)).toBeVisible();
  await expectAccessible(page, '[data-share-seq78]');

  // The visitor gets a separate browser context, so neither the owner's cookies nor the owner's
  // storage can open the page.
  const visitor = await browser.newContext({ storageState: strangerState });
  const visit = await visitor.newPage();
  await visit.goto(address);
  // Before the PIN is entered, not even the heading may be in the document.
  await expect(visit.getByText('Summer trip')).toHaveCount(0);
  await expectAccessible(visit, 'body');
  // The wrong PIN comes first, to show that the form stays usable after an error and accepts the
  // right one next.
  await visit.getByLabel('PIN').fill('Oslo8');
  await visit.getByRole('button', { name: 'Open' }).click();
  await expect(visit.getByRole('alert')).toHaveText('This PIN is wrong.');
  await visit.getByLabel('PIN').fill('Oslo7');
  await visit.getByRole('button', { name: 'Open' }).click();
  const shared = visit.frameLocator('iframe');
  await expect(shared.getByRole('heading', { name: 'Summer trip' })).toBeVisible();
  // The shared app runs without an origin, and its messages reach no client.
  await shared.getByRole('button', { name: 'Choose' }).click();
  await expect(shared.getByRole('button')).toHaveText('false,null,true');
  // Entering the PIN and using the app must leave no cookie in the visitor's browser.
  expect(await visitor.cookies()).toEqual([]);

  await dialog.getByRole('button', { name: 'Revoke link' }).click();
  await expect(dialog.getByText('Link revoked')).toBeVisible();
  await expect(dialog.getByText('No active links to this layout yet.')).toBeVisible();
  // This visitor has already entered the right PIN, and still the same address must lead to
  // nothing once the link is revoked.
  await visit.goto(address);
  await expect(visit.getByRole('heading', { name: 'There is no page here' })).toBeVisible();

  // Escape closes only the topmost layer: the dialog goes, and the canvas under it stays.
  await page.keyboard.press('Escape');
  await expect(dialog).toHaveCount(0);
  await expect(page.locator('.canvas-seq70')).toBeVisible();
});

test.describe('with an address in the home network', () => {
  const HOME = '127.0.0.2';
  // This value replaces the engineEnv from the top of the file and is not merged with it, so the
  // pace has to be repeated.
  test.use({ engineEnv: { TOLVA_PACE: 'fast', TOLVA_HOME_ADDRESS: HOME } });

  test('shares a page as a file, or by a link once it is open to the home network', async ({
    page,
    engine,
  }) => {
    await postBotMessage(engine, {
      text: 'Here it is.',
      html: { html: '<h1>Summer trip</h1>', title: 'Trip' },
    });
    await page.goto(engine.url);
    await page.getByRole('button', { name: 'Open in Canvas' }).click();
    await page.locator('.canvas-seq70').getByRole('button', { name: 'Share' }).click();
    const dialog = page.getByRole('dialog', { name: 'Share' });
    // The wait starts before the click, because a download that begins at once would otherwise be
    // missed. It is awaited only after the click.
    const download = page.waitForEvent('download');
    await dialog.getByRole('button', { name: 'Save as a file' }).click();
    expect((await download).suggestedFilename()).toMatch(/-offline\.html$/);

    await dialog.getByLabel(/^PIN/).fill('Oslo7');
    await expect(dialog.getByText('The page opens only on this computer.')).toBeVisible();
    await dialog.getByText('How others can open it').click();
    await expect(dialog.getByText(/set up a tunnel/)).toContainText(engine.url);
    await expectAccessible(page, '[data-share-seq78]');
    await dialog.getByRole('button', { name: 'Open it on my home network' }).click();
    await expect(dialog.getByText('The page opens only on your home network.')).toBeVisible();
    // Opening the page to the home network changes the form, but the PIN typed earlier must
    // survive that.
    await expect(dialog.getByLabel(/^PIN/)).toHaveValue('Oslo7');
    // The form is higher than the window, and the button is at its end.
    await page.setViewportSize({ width: 1280, height: 600 });
    const create = dialog.getByRole('button', { name: 'Create link' });
    await create.evaluate((button) => button.scrollIntoView({ block: 'end' }));
    await create.click();
    const link = dialog.getByRole('textbox', { name: 'Link' });
    // The link has to name the home address with the engine's own port, since other devices could
    // not use one that leads to their own loopback.
    await expect(link).toHaveValue(new RegExp(`^http://${HOME}:${engine.port}/s/`));
    // The test does not scroll after the click, so the dialog itself must bring the new link into
    // view while the button stays visible in a window 600 pixels high.
    await expect(link).toBeInViewport({ ratio: 0.9 });
    await expect(create).toBeInViewport({ ratio: 0.9 });
  });
});

test('a published page reaches neither the engine nor its cookies and storage', async ({
  page,
  engine,
}) => {
  // An attempt counts as a breach if it yields any value; a rejection or undefined means it was
  // stopped. The storage attempt also reports a breach if the page lacks storage of its own, and
  // otherwise tries to read storage through a new frame. The navigation attempt always yields
  // undefined, so the list can't reveal it, and the address is compared at the end instead.
  const html = `<script>
    const there = '${engine.url}/api/bots';
    const attempts = {
      engine: async () => (await fetch(there)).status,
      requestWithoutCors: () => fetch(there, { mode: 'no-cors' }).then(() => 1),
      picture: () => new Promise((done) => {
        const image = new Image();
        image.onload = () => done(1);
        image.onerror = () => done();
        image.src = '${engine.url}/favicon.svg';
      }),
      cookies: async () => document.cookie + '!',
      storage: async () => {
        // The page has its own storage, without the engine's data.
        localStorage.setItem('todos', '[]');
        if (localStorage.length !== 1) return 'no storage of its own';
        const frame = document.body.appendChild(document.createElement('iframe'));
        return frame.contentWindow.localStorage.length + '!';
      },
      parentPage: async () => parent.document.title + '!',
      navigation: async () => { top.location = '${engine.url}'; },
      newWindow: async () => open(there).name + '!',
    };
    addEventListener('load', async () => {
      const breaches = [];
      for (const [name, attempt] of Object.entries(attempts)) {
        if ((await attempt().catch(() => undefined)) !== undefined) breaches.push(name);
      }
      document.body.textContent = 'Breaches: ' + (breaches.join() || 'none');
    });
  </script>`;
  // The share is created directly through the API, because only the finished page matters here and
  // not the dialog.
  const answer = await engine.fetch(`/api/canvas/share`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ title: 'Trip', html, ttl: '24h', brandMode: 'tolva' }),
  });
  const { share } = (await answer.json()) as { share: { id: string } };
  const address = `http://sandbox.localhost:${engine.port}/s/${share.id}`;
  await page.goto(address);
  // The page writes this text after all attempts have ended, so seeing it also proves that the
  // script ran.
  await expect(page.frameLocator('iframe').getByText('Breaches: none')).toBeVisible();
  // This is the check for the navigation attempt: had it worked, the tab would now show the
  // engine.
  expect(page.url()).toBe(address);
});
