/*
 * Checks the top of the chat page in a real browser: whether the bot's name fits, which tools move
 * into the menu, whether the new-chat button stays in place, and how a phone in landscape changes
 * layout. Test data goes in through the engine's HTTP API before the page loads, while language,
 * view and layout choices that come from browser storage take effect through a reload. Positions
 * are either polled or read with getStableBoxes, because the layout may still be moving after a
 * resize.
 */
import { TestModel } from '../local-engine/integrations/models/testModel';
import { getStableBoxes } from './boundingBoxes';
import { expect, test } from './engine';

test('shows the whole name of the bot in both languages and views at desktop widths', async ({
  page,
  engine,
}) => {
  const model = await TestModel.start();
  // This id must match the one in modelSelection below, which ties the renamed bot to this model
  // server through the returned instanceId.
  model.models = [{ id: 'large-model-of-2026' }];
  const server = { displayName: 'Mine', url: model.url };
  const { instanceId } = await engine.send<{ instanceId: string }>(
    'POST',
    '/api/instances/openai-compat',
    server,
  );
  // The first bot always shows the name "Tolva", so the test renames the second one.
  const { bots } = await engine.read<{ bots: [object, { id: string }] }>('/api/bots');
  const path = `/api/bots/${bots[1].id}`;
  const modelSelection = { instanceId, model: 'large-model-of-2026' };
  await engine.send('PATCH', path, { name: 'Garden planner', modelSelection });
  const memory = { path: 'MEMORY.md', text: '- Grows quinces\n- Has two sheds\n' };
  await engine.send('PUT', `${path}/memory/file`, memory);

  await page.goto(engine.url);
  const name = page.locator('.chat-heading h1');
  for (const [language, view] of [
    ['en', 'advanced'],
    ['ru', 'simple'],
    ['ru', 'advanced'],
  ] as const) {
    // Storage belongs to the page's origin, so the page has to be open already. The callback runs
    // in the browser and can't see the loop variables, which is why they are passed as an
    // argument.
    await page.evaluate(
      ([lang, mode]) => {
        localStorage.setItem('tolva.ui.lang', lang);
        localStorage.setItem('tolva-2b-navigation-mode', mode);
      },
      [language, view] as const,
    );
    await page.reload();
    await page.locator('[data-r18-sb-row]', { hasText: 'Garden planner' }).click();
    await expect(name).toHaveText('Garden planner');
    // The memory file written above makes this element part of the header. Waiting for it keeps
    // the widths from being measured too early.
    await expect(page.locator('[data-memory-pill-seq69]')).toBeAttached();
    for (const width of [1280, 1366, 1440]) {
      await page.setViewportSize({ width, height: 900 });
      // Text that is cut off has a scrollWidth above its clientWidth: 180 pixels of text in a box
      // of 150 gives false.
      const isWhole = () => name.evaluate((text) => text.scrollWidth <= text.clientWidth);
      await expect.poll(isWhole, `${language}, ${view}, ${width}`).toBe(true);
      await expect(page.locator('.conversation-menu-trigger-463')).toBeInViewport({ ratio: 1 });
    }
  }
  await model.stop();
});

test('rare tools are in the menu in the simple view, and in the header in the advanced view', async ({
  page,
  engine,
}) => {
  await page.setViewportSize({ width: 1600, height: 900 });
  await page.goto(engine.url);
  const rare = ['Primary and backup models', 'Split view', 'Bookmarks: 0'];
  const tool = (name: string) => page.locator('.chat-heading').getByRole('button', { name });
  const menu = page.getByRole('menu', { name: 'Conversation menu' });
  // Wait for a tool that is shown first. toBeHidden also passes for an element that doesn't exist,
  // so the next checks would succeed on a page that hasn't rendered.
  await expect(tool('Bot screen')).toBeVisible();
  for (const name of rare) await expect(tool(name)).toBeHidden();
  await tool('Conversation menu').click();
  for (const name of rare) await expect(menu.getByRole('menuitem', { name })).toBeVisible();
  await menu.getByRole('menuitem', { name: 'Bookmarks' }).click();
  await expect(page.getByRole('dialog', { name: 'Bookmarks' })).toBeInViewport({ ratio: 1 });
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'Advanced' }).click();
  for (const name of rare) await expect(tool(name)).toBeVisible();
  await tool('Conversation menu').click();
  // The menu must be open before its entries are counted, because a closed menu would give a count
  // of zero too.
  await expect(menu).toBeVisible();
  for (const name of rare) await expect(menu.getByRole('menuitem', { name })).toHaveCount(0);
});

test('the button for a new chat keeps its position for short and long bot names', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  const places = [];
  for (const name of ['Tolva', 'Mira']) {
    // Each round goes back to the desktop width to pick the bot from its row, then narrows to 390
    // pixels for the measurement.
    await page.setViewportSize({ width: 1440, height: 844 });
    await page.locator('[data-r18-sb-row]', { hasText: name }).click();
    await expect(page.locator('.chat-heading h1')).toHaveText(name);
    await page.setViewportSize({ width: 390, height: 844 });
    const [{ left }] = await getStableBoxes(page.getByRole('button', { name: '+ New chat' }));
    places.push(left);
  }
  expect(places[0]).toEqual(places[1]);
});

test.describe('on a phone in landscape', () => {
  test.use({ viewport: { width: 844, height: 390 }, hasTouch: true, isMobile: true });

  test('the chat fills the width, and the sidebar appears only in the full version', async ({
    page,
    engine,
  }) => {
    await page.goto(engine.url);
    const chat = page.locator('.main-stage');
    // boundingBox gives null while the element isn't visible. The result is then undefined, which
    // differs from 844, so the poll goes on.
    await expect.poll(async () => (await chat.boundingBox())?.width).toBe(844);
    await page.getByRole('button', { name: 'Bots and threads' }).tap();
    await page.getByRole('dialog').getByRole('button', { name: 'Mira' }).first().tap();
    await expect(page.getByRole('textbox', { name: 'Message for Mira' })).toBeVisible();
    await page.getByRole('button', { name: 'Bots and threads' }).tap();
    await page.getByRole('dialog').getByRole('button', { name: 'Settings' }).first().tap();
    await expect(page.getByRole('searchbox', { name: 'Search settings' })).toBeVisible();

    // sessionStorage survives a reload in the same tab. The viewport stays 844 pixels wide, so the
    // stored value alone brings up the sidebar as a landmark instead of a dialog.
    await page.evaluate(() => sessionStorage.setItem('tolva.surfaceOverride.v1', 'desktop'));
    await page.reload();
    await expect(page.getByRole('complementary', { name: 'Bots and threads' })).toBeVisible();
  });
});
