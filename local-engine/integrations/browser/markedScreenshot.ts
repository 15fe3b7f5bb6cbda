import type { ElementHandle, Locator } from 'playwright-core';
import type { Workspace } from '../../context';
import { DESKTOP } from './botBrowser';
import { evaluateIsolated } from './evaluateIsolated';
import { takeScreenshot } from './saveScreenshot';
import type { Tab } from './tab';

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** How far a frame stands from its element, in pixels. */
const GAP = 5;

/**
 * Returns which part of the page to show, if it is another one than its window. That may not reach to the pressed
 * element, and to scroll there could change something: some pages choose what stands in the middle. A low
 * window, because somebody watches the page in a small panel, shows little of what stands around a button.
 */
async function findArea({ page }: Tab, pressed: Box | null, options: { timeout: number }) {
  const window = page.viewportSize() ?? DESKTOP;
  const { width } = window;
  const height = Math.max(window.height, Math.min(width, DESKTOP.height));
  const isInView = !pressed || (pressed.y >= 0 && pressed.y + pressed.height <= window.height);
  if (isInView && height === window.height) return { above: 0 };
  const getPlace = ({ scrollHeight }: Element) => ({ x: scrollX, y: scrollY, scrollHeight });
  const { x, y, scrollHeight } = await evaluateIsolated(
    page.locator(':root'),
    getPlace,
    null,
    options,
  );
  const wanted = isInView ? y + window.height - height : y + pressed.y - height / 2;
  const top = Math.max(0, Math.min(wanted, scrollHeight - height));
  return { above: y - top, clip: { x, y: top, width, height } };
}

/** Draws frames that can be seen on every colour. */
async function drawFrames(picture: Buffer, boxes: (Box | null)[]): Promise<Buffer> {
  const { default: sharp } = await import('sharp');
  const image = sharp(picture);
  const { width, height } = await image.metadata();
  const frames = boxes.flatMap((box) => {
    if (!box) return [];
    // An element can be larger than what the page shows of it.
    const [left, top] = [Math.max(box.x - GAP, GAP), Math.max(box.y - GAP, GAP)];
    const right = Math.min(box.x + box.width + GAP, width - GAP);
    const bottom = Math.min(box.y + box.height + GAP, height - GAP);
    if (right <= left || bottom <= top) return [];
    const size = `x="${left}" y="${top}" width="${right - left}" height="${bottom - top}"`;
    const [edge, line] = ['stroke="#fff" stroke-width="8"', 'stroke="#e0006c" stroke-width="4"'];
    return [`<rect ${size} ${edge}/><rect ${size} ${line}/>`];
  });
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" fill="none">${frames.join('')}</svg>`;
  const drawn = image.composite([{ input: Buffer.from(svg) }]);
  return drawn.jpeg({ quality: 80 }).toBuffer();
}

/** Takes a picture of a page with frames around some elements, of which the last one is pressed. */
export async function takeMarkedScreenshot(
  w: Workspace,
  tab: Tab,
  elements: (Locator | ElementHandle)[],
  options: { timeout: number },
): Promise<Buffer> {
  const findBox = (one: Locator | ElementHandle): Promise<Box | null> =>
    'ownerFrame' in one ? one.boundingBox() : one.boundingBox(options);
  const boxes = await Promise.all(elements.map((one) => findBox(one).catch(() => null)));
  const { above, clip } = await findArea(tab, boxes.at(-1) ?? null, options);
  const picture = await takeScreenshot(w, tab, { ...options, ...(clip && { clip }) });
  return drawFrames(
    picture,
    boxes.map((box) => box && { ...box, y: box.y + above }),
  );
}
