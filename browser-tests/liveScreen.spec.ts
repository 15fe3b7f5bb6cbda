/*
 * Operates a small test desktop through the app's live screen. The desktop records the input that
 * reaches it in `received`, and the tests compare this record with what the user did in the
 * browser. While the user merely watches, nothing may arrive; after taking control, clicks and
 * keys do. The record grows over the whole test, so many checks look at its last entry, and the
 * order of the steps matters.
 */
import type { Locator, Page } from '@playwright/test';
import { TestDesktop } from '../local-engine/integrations/desktops/testDesktop';
import { getCenter, getStableBoxes } from './boundingBoxes';
import { test as base, expect } from './engine';
import { expectAccessible } from './expectAccessible';

const test = base.extend<{ desktop: TestDesktop }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright requires a destructuring pattern here
  desktop: async ({}, use) => {
    const desktop = await TestDesktop.start();
    await use(desktop);
    desktop.stop();
  },
});

const openLiveScreen = (page: Page) =>
  page.evaluate(() => window.dispatchEvent(new CustomEvent('tolva:open-live-screen')));

/** Swipes up with one finger from the middle of the desktop. */
async function swipeUp(page: Page, canvas: Locator, distance: number): Promise<void> {
  // Takes the canvas's parent, because a zoomed canvas is larger than the frame that shows it, and
  // its own middle may lie outside the view.
  const { x, y } = await getCenter(canvas.locator('..'));
  const client = await page.context().newCDPSession(page);
  await client.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: object[]) =>
    client.send('Input.dispatchTouchEvent', { type, touchPoints: touchPoints as [] });
  await touch('touchStart', { x, y });
  // Moves in two steps, so a distance of 80 gives 64 and then 80 pixels upwards. A finger that
  // jumped once would be less like a swipe.
  for (const part of [0.8, 1]) await touch('touchMove', { x, y: y - distance * part });
  await touch('touchEnd');
}

test('connects and controls a desktop, reconnects after a disconnect and hands it back', {
  tag: '@phone',
}, async ({ page, engine, desktop }) => {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await openLiveScreen(page);
  const screen = page.locator('.live-screen');
  const canvas = screen.locator('canvas');
  await screen.getByRole('button', { name: 'Connect a desktop' }).click();
  await page.getByLabel('Address').fill(`127.0.0.1:${desktop.port}`);
  await page.getByRole('button', { name: 'Connect', exact: true }).click();
  await expect(screen).toHaveAttribute('data-phase', 'watching');
  // A click while watching, which must not reach the desktop. The empty record further down
  // confirms it.
  await canvas.click({ position: { x: 30, y: 30 } });
  await expectAccessible(page, '.live-screen-modal');

  await page.getByRole('button', { name: 'Zoom in' }).click();
  const zoom = page.getByRole('button', { name: /^Reset zoom/ });
  await expect(zoom).toHaveText('1.5×');
  const foot = screen.locator('.live-screen__foot');
  // The position of the controls is kept for comparison, as taking control must not shift them
  // under the user's pointer.
  const place = await getStableBoxes(foot);
  await page.getByRole('button', { name: 'Take control' }).click();
  await expect(screen).toHaveAttribute('data-input-enabled', 'true');
  expect(await getStableBoxes(foot)).toEqual(place);
  // Taking control resets the zoom from 1.5 to 1.
  await expect(zoom).toHaveText('1×');
  expect(desktop.received).toEqual([]);
  await canvas.click({ position: { x: 30, y: 30 } });
  await page.keyboard.press('a');
  await page.keyboard.press('Escape');
  // The first entry belongs to the click and is skipped. The Escape key must arrive at the desktop
  // instead of closing the screen.
  await expect.poll(() => desktop.received.slice(1)).toEqual(['key 97', 'key 65307']);
  // All keys go to the desktop, except Shift+F6, which moves the focus out of it.
  await page.keyboard.press('F6');
  await expect.poll(() => desktop.received.at(-1)).toBe('key 65475');
  await page.keyboard.press('Shift+F6');
  await expect(canvas).not.toBeFocused();
  // The last entry is the Shift key itself. F6 would have added 65475 again, as it did above, so
  // the page kept it.
  await expect.poll(() => desktop.received.at(-1)).toBe('key 65505');
  // On-screen keyboards send no key codes, only inserted text.
  await page.getByRole('button', { name: 'Open keyboard' }).click();
  await page.keyboard.insertText('ж');
  // Characters outside Latin-1 are sent as 16777216 plus their Unicode number. This letter has the
  // number 1078, which gives 16778294.
  await expect.poll(() => desktop.received.at(-1)).toBe('key 16778294');

  // On a zoomed desktop, a swipe scrolls and does not click.
  await page.getByRole('button', { name: 'Zoom in' }).click();
  const readTop = () => canvas.evaluate(({ parentElement }) => parentElement?.scrollTop ?? 0);
  const top = await readTop();
  await swipeUp(page, canvas, 80);
  await expect.poll(readTop).toBeGreaterThan(top);
  // The last entry is still the typed letter, so the swipe sent no press.
  expect(desktop.received.at(-1)).toBe('key 16778294');

  // The desktop repeats its size with each picture, which must not change the zoom.
  const widths = await canvas.evaluateHandle((element) => {
    const { style } = element;
    const seen = new Set([style.width]);
    const note = () => seen.add(style.width);
    new MutationObserver(note).observe(element, { attributeFilter: ['style'] });
    return seen;
  });
  await canvas.click({ position: { x: 200, y: 200 } });
  await expect.poll(() => desktop.received.at(-1)).toMatch(/^press/);
  // Uses the position that the desktop recorded, not the one clicked on the page, because
  // `getImageData` counts the canvas's own pixels regardless of its displayed size.
  const [x = 0, y = 0] = desktop.received.at(-1)?.match(/\d+/g)?.map(Number) ?? [];
  const readRed = (element: Element, [left, top]: [number, number]) =>
    (element as HTMLCanvasElement).getContext('2d')?.getImageData(left, top, 1, 1).data[0];
  await expect.poll(() => canvas.evaluate(readRed, [x, y] as [number, number])).toBe(220);
  // The set began with the current width, so a length of one means that no other width appeared in
  // between.
  expect(await widths.evaluate((seen) => [...seen])).toHaveLength(1);

  desktop.disconnectAll();
  await expect(screen).toHaveAttribute('data-stop-reason', 'disconnect');
  await expect(canvas).toHaveCount(0);
  await page.getByRole('button', { name: 'Reconnect' }).click();
  await expect(screen).toHaveAttribute('data-phase', 'watching');
  await page.getByRole('button', { name: 'Hand back to agent' }).click();
  await expect(screen.getByText('Watching · Agent active')).toBeVisible();
});

test('a link opens the screen of a computer, where the user takes over and gives back', async ({
  page,
  engine,
  desktop,
}) => {
  const computer = { computerId: 'c1', type: 'cloud_computer', label: 'Office', status: 'online' };
  const body = { computers: [computer] };
  const address = `127.0.0.1:${desktop.port}`;
  await engine.send('PUT', '/api/live-screen/primary/desktop', { address });
  // The page may ask for the computers repeatedly, so the prepared answer is valid for many
  // requests.
  await engine.control({ do: 'answer', path: '/api/computers', times: 99, status: 200, body });
  await page.goto(`${engine.url}/?openScreen=c1`);
  const layer = page.getByTestId('t21-live');
  await expect(layer.getByText('Cloud computer · Office')).toBeVisible();
  // The page removes the parameter from its address after using it.
  await expect(page).toHaveURL(`${engine.url}/`);
  await expect(layer.getByText('Bot is working')).toBeVisible();
  await expectAccessible(page, '.t21-layer');

  await layer.getByRole('button', { name: 'Take over' }).click();
  await expect(layer.locator('[data-t21-phase=controlled]')).toBeVisible();
  await layer.locator('canvas').click({ position: { x: 30, y: 30 } });
  await expect.poll(() => desktop.received).not.toEqual([]);
  // Under control, Escape belongs to the desktop. After the bot has the screen back, the same key
  // closes the layer.
  await page.keyboard.press('Escape');
  await expect.poll(() => desktop.received.at(-1)).toBe('key 65307');
  await layer.getByRole('button', { name: 'Give back to bot' }).click();
  await expect(layer.getByText('Bot is working')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(layer).toBeHidden();
});
