/*
 * Tests the face of a bot: an uploaded photo, a pasted SVG drawing, a mascot described in words,
 * and the blinking of the eyes. The picture tests prove their point with colours. One helper
 * builds a photo with two coloured halves, and another redraws a displayed picture on a canvas and
 * names the colour near each side, which shows whether the picture was turned and whether it was
 * drawn at all.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './engine';

const sidebarFace = '[data-r18-sb-row] .r18-mascot';

async function openFaceEditor(page: Page, url: string) {
  await page.goto(url);
  await page.getByRole('button', { name: 'Open Tolva profile' }).click();
  await page.getByRole('button', { name: 'Change face' }).click();
  return page.getByRole('dialog', { name: 'Change face' });
}

/**
 * Creates a square JPEG, red above and blue below, with an EXIF orientation that turns red to the
 * right.
 */
async function createRotatedPhoto(page: Page): Promise<Buffer> {
  const data = await page.evaluate(() => {
    const canvas = document.createElement('canvas');
    canvas.width = canvas.height = 600;
    const context = canvas.getContext('2d') as CanvasRenderingContext2D;
    context.fillStyle = '#d02020';
    context.fillRect(0, 0, 600, 300);
    context.fillStyle = '#2030d0';
    context.fillRect(0, 300, 600, 300);
    return canvas.toDataURL('image/jpeg', 0.9).split(',')[1] ?? '';
  });
  const photo = Buffer.from(data, 'base64');
  const turned =
    'ffe1 0022 457869660000 4d4d002a00000008 0001 0112 0003 00000001 0006 0000 00000000';
  // The spaces only help reading and must go, because `Buffer.from` stops at the first character
  // that is not a hex digit.
  const note = Buffer.from(turned.replaceAll(' ', ''), 'hex');
  // A JPEG starts with a two-byte marker, and the EXIF segment belongs directly behind it.
  return Buffer.concat([photo.subarray(0, 2), note, photo.subarray(2)]);
}

/** Reads the colours at the left and right edge of a displayed picture. */
const readSideColors = (page: Page, selector: string) =>
  page
    .locator(selector)
    .first()
    .evaluate(async (image: HTMLImageElement) => {
      // An image that has not loaded yet would leave the canvas empty.
      await image.decode();
      const canvas = document.createElement('canvas');
      canvas.width = canvas.height = 100;
      const context = canvas.getContext('2d') as CanvasRenderingContext2D;
      // Scaling to 100 by 100 makes the positions 20 and 80 valid for a picture of any size.
      context.drawImage(image, 0, 0, 100, 100);
      return [20, 80].map((x) => {
        // Comparing two channels tolerates the small colour changes of JPEG: `#d02020` has about
        // 208 red and 32 blue, so it counts as red. An empty pixel has 0 for both and counts as
        // blue.
        const [red = 0, , blue = 0] = context.getImageData(x, 50, 1, 1).data;
        return red > blue ? 'red' : 'blue';
      });
    });

test('the photo of a bot shows from the first paint on after a reload', async ({
  page,
  engine,
}) => {
  const editor = await openFaceEditor(page, engine.url);
  await editor.getByRole('tab', { name: 'Photo / Twin' }).click();
  const input = editor.locator('[data-r18-photo-input]');
  await input.setInputFiles({
    name: 'note.gif',
    mimeType: 'image/gif',
    buffer: Buffer.from('GIF89a'),
  });
  await expect(editor.getByRole('alert')).toHaveText('Please use a PNG, JPEG or WebP image.');

  await input.setInputFiles({
    name: 'me.jpg',
    mimeType: 'image/jpeg',
    buffer: await createRotatedPhoto(page),
  });
  await expect(editor.getByRole('radio', { name: 'Editorial Color' })).toBeChecked();
  await expect(editor.getByRole('alert')).toHaveCount(0);
  await editor.getByRole('button', { name: 'Save' }).click();
  await expect(editor).toHaveCount(0);
  const face = page.locator(sidebarFace).first();
  await expect(face).toHaveAttribute('data-r18-custom', 'photo');
  // The turn brings the upper, red half to the right. Without it, both samples would lie at the
  // same height of the photo and have the same colour.
  expect(await readSideColors(page, `${sidebarFace} img`)).toEqual(['blue', 'red']);

  // Records every face that the bot shows, even for a single frame.
  await page.addInitScript((selector) => {
    const seen = new Set<string>();
    Object.assign(window, { facesSeen: seen });
    // Observes `document` itself, because the script runs before the page has any elements.
    // Observer callbacks run before the next paint, so even a short-lived face is recorded.
    new MutationObserver(() => {
      const first = document.querySelector<HTMLElement>(selector);
      if (first) seen.add(first.dataset.r18Custom ?? 'drawn');
    }).observe(document, { childList: true, subtree: true, attributes: true });
  }, sidebarFace);
  await page.reload();
  await expect(face).toBeVisible();
  expect(await readSideColors(page, `${sidebarFace} img`)).toEqual(['blue', 'red']);
  const seen = () => [...(window as unknown as { facesSeen: Set<string> }).facesSeen];
  // A drawn face shown before the photo would add `drawn` to the list.
  expect(await page.evaluate(seen)).toEqual(['photo']);
});

test('removes scripts and foreign addresses from a pasted SVG drawing', async ({
  page,
  engine,
}) => {
  const foreign: string[] = [];
  page.on('request', (request) => {
    const { protocol, host } = new URL(request.url());
    // The check of the protocol leaves out `data:` and `blob:` addresses, which need no network.
    if (protocol.startsWith('http') && host !== new URL(engine.url).host) foreign.push(host);
  });
  // With a listener, Playwright no longer closes dialogs itself, so the page would hang without
  // `dismiss`.
  page.on('dialog', (dialog) => {
    foreign.push(dialog.message());
    dialog.dismiss();
  });
  const editor = await openFaceEditor(page, engine.url);
  await editor.getByRole('tab', { name: 'My Custom' }).click();
  // Each element tries another way to run a script or load an address. The prefix `x` in place of
  // the usual `xlink` shows that the name of the prefix does not matter. The red rectangle is the
  // harmless part that must remain.
  await editor.getByRole('textbox', { name: 'Paste result' }).fill(
    `<svg xmlns="http://www.w3.org/2000/svg" xmlns:x="http://www.w3.org/1999/xlink" onload="alert(1)">
      <script>alert(2)</script>
      <image x:href="https://evil.example/a.png" width="9" height="9"/>
      <foreignObject><iframe xmlns="http://www.w3.org/1999/xhtml" src="https://evil.example"/></foreignObject>
      <rect width="100" height="100" fill="#d02020" style="background:url(https://evil.example/b)"/>
    </svg>`,
  );
  await editor.getByRole('button', { name: 'Paste result' }).click();
  const preview = '.r18-create__preview img';
  // An empty picture would count as blue, so this also proves that the rectangle is still drawn.
  expect(await readSideColors(page, preview)).toEqual(['red', 'red']);
  const source = decodeURIComponent((await page.locator(preview).getAttribute('src')) ?? '');
  expect(source).not.toMatch(/script|evil|alert|foreign/);
  expect(foreign).toEqual([]);
});

test('puts the request for a mascot into the text field, ready to be sent', async ({
  page,
  engine,
}) => {
  const editor = await openFaceEditor(page, engine.url);
  await editor.getByRole('radio', { name: 'Blue' }).click();
  await editor.getByRole('tab', { name: 'My Custom' }).click();
  await editor.getByRole('textbox', { name: 'Describe the mascot' }).fill('a calm owl');
  await editor.getByRole('button', { name: 'Create with AI' }).click();
  const composer = page.locator('#tolva-composer');
  await expect(composer).toHaveValue(/“Tolva”: a calm owl\. Main colour “Blue”/);
  await expect(composer).toBeFocused();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // The chosen colour reaches the sidebar although the test never clicks Save.
  await expect(page.locator(sidebarFace).first()).toHaveAttribute('data-r18-color', 'blue');
});

test('the eyes of a bot blink again and again', async ({ page, engine }) => {
  await page.goto(engine.url);
  const eyes = page.locator('.r18-eyes').first();
  await eyes.waitFor();
  for (const _ of ['first', 'second']) {
    // Jumps to the end of the current animation, so the test need not wait for a blink. The poll
    // then succeeds only if a running animation follows, and the second round shows that this was
    // not a single restart.
    await eyes.evaluate((element) => element.getAnimations()[0]?.finish());
    await expect
      .poll(() => eyes.evaluate((element) => element.getAnimations()[0]?.playState))
      .toBe('running');
  }
});
