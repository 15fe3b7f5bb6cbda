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

/** Scrolls to an element that is not in view. Playwright would wait until it stands still. */
function showElement(element: Element): void {
  const getTop = () => element.getBoundingClientRect().top;
  const top = getTop();
  const options = { behavior: 'instant', inline: 'nearest' } as const;
  element.scrollIntoView({ ...options, block: 'nearest' });
  // Bars of the page often cover its edges.
  if (getTop() !== top) element.scrollIntoView({ ...options, block: 'center' });
}

/**
 * A window that is low, because somebody watches the page in a small panel, shows little of what stands around
 * a button. For such a window this returns a part of the page that begins above it.
 */
async function findArea({ page }: Tab, options: { timeout: number }) {
  const { width, height } = page.viewportSize() ?? DESKTOP;
  const wantedHeight = Math.min(width, DESKTOP.height);
  if (height >= wantedHeight) return { above: 0 };
  const getPlace = () => ({ x: scrollX, y: scrollY });
  const { x, y } = await evaluateIsolated(page.locator(':root'), getPlace, null, options);
  const above = Math.min(y, wantedHeight - height);
  return { above, clip: { x, y: y - above, width, height: wantedHeight } };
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

/**
 * Takes a picture of a page with frames around some elements, and scrolls to the last one. The page does not
 * learn of the frames. An element that it does not show gets none.
 */
export async function takeMarkedScreenshot(
  w: Workspace,
  tab: Tab,
  elements: (Locator | ElementHandle)[],
  options: { timeout: number },
): Promise<Buffer> {
  const last = elements.at(-1);
  if (last) await evaluateIsolated(last, showElement, null, options).catch(() => {});
  const { above, clip } = await findArea(tab, options);
  const findBox = async (one: Locator | ElementHandle): Promise<Box | null> => {
    const box = 'ownerFrame' in one ? await one.boundingBox() : await one.boundingBox(options);
    return box && { ...box, y: box.y + above };
  };
  const boxes = await Promise.all(elements.map((one) => findBox(one).catch(() => null)));
  return drawFrames(await takeScreenshot(w, tab, { ...options, ...(clip && { clip }) }), boxes);
}
