/*
 * Tests the canvas, the panel beside the chat that runs pages written by a bot. Most tests start
 * with openPage, which lets the engine post a page as the bot and opens it from its card; the
 * block exports send the page an event instead. From there they repair and roll back versions,
 * attach a picked element to a message, export files and use the panel on a phone. What the canvas
 * hands back to the chat is checked in the composer or in the sent messages.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { extendAppTimeout } from './extendAppTimeout';

test.use({ serviceWorkers: 'allow' });

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });
test.beforeEach(({ page }) => extendAppTimeout(page));

/**
 * Speaks as the first bot of the engine without a question from the user, so a test decides the
 * exact text that the canvas receives.
 */
async function postBotMessage(engine: TestEngine, message: Record<string, unknown>) {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  await engine.control({ do: 'say', botId: bots[0]?.id, message });
}

/** Makes the bot send a page and opens it beside the chat. */
async function openPage(page: Page, engine: TestEngine, html: string) {
  // The message is posted before the page loads, so the card is already part of the chat when it
  // opens.
  await postBotMessage(engine, { text: 'Here it is.', html: { html, title: 'Trip' } });
  await page.goto(engine.url);
  const card = page.getByRole('region', { name: 'Trip' });
  await card.getByRole('button', { name: 'Open in Canvas' }).click();
  const canvas = page.locator('.canvas-seq70');
  await expect(canvas).toBeVisible();
  // The app runs in a frame within a frame. Frame locators search anew at each use, so app keeps
  // working when the canvas shows another version.
  return { canvas, app: canvas.frameLocator('iframe').frameLocator('iframe') };
}

const chat = (page: Page) => page.locator('[id^="message-"]');

test('repairs a broken app, shows the code differences and prepares a rollback', async ({
  page,
  engine,
}) => {
  const { canvas, app } = await openPage(
    page,
    engine,
    '<h1>Trip</h1>\n<button onclick="book()">Book</button>',
  );
  // The page defines no book function, so this click throws an error, which makes the canvas offer
  // its repair.
  await app.getByRole('button', { name: 'Book' }).click();
  await canvas.getByRole('button', { name: 'Fix in 1 click' }).click();
  await expect(chat(page).filter({ hasText: 'Fix the error in Canvas «Trip» v1' })).toHaveCount(1);

  const repaired = `<h1>Trip</h1>\n<button onclick="this.textContent = 'Booked'">Book</button>`;
  // The repaired page arrives as a code block in a plain message, not as a page of its own. The
  // open canvas has to take it as version 2.
  await postBotMessage(engine, { text: `Repaired:\n\n\`\`\`html\n${repaired}\n\`\`\`` });
  await expect(canvas.getByRole('group', { name: 'Version 2 of 2' })).toBeVisible();
  await app.getByRole('button', { name: 'Book' }).click();
  await expect(app.getByRole('button', { name: 'Booked' })).toBeVisible();

  await canvas.getByRole('tab', { name: 'Diff' }).click();
  const difference = canvas.getByRole('region', { name: 'Code differences' });
  await expect(difference.locator('.is-del')).toContainText('book()');
  await expect(difference.locator('.is-add')).toContainText('Booked');

  await canvas.getByRole('combobox', { name: 'Version' }).selectOption('v1');
  await canvas.getByRole('button', { name: 'Roll back to this version' }).click();
  // Rolling back only prepares a message with the old code, here the one that calls book(). Until
  // it is sent, the canvas keeps its current version.
  await expect(page.locator('#tolva-composer')).toHaveValue(
    /^↩︎ Rolling Canvas back to v1 .*\n```html\n<h1>Trip<\/h1>\n<button onclick="book\(\)">/,
  );
  await expect(canvas.getByText('Current version', { exact: true })).toHaveCount(1);
});

test('a picked element is attached to the next message only', async ({ page, engine }) => {
  // The b element lies inside a paragraph, so the chip shows whether the innermost element was
  // picked.
  const { canvas, app } = await openPage(page, engine, '<h1>Trip</h1><p>Day <b>one</b></p>');
  await canvas.getByRole('button', { name: 'Pick an element to edit' }).click();
  await app.locator('b').click();
  const chip = page.getByText('Selected: <b> «one»');
  await expect(chip).toBeVisible();

  const composer = page.locator('#tolva-composer');
  await composer.fill('make it red');
  await composer.press('Enter');
  const sent = chat(page).filter({ hasText: 'make it red' }).first();
  // The message carries a description and the markup of the element, which the user did not type.
  await expect(sent).toContainText('Selected element in Canvas «Trip» v1: <b>');
  await expect(sent).toContainText('<b>one</b>');
  await expect(chip).toHaveCount(0);

  await composer.fill('and larger');
  await composer.press('Enter');
  const next = chat(page).filter({ hasText: 'and larger' }).first();
  await expect(next).toBeVisible();
  // The second message is sent with no new pick, so it would show a selection that had outlived
  // the first.
  await expect(next).not.toContainText('Selected element');
});

test('exports an app as PNG, PDF and an offline HTML file', async ({ page, context, engine }) => {
  // The page uses Chart without loading it, so the canvas has to supply the library. Its script
  // writes the number of charts into the title, which later tells whether it ran.
  const { canvas } = await openPage(
    page,
    engine,
    `<canvas id="c"></canvas><script>
      new Chart(c, { type: 'bar', data: { labels: ['a'], datasets: [{ data: [1] }] } });
      document.title = Object.keys(Chart.instances).length + ' chart';
    </script>`,
  );
  await expect(canvas.getByText('Live mode')).toBeVisible();
  const take = async (kind: string) => {
    // Waiting before the click ensures that a quick download is not missed.
    const download = page.waitForEvent('download');
    await canvas.getByRole('button', { name: 'Export' }).click();
    await page.getByRole('menuitem', { name: kind }).click();
    return download;
  };
  const picture = await take('PNG');
  expect(picture.suggestedFilename()).toBe('tolva-canvas-html-v1.png');
  // An image with content is larger than this, so an empty or cut off file fails.
  expect((await readFile(await picture.path())).length).toBeGreaterThan(1000);

  // The PDF goes through a print frame and not through a download, so take would wait in vain. The
  // frame has to hold exactly one picture.
  await canvas.getByRole('button', { name: 'Export' }).click();
  await page.getByRole('menuitem', { name: 'PDF' }).click();
  await expect(page.frameLocator('[data-canvas-print-seq77]').locator('img, canvas')).toHaveCount(
    1,
  );

  const file = await (await take('Offline .html')).path();
  // The new tab shares the context and is offline as well. The title “1 chart” can appear only if
  // the file itself contains the library.
  await context.setOffline(true);
  const copy = await context.newPage();
  await copy.setContent(await readFile(file, 'utf8'));
  await expect(copy).toHaveTitle('1 chart');
});

/**
 * Both samples contain “Bergen”, the word that the test below waits for in the preview.
 */
const convertibleBlocks = {
  table:
    '| City | Hotel |\n|---|---|\n| Oslo | Sol |\n| Bergen | Fjord |\n| Bodø | Kai |\n| Moss | Ro |',
  mermaid: 'graph TD; Oslo-->Bergen;',
};

for (const [kind, code] of Object.entries(convertibleBlocks)) {
  test(`exports a ${kind} block as PNG`, async ({ page, engine }) => {
    await page.goto(engine.url);
    await expect(page.locator('#tolva-composer')).toBeEnabled();
    // The block is opened by an event, without a message from a bot. The enabled composer shows
    // that the page is ready to hear it.
    await page.evaluate(
      (detail) => window.dispatchEvent(new CustomEvent('tolva:canvas-open-seq70', { detail })),
      { kind, code },
    );
    // Blocks lie one frame deep, whereas the app in openPage lies two deep.
    const preview = page.locator('.canvas-seq70').frameLocator('iframe');
    // Exporting before the block is drawn could give an empty picture, above all for the diagram.
    await expect(preview.getByText('Bergen')).toBeVisible();
    await page.getByRole('button', { name: 'Export' }).click();
    const download = page.waitForEvent('download');
    await page.getByRole('menuitem', { name: 'PNG' }).click();
    expect((await download).suggestedFilename()).toBe(`tolva-canvas-${kind}-v1.png`);
  });
}

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('the canvas covers the chat, and closes when a block is edited', async ({
    page,
    engine,
  }) => {
    const { canvas } = await openPage(page, engine, '<h1>Trip</h1>');
    await expect(page.getByRole('dialog', { name: 'Canvas' })).toBeVisible();
    // On a phone the canvas is a dialog over the chat, so the focus has to move into it.
    await expect(canvas.getByRole('button', { name: 'Close canvas' })).toBeFocused();
    await expectAccessible(page, '.canvas-seq70');

    await canvas.getByRole('button', { name: 'Edit this block' }).click();
    // The panel would hide the composer, which now holds the request to edit, so it has to go.
    await expect(canvas).toHaveCount(0);
    await expect(page.locator('#tolva-composer')).toHaveValue(/^Edit Canvas v1 \(HTML\):/);
  });
});
