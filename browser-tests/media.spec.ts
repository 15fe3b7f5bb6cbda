/*
 * Checks attachments in a conversation from drop to download, and what the page shows while
 * uploads, scripts or pictures are still on their way. Pictures are made from screenshots of the
 * page itself, and a natural width of 1280 serves as proof that one has loaded. Where timing
 * matters, a test holds matching requests and calls the function it got back to let them go.
 */
import { readFile } from 'node:fs/promises';
import type { Download, Locator, Page } from '@playwright/test';
import { getCenter, getStableBoxes } from './boundingBoxes';
import { expect, test } from './engine';
import { holdRequests } from './holdRequests';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

interface DroppedFile {
  name: string;
  type: string;
  content: Buffer;
}

async function openChat(page: Page, url: string): Promise<void> {
  await page.goto(url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
}

/** Drops files on the conversation and sends them. Returns the message that contains them. */
async function dropAndSend(page: Page, files: DroppedFile[]): Promise<Locator> {
  // Arguments for the page are serialised, so each Buffer is turned into a plain array of numbers
  // here and rebuilt as a Uint8Array inside the browser.
  const dropped = files.map(({ content, ...file }) => ({ ...file, bytes: [...content] }));
  const dataTransfer = await page.evaluateHandle((list) => {
    const transfer = new DataTransfer();
    for (const { name, type, bytes } of list) {
      transfer.items.add(new File([new Uint8Array(bytes)], name, { type }));
    }
    return transfer;
  }, dropped);
  const feed = page.locator('.chat-feed');
  // A real drag fires these events in this order, and all three carry the same DataTransfer, so
  // the files are there at the drop.
  for (const type of ['dragenter', 'dragover', 'drop']) {
    await feed.dispatchEvent(type, { dataTransfer });
  }
  // Enter is pressed only when every file has a ready chip. The count of zero afterwards shows
  // that the composer was emptied before the message is looked up.
  await expect(page.locator('.composer-chip.is-ready')).toHaveCount(files.length);
  await page.locator('#tolva-composer').press('Enter');
  await expect(page.locator('.composer-chip')).toHaveCount(0);
  return page.locator('.message--user').last();
}

/**
 * Promise.all gets its array in order, so the wait for the event is already running when save()
 * clicks. Reading the path then waits for the end of the download.
 */
async function waitForDownload(page: Page, save: () => Promise<void>): Promise<[Download, Buffer]> {
  const [download] = await Promise.all([page.waitForEvent('download'), save()]);
  return [download, await readFile(await download.path())];
}

/**
 * The natural width is 0 until the picture has loaded, whatever space the layout gives it, so it
 * tells a loaded picture from an empty placeholder.
 */
const readNaturalWidth = (picture: Locator) =>
  picture.evaluate((element) => (element as HTMLImageElement).naturalWidth);

test('a dropped picture and file are sent, viewed and downloaded', { tag: '@phone' }, async ({
  page,
  engine,
}) => {
  await openChat(page, engine.url);
  const view = { name: 'view.png', type: 'image/png', content: await page.screenshot() };
  const list = { name: 'list.txt', type: 'text/plain', content: Buffer.from('Milk\nBread\n') };
  const message = await dropAndSend(page, [view, list]);

  await message.locator('[data-attachment-open577]').click();
  const panel = page.locator('[data-side577]');
  const enlarge = panel.getByRole('button', { name: 'Fullscreen' });
  await enlarge.click();
  const viewer = page.getByRole('dialog');
  const picture = viewer.getByRole('img');
  const stage = viewer.locator('[data-zoom-stage-seq62]');
  // Measured anew at each call, because zooming and dragging change the picture's box.
  const middle = () => getCenter(picture);
  await expect.poll(() => readNaturalWidth(picture)).toBe(1280);
  const start = await middle();

  await viewer.getByRole('button', { name: 'Zoom in' }).click();
  await expect(stage).toHaveAttribute('data-zoom-stage-seq62', '1.25');
  // The wheel turns with the pointer on the picture's centre. The later check measures from this
  // same point, so it also requires that zooming from 1.25 to 2.06 leaves the centre where it was.
  await page.mouse.move(start.x, start.y);
  await page.mouse.wheel(0, -200);
  await expect(stage).toHaveAttribute('data-zoom-stage-seq62', '2.06');
  await page.mouse.down();
  await page.mouse.move(start.x + 90, start.y - 60, { steps: 4 });
  await page.mouse.up();
  // Dragging 90 to the right and 60 up must move the centre by exactly [90, -60], not by that
  // distance multiplied by the zoom of 2.06. Rounding absorbs fractions of a pixel, and polling
  // allows the move to take a moment.
  await expect
    .poll(async () => {
      const { x, y } = await middle();
      return [Math.round(x - start.x), Math.round(y - start.y)];
    })
    .toEqual([90, -60]);
  await page.mouse.dblclick(start.x, start.y);
  await expect(stage).toHaveAttribute('data-zoom-stage-seq62', '1.00');

  const [, pictureBytes] = await waitForDownload(page, () =>
    viewer.getByRole('button', { name: 'Download' }).click(),
  );
  expect(pictureBytes.equals(view.content)).toBe(true);
  // Escape closes one layer at a time: the viewer first, with focus back on the button that opened
  // it, and the side panel only at the next press further down.
  await page.keyboard.press('Escape');
  await expect(viewer).toHaveCount(0);
  await expect(enlarge).toBeFocused();
  await enlarge.press('Enter');
  // A click near the corner of the stage is another way to close the viewer, and it must return
  // the focus in the same way.
  await stage.click({ position: { x: 4, y: 4 } });
  await expect(viewer).toHaveCount(0);
  await expect(enlarge).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(panel).toHaveCount(0);

  const save = message.getByRole('button', { name: 'Download list.txt' });
  const [file, fileBytes] = await waitForDownload(page, () => save.click());
  expect(file.suggestedFilename()).toBe('list.txt');
  expect(fileBytes.equals(list.content)).toBe(true);

  const path = '/api/threads/*/messages/*/file';
  // From here the engine answers the file request with 404, so the same button that has just
  // worked must now show an alert and keep the focus.
  await engine.control({ do: 'answer', path, status: 404, body: { error: 'No such file' } });
  await save.press('Enter');
  await expect(message.getByRole('alert')).toContainText('no longer');
  await expect(save).toBeFocused();
});

test('attachments can be viewed while the message is being sent, and afterwards', async ({
  page,
  engine,
}) => {
  await openChat(page, engine.url);
  // The hold is set after the chat has opened and before anything is sent, so the message request
  // stays pending. The message must therefore appear in the feed without waiting for the server's
  // answer.
  const store = await holdRequests(page, '**/api/bots/*/messages');
  const view = { name: 'view.png', type: 'image/png', content: await page.screenshot() };
  const list = { name: 'list.txt', type: 'text/plain', content: Buffer.from('Milk\nBread\n') };
  const message = await dropAndSend(page, [view, list]);
  const panel = page.locator('[data-side577]');
  const openFile = () => message.locator('[data-attachment-open577]').click();
  await openFile();
  await expect.poll(() => readNaturalWidth(panel.getByRole('img'))).toBe(1280);

  // The preview of a text file opens only when the upload is complete.
  await message.getByRole('button', { name: 'Preview list.txt' }).click();
  // The preview was requested while the message was still held, so letting the request go must be
  // enough to open it, without a second click.
  store();
  await expect(panel.getByText('Bread')).toBeVisible();
  await openFile();
  await expect.poll(() => readNaturalWidth(panel.getByRole('img'))).toBe(1280);
  await expect(message.getByRole('alert')).toHaveCount(0);
});

test('on a phone: shows a picture full screen, and reports a linked file that does not open', {
  tag: '@phone',
}, async ({ page, engine }) => {
  await openChat(page, engine.url);
  const view = { name: 'view.png', type: 'image/png', content: await page.screenshot() };
  const list = { name: 'list.txt', type: 'text/plain', content: Buffer.from('Milk\nBread\n') };
  // The screenshot is taken before the window shrinks, so the file stays 1280 wide while the
  // viewer has to show it 360 wide.
  await page.setViewportSize({ width: 360, height: 640 });
  const message = await dropAndSend(page, [view, list]);
  const panel = page.locator('[data-side577]');
  // Closes the viewer and then the panel with the browser's Back button. Each layer needs its own
  // history entry, otherwise the first step back would close both or leave the page. The name is
  // that of the dialog: the file name for an attachment, the link text for a linked file.
  const closeWhole = async (name: string) => {
    await expect.poll(() => readNaturalWidth(panel.getByRole('img'))).toBe(1280);
    await panel.getByRole('button', { name: 'Fullscreen' }).click();
    const viewer = page.getByRole('dialog', { name });
    await expect.poll(() => readNaturalWidth(viewer.getByRole('img'))).toBe(1280);
    expect((await viewer.getByRole('img').boundingBox())?.width).toBe(360);
    await page.goBack();
    await expect(viewer).toHaveCount(0);
    await page.goBack();
    await expect(panel).toHaveCount(0);
  };
  await message.locator('[data-attachment-open577]').click();
  await closeWhole('view.png');
  const { bots } = await engine.read<{ bots: { id: string; threadId: string }[] }>('/api/bots');
  const { id: botId, threadId } = bots[0] ?? { id: '', threadId: '' };
  let sent: string[] = [];
  // Each poll overwrites the shared variable, so the last successful read leaves the paths there
  // for use below. A message that isn't stored yet gives an empty list, and polling goes on until
  // both attachments are present.
  const readSent = async () => {
    const { messages } = await engine.read<{
      messages: { role: string; attachments?: { path: string }[] }[];
    }>(`/api/threads/${threadId}/messages?limit=50`);
    const question = messages.findLast(({ role }) => role === 'user');
    sent = question?.attachments?.map(({ path }) => path) ?? [];
    return sent;
  };
  await expect.poll(readSent).toHaveLength(2);
  const [picturePath, listPath] = sent;
  // The first two links lead to files that were really sent. The third names a path that this test
  // never uploaded, and its chip has to end up as failed.
  const text = [
    `[the view](file:///${picturePath})`,
    `[the list](file:///${listPath})`,
    '[the draft](file:///old/draft.pdf)',
  ].join(', ');
  await engine.control({ do: 'say', botId, threadId, message: { text } });

  const chip = (name: string) => page.locator('.file-chip-seq55', { hasText: name });
  await chip('the view').click();
  await closeWhole('the view');

  await chip('the list').click();
  await expect(panel.getByText('Bread')).toBeVisible();
  const [file, bytes] = await waitForDownload(page, () =>
    panel.getByRole('button', { name: 'Download the list' }).click(),
  );
  // The link text is "the list", yet the saved file must keep the name it was uploaded with.
  expect(file.suggestedFilename()).toBe('list.txt');
  expect(bytes.equals(list.content)).toBe(true);

  await page.goBack();
  await expect(panel).toHaveCount(0);

  await chip('the draft').click();
  await expect(chip('the draft')).toHaveClass(/is-failed/);
  await expect(page.getByRole('alert')).toContainText("The file didn't open — try again");
});

// Each entry pairs an event with the role of the element it should bring up. The literal types
// from "as const" let that role be passed to getByRole.
for (const { feature, event, shown } of [
  { feature: 'the picture viewer', event: 'tolva:lightbox-seq62', shown: 'dialog' },
  { feature: 'the search', event: 'tolva:find-in-chat-590', shown: 'search' },
  { feature: 'a room', event: 'tolva:r20a', shown: 'heading' },
] as const) {
  test(`${feature} opens once its script has loaded if it was requested earlier`, async ({
    page,
    engine,
  }) => {
    const { room } = await engine.send<{ room: { id: string } }>('POST', '/api/rooms', {
      title: 'View',
    });
    // Scripts named in the start page are let through so that the app can start. Every other .js
    // file is held, which delays the code that is loaded on demand.
    const start = await (await page.request.get(engine.url)).text();
    const scripts = start.match(/<(?:script|link rel="modulepreload")[^>]*>/g)?.join('') ?? '';
    const release = await holdRequests(
      page,
      ({ pathname }) => pathname.endsWith('.js') && !scripts.includes(pathname),
    );
    await page.goto(engine.url);
    await expect(page.locator('.chat-feed')).toBeVisible();
    // The event is sent while those scripts are still held, so the request has to be remembered
    // until they arrive. One detail object serves all three features, and "View" is both the
    // picture's alt text and the room's title.
    await page.evaluate(
      ([name, roomId]) => {
        const src = document.querySelector<HTMLLinkElement>('link[rel=icon]')?.href;
        const detail = { shots: [{ src, alt: 'View' }], index: 0, view: 'open', roomId };
        window.dispatchEvent(new CustomEvent(name, { detail }));
      },
      [event, room.id] as const,
    );
    release();
    await expect(page.getByRole(shown, { name: /^(View|Find in chat)$/ })).toBeVisible();
  });
}

test('a picture that loads late does not move the message', async ({ page, browser, engine }) => {
  await openChat(page, engine.url);
  // This picture is so wide and flat that it does not fill the height of its placeholder.
  const content = await page.screenshot({ clip: { x: 0, y: 0, width: 1280, height: 320 } });
  await dropAndSend(page, [{ name: 'view.png', type: 'image/png', content }]);

  // A new context starts with an empty cache, so the picture has to be fetched again. Service
  // workers are blocked because requests they handle can bypass interception on the page.
  const context = await browser.newContext({ serviceWorkers: 'block' });
  const later = await context.newPage();
  const release = await holdRequests(later, '**/api/attachments/*');
  await openChat(later, engine.url);
  const message = later.locator('.message--user').last();
  const picture = message.locator('[data-attachment-open577]');
  await expect(picture).toBeVisible();
  // Proves that the hold works: with a picture that had already loaded, comparing the boxes before
  // and after would show nothing.
  expect(await readNaturalWidth(picture)).toBe(0);
  const before = await getStableBoxes(message);
  release();
  await expect.poll(() => readNaturalWidth(picture)).toBe(1280);
  expect(await getStableBoxes(message)).toEqual(before);
  // The picture keeps its proportions, so it does not fill the placeholder.
  const [{ width, height }] = await getStableBoxes(picture);
  // The clip is 1280 by 320, a ratio of 4. A precision of 1 accepts a difference below 0.05,
  // enough for rounded pixel sizes.
  expect(width / height).toBeCloseTo(4, 1);
  await context.close();
});
