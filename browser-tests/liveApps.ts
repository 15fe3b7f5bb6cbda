import type { FrameLocator, Locator, Page } from '@playwright/test';
import { placesOf } from './places';

/** An app that has not answered after 1.5 seconds is shown as a still copy. A busy machine may need
 * longer for that, and must not decide a journey. */
export const allowSlowApps = (page: Page): Promise<unknown> =>
  page.addInitScript(() => {
    const { setTimeout } = window;
    const patient = (run: TimerHandler, ms?: number, ...rest: unknown[]) =>
      setTimeout(run, ms === 1500 ? 60_000 : ms, ...rest);
    Object.assign(window, { setTimeout: patient });
  });

/** The end of something in a page that stands still. */
export async function placeInStill(
  card: Locator,
  find: (still: FrameLocator) => Locator,
): Promise<{ x: number; y: number }> {
  await card.scrollIntoViewIfNeeded();
  const part = find(card.frameLocator('iframe'));
  await part.waitFor();
  await placesOf(card.locator('iframe'));
  const place = await part.boundingBox();
  if (!place) throw new Error('It is not in sight.');
  return { x: place.x + place.width - 4, y: place.y + place.height / 2 };
}

/** Presses it, through what lies over the page to start it. */
export async function pressStill(
  card: Locator,
  find: (still: FrameLocator) => Locator,
): Promise<void> {
  const { x, y } = await placeInStill(card, find);
  await card.page().mouse.click(x, y);
}
