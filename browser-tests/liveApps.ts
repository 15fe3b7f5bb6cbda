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

/** Presses the end of something in a page that stands still, through what lies over it to start it. */
export async function pressStill(
  card: Locator,
  find: (still: FrameLocator) => Locator,
): Promise<void> {
  await card.scrollIntoViewIfNeeded();
  const part = find(card.frameLocator('iframe'));
  await part.waitFor();
  await placesOf(card.locator('iframe'));
  const place = await part.boundingBox();
  if (!place) throw new Error('It is not in sight.');
  await card.page().mouse.click(place.x + place.width - 4, place.y + place.height / 2);
}
