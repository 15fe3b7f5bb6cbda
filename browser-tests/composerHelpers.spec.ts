/*
 * Drives the message box as a user would, by keyboard, input method and finger, and then asks the
 * engine what was really sent. The tests share small locator helpers, and most open their page
 * with openChat and compare the last entry from readSent with the expected text or attachment.
 * Input that Playwright's own keyboard and touch calls don't offer goes through a Chromium
 * DevTools session. For pictures, createPhoto makes the upload, draw marks it, and readPicture
 * inspects the stored result.
 */
import { type BrowserContext, devices, type Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { expect, type TestEngine, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

const field = (page: Page) => page.locator('#tolva-composer');
const suggestions = (page: Page) => page.locator('.composer-pop-seq62');
const listChips = (page: Page) => page.locator('.composer-chip');

/**
 * Opens the page from the context, so init scripts that a test has added to the context beforehand
 * apply to it. It returns once the message box accepts input; keys typed earlier could be lost.
 */
async function openChat(context: BrowserContext, engine: TestEngine): Promise<Page> {
  const page = await context.newPage();
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
  return page;
}

interface Sent {
  text: string;
  attachments?: { name: string; path: string }[];
}

/**
 * Reads the thread of the first bot and keeps the user's messages. Callers take at(-1) as the
 * newest one, so they depend on the engine listing messages from oldest to newest. With no
 * messages yet, at(-1) is undefined and their polls keep waiting.
 */
async function readSent(engine: TestEngine): Promise<Sent[]> {
  const { bots } = await engine.read<{ bots: { threadId: string }[] }>('/api/bots');
  const path = `/api/threads/${bots[0]?.threadId}/messages?limit=500`;
  const { messages } = await engine.read<{ messages: (Sent & { role: string })[] }>(path);
  return messages.filter(({ role }) => role === 'user');
}

test('teaches a skill and calls it together with a mention by keyboard alone', async ({
  context,
  engine,
}) => {
  const page = await openChat(context, engine);
  const keys = page.keyboard;
  await field(page).focus();
  await keys.type('/tea');
  // An array makes toHaveText check the number of elements too, so exactly one suggestion may be
  // left.
  await expect(suggestions(page).getByRole('option')).toHaveText([/^\/teach/]);
  await keys.press('Enter');
  const dialog = page.getByRole('dialog', { name: 'Teach a task' });
  await expect(dialog.getByLabel('Skill name')).toBeFocused();
  await expect(field(page)).toHaveValue('');
  await keys.type('Weekly report');
  await keys.press('Tab');
  await keys.type('Read the numbers. Write five lines.');

  const path = '/api/bots/*/skills';
  // Set the failing answer before the form is submitted. The second Enter below expects success,
  // so the failure must apply to a single request.
  await engine.control({ do: 'answer', method: 'POST', path, status: 500 });
  await keys.press('Tab');
  await keys.press('Tab');
  await keys.press('Enter');
  await expect(dialog.getByRole('alert')).toBeVisible();
  await expect(dialog.getByLabel('How to do the task')).toHaveValue(/five lines/);
  // No Tab comes before this key: focus has to stay on the button after the failure, so that a
  // keyboard user can try again at once.
  await keys.press('Enter');
  await expect(dialog).toHaveCount(0);
  await expect(field(page)).toBeFocused();

  await keys.type('/wee');
  await expect(suggestions(page).getByRole('option')).toHaveText([/^\/Weekly report/]);
  await keys.press('Tab');
  // The list shows the name with a space, but the inserted command has a hyphen, which keeps it
  // one word. The space after it lets the next word follow directly.
  await expect(field(page)).toHaveValue('/Weekly-report ');
  await keys.type('with @');
  await expect(suggestions(page).getByRole('option', { selected: true })).toHaveText('@Mira');
  await keys.press('ArrowDown');
  await expect(suggestions(page).getByRole('option', { selected: true })).toHaveText('@Otto');
  // While the list is open, Enter takes the selected mention. The Enter after "please" finds it
  // closed and sends the message.
  await keys.press('Enter');
  await keys.type('please');
  await keys.press('Enter');
  await expect(field(page)).toHaveValue('');
  await expect
    .poll(async () => (await readSent(engine)).at(-1)?.text)
    .toBe('/Weekly-report with @Otto please');
});

test('Enter confirms a word of an input method instead of sending the message', async ({
  context,
  engine,
}) => {
  const page = await openChat(context, engine);
  const before = await readSent(engine);
  const device = await context.newCDPSession(page);
  // Sets the unfinished text of an input method. Equal start and end put the caret behind the last
  // character.
  const compose = (text: string) =>
    device.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  const confirm = async (word: string) => {
    // Browsers report key code 229 and the key "Process" for a key press that an input method
    // handles, while the code still names the physical key. A handler that looked at the code
    // alone would take this for a normal Enter.
    const enter = { key: 'Process', code: 'Enter', windowsVirtualKeyCode: 229 };
    await device.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...enter });
    // The final word replaces the composed text between key down and key up, so the page sees the
    // Enter while the composition is still active.
    await device.send('Input.insertText', { text: word });
    await device.send('Input.dispatchKeyEvent', { type: 'keyUp', ...enter });
  };
  await field(page).focus();
  await compose('nihao');
  await confirm('你好');
  await expect(field(page)).toHaveValue('你好');

  await page.keyboard.type(' @');
  await expect(suggestions(page)).toBeVisible();
  await compose('mi');
  await expect(suggestions(page).getByRole('option')).toHaveText(['@Mira']);
  await confirm('米');
  await expect(field(page)).toHaveValue('你好 @米');
  // Comparing with the list read at the start shows that neither confirmation sent a message.
  expect(await readSent(engine)).toEqual(before);

  await page.keyboard.press('Enter');
  await expect(field(page)).toHaveValue('');
  await expect.poll(async () => (await readSent(engine)).at(-1)?.text).toBe('你好 @米');
});

test('in a low window: the suggestions stay below the chat header', async ({ page, engine }) => {
  await page.setViewportSize({ width: 1280, height: 420 });
  await page.goto(engine.url);
  await page.locator('#tolva-composer').pressSequentially('/');
  // nth counts from zero, so this waits for a fifth entry. Measuring a shorter list might miss an
  // overlap with the header.
  await expect(suggestions(page).getByRole('option').nth(4)).toBeAttached();
  const [heading, list] = await getStableBoxes(page.locator('.chat-heading'), suggestions(page));
  expect(list.top).toBeGreaterThanOrEqual(heading.bottom);
});

test('Ctrl+Enter accepts an open suggestion before it sends the message', async ({
  context,
  engine,
}) => {
  // Register this before the page opens: an init script runs ahead of the page's own scripts, so
  // the setting is there when they first read it.
  await context.addInitScript(() => localStorage.setItem('tolva.general.send-mod-enter', 'true'));
  const page = await openChat(context, engine);
  const keys = page.keyboard;
  // A click between the buttons of the message box also focuses its text field.
  await page.locator('.composer-bottom').click();
  await expect(field(page)).toBeFocused();
  await keys.type('Thanks');
  // With this setting a plain Enter starts a new line, which is the \n in the texts expected
  // below.
  await keys.press('Enter');
  await keys.type('@ot');
  await expect(suggestions(page)).toBeVisible();
  await keys.press('Control+Enter');
  await expect(field(page)).toHaveValue('Thanks\n@Otto ');
  await keys.type('@mi');
  await expect(suggestions(page)).toBeVisible();
  await keys.press('Escape');
  await expect(suggestions(page)).toHaveCount(0);
  await keys.press('Control+Enter');
  await expect(field(page)).toHaveValue('');
  await expect.poll(async () => (await readSent(engine)).at(-1)?.text).toBe('Thanks\n@Otto @mi');
});

/** Creates a photo of 12 megapixels with noise, which PNG cannot compress well. */
async function createPhoto(
  page: Page,
): Promise<{ name: string; mimeType: string; buffer: Buffer }> {
  const bytes = await page.evaluate(async () => {
    const surface = Object.assign(document.createElement('canvas'), { width: 4032, height: 3024 });
    const context = surface.getContext('2d');
    const grain = new ImageData(4032, 3024);
    for (let at = 0, seed = 7; at < grain.data.length; at += 1) {
      // The fixed seed gives the same noise in each run. Products stay below 2^53, so the
      // arithmetic is exact. The first step gives 7 * 48271 = 337897, whose remainder by 17 is 5,
      // so the first byte becomes 125.
      seed = (seed * 48_271) % 2_147_483_647;
      // Every fourth byte is the alpha value and stays opaque. The colour bytes lie between 120
      // and 136.
      grain.data[at] = at % 4 === 3 ? 255 : 120 + (seed % 17);
    }
    context?.putImageData(grain, 0, 0);
    const photo = await new Promise<Blob | null>((done) => surface.toBlob(done, 'image/jpeg', 0.8));
    const reader = new FileReader();
    // A Blob can't be returned from evaluate, so the picture travels as base64 text: the part of
    // the data URL after the comma.
    reader.readAsDataURL(photo as Blob);
    await new Promise((done) => {
      reader.onload = done;
    });
    return String(reader.result).split(',')[1] ?? '';
  });
  return { name: 'beach.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(bytes, 'base64') };
}

/** Reads the size of a stored picture and the colour of its left side. */
const readPicture = (page: Page, address: string) =>
  page.evaluate(async (url) => {
    const file = await (await fetch(url)).blob();
    const { width, height } = await createImageBitmap(file);
    const surface = Object.assign(document.createElement('canvas'), { width: 1, height: 1 });
    const context = surface.getContext('2d');
    // Shifts the picture so that the point at 20% of its width and 40% of its height lands on the
    // single pixel of the canvas. A width of 4000 gives a shift of -800. That point lies on the
    // left edge of a frame drawn from (0.2, 0.2) to (0.6, 0.6).
    context?.drawImage(await createImageBitmap(file), -Math.round(width / 5), -height * 0.4);
    const pixel = [...(context?.getImageData(0, 0, 1, 1).data ?? [])];
    return { bytes: file.size, width, pixel };
  }, address);

test.describe('on a phone', () => {
  // Playwright doesn't allow defaultBrowserType inside a describe group, because it would need a
  // new worker, so it is taken out of the device settings.
  const { defaultBrowserType: _, ...phone } = devices['Pixel 7'];
  test.use(phone);

  /** Draws with one finger. The positions are fractions of the picture's width and height. */
  async function draw(page: Page, from: [number, number], to: [number, number]): Promise<void> {
    const device = await page.context().newCDPSession(page);
    const [box] = await getStableBoxes(page.locator('.markup-seq69 canvas'));
    // Part runs from 0 to 1 along the line. From 0.2 to 0.6, a part of 0.25 gives 0.3 of the
    // width, added to the left edge of the canvas.
    const at = (part: number) => ({
      x: box.left + box.width * (from[0] + (to[0] - from[0]) * part),
      y: box.top + box.height * (from[1] + (to[1] - from[1]) * part),
    });
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', part?: number) =>
      device.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: part === undefined ? [] : [at(part)],
      });
    await touch('touchStart', 0);
    for (const part of [0.25, 0.5, 0.75, 1]) await touch('touchMove', part);
    await touch('touchEnd');
  }

  const markUpButton = (page: Page) => page.getByRole('button', { name: 'Mark up image' });
  const markup = (page: Page) => page.getByRole('dialog', { name: 'Image markup' });

  test('marks up a photo with a finger and sends it', async ({ context, engine }) => {
    const page = await openChat(context, engine);
    await page.getByLabel('Attach files').setInputFiles(await createPhoto(page));
    await expect(listChips(page)).toHaveText([/beach\.jpg\s*File uploaded/]);

    await markUpButton(page).tap();
    const surface = markup(page).locator('canvas');
    await draw(page, [0.2, 0.2], [0.6, 0.6]);
    await markup(page).getByRole('button', { name: 'Arrow' }).tap();
    await draw(page, [0.9, 0.9], [0.7, 0.7]);
    // Undo has to remove the arrow, the newer of the two shapes. The first shape must remain,
    // because its colour is checked in the stored picture.
    await expect(surface).toHaveAttribute('data-shapes-seq69', '2');
    await markup(page).getByRole('button', { name: 'Undo' }).tap();
    await expect(surface).toHaveAttribute('data-shapes-seq69', '1');
    await markup(page).getByRole('button', { name: 'Done' }).tap();
    await expect(listChips(page)).toHaveText([/beach-marked\.png\s*File uploaded/]);
    await page.getByRole('button', { name: 'Send message' }).tap();
    await expect(listChips(page)).toHaveCount(0);

    const sentPath = async () => (await readSent(engine)).at(-1)?.attachments?.[0]?.path;
    await expect.poll(sentPath).toBeTruthy();
    const picture = await readPicture(page, `/api/${await sentPath()}`);
    // The two limits work against each other: noise makes a large PNG, so the copy may be scaled
    // down to fit into 10 MiB, but it must stay wider than 2000 pixels.
    expect(picture.bytes).toBeLessThanOrEqual(10 * 1024 * 1024);
    expect(picture.width).toBeGreaterThan(2000);
    // An exact match is possible because PNG is lossless; JPEG could shift the colour slightly.
    expect(picture.pixel).toEqual([255, 59, 48, 255]);
  });

  test('keeps the original picture if the upload of its marked copy fails', async ({
    context,
    engine,
  }) => {
    const page = await openChat(context, engine);
    const buffer = await page.screenshot();
    const picture = { name: 'beach.png', mimeType: 'image/png', buffer };
    await page.getByLabel('Attach files').setInputFiles(picture);
    await expect(listChips(page)).toHaveText([/beach\.png\s*File uploaded/]);
    await markUpButton(page).tap();
    await draw(page, [0.2, 0.2], [0.6, 0.6]);
    // Set this after the first upload has finished, or the original picture would get the error
    // instead of its marked copy.
    await engine.control({ do: 'answer', method: 'POST', path: '/api/attachments', status: 507 });
    await markup(page).getByRole('button', { name: 'Done' }).tap();
    await expect(page.getByRole('alert')).toHaveText(/beach-marked\.png/);
    // The pattern doesn't match "beach-marked.png", so this proves that the one remaining chip is
    // the original.
    await expect(listChips(page)).toHaveText([/beach\.png\s*File uploaded/]);
  });
});
