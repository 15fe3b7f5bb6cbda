/*
 * Checks the browser's Back on a phone-sized screen for windows, menus, the canvas, pictures and a
 * change of bot. The tests share one pattern: open something, wait until it shows, go back, then
 * check that it is gone and that what lay below is still there. All but the last start from
 * about:blank, so that leaving the app can be seen as arriving there.
 */
import { expect, test } from './engine';
import { extendAppTimeout } from './extendAppTimeout';

test.use({ viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true });

test('Back closes nested windows one at a time, then leaves the app', async ({ page, engine }) => {
  await page.goto('about:blank');
  await page.goto(engine.url);
  const field = page.locator('#tolva-composer');
  await expect(field).toBeVisible();
  const settings = page.locator('[data-settings-r18]');
  const vault = page.locator('[data-settings-r18-detail="vault"]');

  // The wait matters: a Back sent before the window is up would act on whatever was open before.
  const openSettings = async () => {
    await page.evaluate(() => window.dispatchEvent(new CustomEvent('tolva:open-settings')));
    await expect(settings).toBeVisible();
  };
  await openSettings();
  await settings.locator('[data-r18-row="vault"]').click();
  await expect(vault).toBeVisible();
  await page.goBack();
  await expect(settings).toBeVisible();

  // Back closes only the dialog and keeps the settings page below it.
  await settings.locator('[data-r18-row="ai"]').click();
  const models = page.locator('[data-settings-r18-detail="ai"]');
  await models.getByRole('button', { name: 'Add server / API' }).click();
  await expect(page.locator('.provider-dialog')).toBeVisible();
  await page.goBack();
  await expect(page.locator('.provider-dialog')).toHaveCount(0);
  await expect(models).toBeVisible();
  await page.goBack();
  await expect(models).toHaveCount(0);
  await page.goBack();
  await expect(field).toBeVisible();

  // A window that was closed by its button needs no Back press.
  await openSettings();
  // Closes the window from inside the page, without a Back, so the app has to deal with the entry
  // it made on opening.
  await page.getByRole('button', { name: 'Back to chat' }).click();
  await expect(field).toBeVisible();
  await page.goBack();
  await expect(page).toHaveURL('about:blank');
});

test('Back closes menus, the canvas and the chat search without leaving the chat', async ({
  page,
  engine,
}) => {
  await page.goto('about:blank');
  await page.goto(engine.url);
  // The answer to this message brings the buttons that the list below presses, for its actions and
  // for the canvas. "Regenerate" shows that they are there.
  await page.locator('#tolva-composer').fill('table');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'Regenerate' })).toBeVisible();
  const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click();
  const menu = page.getByRole('menu');
  const find = async () => {
    await press('Conversation menu');
    await menu.getByRole('menuitem', { name: 'Find in chat' }).click();
  };
  // Each pair holds a function, not a call, so nothing opens before its turn. With as const each
  // entry stays a pair of known types, which the loop can take apart.
  const opened = [
    [() => press('Add to message'), menu],
    [() => press('Conversation menu'), menu],
    [() => press('More message actions'), menu],
    [() => press(/^Open in Canvas/), page.getByRole('dialog', { name: 'Canvas' })],
    [find, page.getByRole('search', { name: 'Find in chat' })],
  ] as const;
  for (const [open, expected] of opened) {
    await open();
    await expect(expected).toBeVisible();
    await page.goBack();
    // Three of the pairs share one locator. Without this check, a menu that failed to close would
    // pass as the next one.
    await expect(expected).toHaveCount(0);
  }
  await expect(page.locator('#tolva-composer')).toBeVisible();
  // Five things were opened and closed by now, and one Back still has to leave the app.
  await page.goBack();
  await expect(page).toHaveURL('about:blank');
});

test('Back returns to the previously open bot, also after a reload', async ({ page, engine }) => {
  await page.goto('about:blank');
  await page.goto(engine.url);
  const open = page.locator('.chat-bot-pill');
  // Waits for the name in the pill, so one change of bot is complete before the next step uses the
  // history.
  const choose = async (name: string) => {
    await page.getByRole('button', { name: 'Bots and threads' }).click();
    await page.getByRole('dialog').getByText(name, { exact: true }).first().click();
    await expect(open).toContainText(name);
  };
  await expect(open).toContainText('Tolva');
  await choose('Mira');
  await choose('Otto');
  await page.goBack();
  await expect(open).toContainText('Mira');
  await page.goForward();
  await expect(open).toContainText('Otto');
  // Otto must come back from the address or stored state, and the entries before him must still
  // lead to the right bots.
  await page.reload();
  await expect(open).toContainText('Otto');
  // The bots were opened in the order Tolva, Mira, Otto, so Back passes them in reverse, and one
  // more Back leaves the app.
  for (const name of ['Mira', 'Tolva']) {
    await page.goBack();
    await expect(open).toContainText(name);
  }
  await page.goBack();
  await expect(page).toHaveURL('about:blank');
});

test('Back closes an enlarged picture before the panel below it', async ({ page, engine }) => {
  await page.goto('about:blank');
  await page.goto(engine.url);
  const field = page.locator('#tolva-composer');
  await expect(field).toBeEnabled();
  // A screenshot is a real PNG, so the test needs no picture file of its own.
  const buffer = await page.screenshot();
  const view = { name: 'view.png', mimeType: 'image/png', buffer };
  await page.locator('input[type=file]').first().setInputFiles(view);

  await page.getByRole('button', { name: 'Mark up image' }).click();
  const drawing = page.locator('[data-markup-seq69]');
  await expect(drawing.locator('canvas')).toBeVisible();
  await page.goBack();
  await expect(drawing).toHaveCount(0);
  // Back drops the drawing but keeps the attached picture, which is still needed for the message.
  await expect(page.locator('.composer-chip.is-ready')).toBeVisible();

  // Sends the picture alone, without text.
  await field.press('Enter');
  await page.locator('.message--user [data-attachment-open577]').click();
  const picture = page.locator('[data-lightbox-seq62]');
  const panel = page.locator('[data-side577]');
  await panel.getByRole('button', { name: 'Fullscreen' }).click();
  await expect(picture).toBeVisible();
  // The picture lies over the panel, so the first Back may take only the picture and the second
  // takes the panel.
  await page.goBack();
  await expect(picture).toHaveCount(0);
  await expect(panel).toBeVisible();
  await page.goBack();
  await expect(panel).toHaveCount(0);
  await expect(field).toBeVisible();
});

test('after windows were closed by their buttons, Back closes only the open menu', async ({
  page,
  engine,
}) => {
  await page.goto('about:blank');
  await page.goto(engine.url);
  const open = page.locator('.chat-bot-pill');
  const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click();
  const choose = async (name: string) => {
    await press('Bots and threads');
    await page.getByRole('dialog').getByText(name, { exact: true }).first().click();
    await expect(open).toContainText(name);
  };
  await expect(open).toContainText('Tolva');
  await choose('Otto');

  // Nested windows that are closed by their own buttons leave entries in the browser's history.
  await press('Bots and threads');
  await press('Open settings');
  const settings = page.locator('[data-settings-r18]');
  await settings.locator('[data-r18-row="ai"]').click();
  await press('Add server / API');
  await page.locator('.provider-dialog').getByRole('button', { name: 'Cancel' }).click();
  await page.locator('[data-r18-settings-back]').click();
  await press('Back to chat');
  // Mira is chosen on top of those leftover entries. Back from her must later lead to Otto and not
  // into a closed settings page.
  await choose('Mira');

  const menu = page.getByRole('menu');
  // The second round shows that the first Back didn't disturb the history: a menu can be opened
  // and closed again with Mira still in place.
  for (let time = 0; time < 2; time++) {
    await press('Add to message');
    await expect(menu).toBeVisible();
    await page.goBack();
    await expect(menu).toHaveCount(0);
    await expect(open).toContainText('Mira');
  }
  // The leftover entries lie between Mira and Otto, yet one Back has to pass them all.
  await page.goBack();
  await expect(open).toContainText('Otto');
  await page.goBack();
  await expect(open).toContainText('Tolva');
});

test('Back closes the canvas after text was typed into its page', async ({ page, engine }) => {
  await extendAppTimeout(page);
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  // In an inline handler, value is the input's own and total is the element with that id, so
  // typing changes the paragraph at once.
  const html = '<input aria-label="Bill" oninput="total.textContent = value"><p id="total"></p>';
  const message = { text: 'Here it is.', html: { html, title: 'Trip' } };
  // Puts the finished page into the chat directly, so the test doesn't depend on a bot writing it.
  await engine.control({ do: 'say', botId: bots[0]?.id, message });
  await page.goto(engine.url);
  const card = page.getByRole('region', { name: 'Trip' });
  await card.getByRole('button', { name: 'Open in Canvas' }).click();
  const canvas = page.locator('.canvas-seq70');
  // The page sits in a frame within a frame. Filling the field moves the focus in there, and Back
  // must still reach the app's canvas.
  await canvas.frameLocator('iframe').frameLocator('iframe').getByLabel('Bill').fill('90');
  await page.goBack();
  await expect(canvas).toHaveCount(0);
  await expect(card).toBeVisible();
});
