/*
 * Checks the chat page on a phone-sized touch screen: the size of the touch areas, the layout
 * shift during a load, and the place of the text field when the keyboard is open. The first test
 * fills a chat with sendAllPrompts, runs findSmallTargets inside the page and expects an empty
 * list, then reloads the same chat and adds up its layout shifts. findSmallTargets and
 * waitForFrames are handed to page.evaluate, which sends their source to the browser, so they must
 * not use anything from the module around them.
 */
import type { Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { expect, test } from './engine';

test.use({
  engineEnv: { TOLVA_PACE: 'fast' },
  viewport: { width: 390, height: 844 },
  hasTouch: true,
  isMobile: true,
});

const prompts = ['table', 'page', 'image', 'diagram', 'ask', 'team'];

async function sendAllPrompts(page: Page): Promise<void> {
  for (const [at, word] of prompts.entries()) {
    await page.locator('#tolva-composer').fill(word);
    await page.locator('#tolva-composer').press('Enter');
    // Counting from at + 1 ties the wait to this prompt: for 'page', at is 1, so two user messages
    // must be there before the loop goes on.
    await expect(page.locator('.message--user')).toHaveCount(at + 1);
    await expect(page.locator('.composer-send--stop586')).toBeHidden();
    await expect(page.locator('.message--assistant.is-newest')).toBeVisible();
  }
}

/** Waits for this number of frames: 60 take a second, and longer on a busy machine. */
async function waitForFrames(frames: number): Promise<void> {
  // requestAnimationFrame gets the resolve function as its callback, so each turn of the loop ends
  // with the next frame.
  for (let drawn = 0; drawn < frames; drawn += 1) await new Promise(requestAnimationFrame);
}

/** Returns the visible controls whose touch area is narrower or lower than 44 pixels. */
function findSmallTargets(): string[] {
  const pressed = 'button, a[href], input, select, textarea, summary, [role^="menuitem"]';
  return [...document.querySelectorAll<HTMLElement>(pressed)].flatMap((target) => {
    const box = target.getBoundingClientRect();
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
    // Offsets count from the centre. A point belongs to the control if the topmost element there
    // lies inside it or inside the label around it, because a tap on that label reaches the
    // control too.
    const isHit = (dx: number, dy: number) => {
      const hit = document.elementFromPoint(x + dx, y + dy);
      return hit !== null && (target.contains(hit) || target.closest('label')?.contains(hit));
    };
    // The control is covered, or cut off by the edge of the window or of the conversation.
    const feed = target.closest('.chat-feed');
    // clientTop adds the top border, so the edge is where the visible content of the feed begins.
    const edge = feed ? feed.getBoundingClientRect().top + feed.clientTop : 0;
    // The heading of a card is sticky: the buttons scroll away below it.
    const heading = target.closest('.server-card')?.querySelector('.server-card__head');
    const top = Math.max(edge, heading?.getBoundingClientRect().bottom ?? 0);
    const bottom = feed ? edge + feed.clientHeight : window.innerHeight;
    // The centre needs 22 pixels of room on each side, half of 44. In a window 390 pixels wide, a
    // centre at x = 370 is left out, because it lies beyond 368.
    const isCut = x < 22 || y < top + 22 || x > window.innerWidth - 22 || y > bottom - 22;
    if (box.width === 0 || isCut || !isHit(0, 0)) return [];
    const reach = (dx: number, dy: number) => {
      let length = 0;
      // Walks away from the centre pixel by pixel until the control ends, for 30 pixels at most. A
      // wide button is therefore measured as 61 and no more.
      while (length < 30 && isHit(dx * (length + 1), dy * (length + 1))) length += 1;
      return length;
    };
    // The 1 is the centre pixel itself: 20 steps to the left and 21 to the right give 42, which is
    // reported.
    const width = reach(-1, 0) + reach(1, 0) + 1;
    const height = reach(0, -1) + reach(0, 1) + 1;
    const name = target.getAttribute('aria-label') ?? target.textContent;
    // 43 instead of 44, because the centre may lie between two pixels.
    return Math.min(width, height) < 43 ? [`${name}: ${width} x ${height}`] : [];
  });
}

test('on a phone: nothing shifts while a chat loads, and all controls are big enough to tap', async ({
  page,
  engine,
}) => {
  test.slow();
  await page.goto(engine.url);
  await sendAllPrompts(page);
  // Comparing the list instead of its length makes a failure name the controls and their sizes.
  await expect.poll(() => page.evaluate(findSmallTargets)).toEqual([]);
  await page.getByRole('button', { name: 'More message actions' }).last().tap();
  await expect(page.getByRole('menuitem').first()).toBeVisible();
  await expect.poll(() => page.evaluate(findSmallTargets)).toEqual([]);

  // An init script runs in the next document before the page's own scripts, so the observer is
  // ready when the reload begins. The page that is open now is not affected.
  await page.addInitScript(() => {
    const seen = Object.assign(window, { shift: 0 });
    new PerformanceObserver((list) => {
      for (const entry of list.getEntries() as (PerformanceEntry & { value: number })[])
        seen.shift += entry.value;
    }).observe({ type: 'layout-shift', buffered: true });
  });
  await page.reload();
  await expect(page.locator('[data-reaction-r12]').last()).toBeVisible();
  await expect(page.locator('.approval-r12, .show-html-471')).toHaveCount(2);
  // Leaves time for late shifts to be drawn and reported before the sum is read.
  await page.evaluate(waitForFrames, 60);
  expect(await page.evaluate(() => (window as unknown as { shift: number }).shift)).toBeLessThan(
    0.05,
  );
});

test('on a phone: the text field does not move when tapped, and fits above the keyboard', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  const composer = page.locator('#tolva-composer');
  await composer.fill('table');
  await composer.press('Enter');
  await expect(page.locator('.suggest-r12')).toBeVisible();
  const before = await getStableBoxes(composer);
  await composer.tap();
  await expect(page.locator('html')).toHaveAttribute('data-tolva-kbd', 'true');
  expect(await getStableBoxes(composer)).toEqual(before);
  // Shrinking the window imitates the space left above an open keyboard. A ratio of 1 then demands
  // that the button and the field are visible in full.
  await page.setViewportSize({ width: 360, height: 330 });
  await expect(page.locator('.composer-note')).toBeHidden();
  await expect(page.getByRole('button', { name: 'Send message' })).toBeInViewport({ ratio: 1 });
  await expect(composer).toBeInViewport({ ratio: 1 });
});
