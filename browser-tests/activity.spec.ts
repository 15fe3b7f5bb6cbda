/*
 * Watches work while it is going on: an answer with its steps, the list of steps when it is
 * expanded, and a task handed to another bot. Two tests control the engine with the "halt"
 * command: "at" names the point where it stops next, and a halt without "at" lets it run to the
 * end. Movement is recorded inside the page on each animation frame, because a jump that lasts a
 * single frame would slip past checks made from outside.
 */
import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';

async function sendMessage(page: Page, text: string): Promise<void> {
  const field = page.locator('#tolva-composer');
  await field.fill(text);
  await field.press('Enter');
}

async function open(page: Page, engine: TestEngine): Promise<void> {
  await page.goto(engine.url);
  // Nothing can be sent before the field is enabled.
  await expect(page.locator('#tolva-composer')).toBeEnabled();
}

/** Records in each frame how far the question moves down after the answer has started. */
const recordQuestionJumps = (page: Page) =>
  page.evaluate(() => {
    const jumps: string[] = [];
    let last: { id: string; top: number } | null = null;
    const recordFrame = () => {
      const question = [...document.querySelectorAll('.message--user[id]')].at(-1);
      const now = question && { id: question.id, top: question.getBoundingClientRect().top };
      const hasBegun = document.querySelector('.message--streaming .message-text')?.textContent;
      // Only the same question is compared with itself, so a new one does not count as a jump.
      // Moves up and moves of at most 2 px are ignored: from 300 to 302 nothing is recorded, from
      // 300 to 340 the entry is "40 px".
      if (hasBegun && now && last?.id === now.id && now.top > last.top + 2) {
        jumps.push(`${Math.round(now.top - last.top)} px`);
      }
      last = now ?? null;
      requestAnimationFrame(recordFrame);
    };
    recordFrame();
    // The recording outlives this call, so the list is left on the window. A reload would discard
    // it.
    Object.assign(window, { jumps });
  });

test('shows reasoning, steps and text live, then replaces them with the finished answer', async ({
  page,
  engine,
}) => {
  await open(page, engine);
  await recordQuestionJumps(page);
  // Each call moves the stopping point further along, which also releases the engine from the one
  // before.
  const continueUntil = (at?: string) => engine.control({ do: 'halt', at });
  // Set before the message is sent; otherwise the answer could run past this step before the test
  // looks.
  await continueUntil('session_search');
  await sendMessage(page, 'steps, please');

  const live = page.locator('.live-thinking');
  await expect(live).toContainText('Searching history');
  await expect(page.locator('[data-reasoning-live-seq65]')).toContainText('Reasoning');
  await continueUntil('app_settings');
  await expect(live).toContainText('Checking settings');
  // Each phrase serves twice: as the point where the engine stops and as the text that has to be
  // on the page by then.
  for (const words of ['I looked around', 'The team', 'My clock']) {
    await continueUntil(words);
    await expect(page.locator('.message--streaming')).toContainText(words);
    await expect(live).toContainText('Tolva is responding');
  }
  await continueUntil();

  const answer = page.locator('.message--assistant').filter({ hasText: 'I looked around' });
  await expect(answer).toContainText(/Worked for \d+s/);
  await expect(live).toHaveCount(0);
  // The finished answer takes the place of the streamed one, so the text may not appear twice.
  await expect(answer).toHaveCount(1);
  const stepsLine = page.locator('[data-tool-activity-run]');
  // The texts of neighbouring elements are joined without a space, hence "stepsSearched".
  await expect(stepsLine).toHaveText(/^5 stepsSearched history, searched files\d+s$/);
  const jumps = await page.evaluate(() => (window as unknown as { jumps: string[] }).jumps);
  expect(jumps).toEqual([]);
  // The text and the duration are kept from before the reload, and the reloaded page has to show
  // the same ones.
  const words = await answer.locator('.message-text').innerText();
  const worked = await answer.locator('time').innerText();

  await page.reload();
  await expect(answer.locator('time')).toHaveText(worked, { useInnerText: true });
  await expect(answer.locator('.message-text')).toHaveText(words);
  await stepsLine.getByRole('button').click();
  await expect(stepsLine.getByRole('listitem')).toHaveText([
    /Searching history.*this conversation/,
    'Searching files',
    'Finding files',
    'Checking the team',
    'Checking settings',
  ]);

  await page.evaluate(() => window.dispatchEvent(new Event('tolva:open-activity-590')));
  const log = page.getByRole('region', { name: 'Activity' });
  await expect(log.getByRole('button', { name: 'session_search' })).toBeVisible();
});

test.describe('on a phone', () => {
  // The window is tall enough to show the line "… steps" above the complete answer.
  test.use({ viewport: { width: 390, height: 720 } });

  test('expanded steps open below their line, which does not move', async ({ page, engine }) => {
    await open(page, engine);
    await sendMessage(page, 'steps');
    const stepsLine = page.locator('[data-tool-activity-run]').getByRole('button');
    const feed = page.locator('.chat-feed');
    // Wait until the answer is complete, so that nothing below the line grows any more.
    await expect(page.locator('.message').last()).toContainText('My clock says');
    await expect(page.getByRole('button', { name: 'Stop answer' })).toHaveCount(0);
    await expect(feed).toHaveAttribute('data-following');
    await stepsLine.evaluate((pressed) => {
      // Collects the different positions of the line, rounded to whole pixels. One entry means
      // that it never moved. They are handed out as an array, which page.evaluate can return.
      const tops = new Set<number>();
      const recordTop = () => {
        tops.add(Math.round(pressed.getBoundingClientRect().top));
        requestAnimationFrame(recordTop);
      };
      recordTop();
      Object.assign(window, { readTops: () => [...tops] });
    });
    const readTops = () =>
      page.evaluate(() => (window as unknown as { readTops: () => number[] }).readTops());
    await stepsLine.click();
    await expect(page.getByRole('listitem').filter({ hasText: 'Finding files' })).toBeVisible();
    // The longer list takes the feed away from its end. If the feed still followed the end, it
    // would pull the line upwards.
    await expect(page.getByRole('button', { name: 'Jump to latest' })).toBeVisible();
    expect(await readTops()).toHaveLength(1);

    // With the steps collapsed, the feed is at its end again and follows new messages.
    await stepsLine.click();
    await expect(feed).toHaveAttribute('data-following');
    // The recording has run since before the first click, so this covers both opening and closing.
    expect(await readTops()).toHaveLength(1);
  });
});

test('a task delegated to another bot shows its progress and its reply', async ({
  page,
  engine,
}) => {
  await open(page, engine);
  // Pauses the delegated task at this step, while Mira is working on it.
  await engine.control({ do: 'halt', at: 'session_search' });
  await sendMessage(page, 'team');

  const pill = page.getByRole('button', { name: 'Open delegation Tolva ⇄ Mira' });
  await expect(pill).toContainText('working…');
  await expect(page.locator('[data-handoff-r17f="sent"]')).toContainText('Working');
  await pill.click();
  const dialog = page.getByRole('dialog', { name: 'Delegation' });
  await expect(dialog.getByRole('button', { name: 'Close delegation status' })).toBeFocused();
  await expect(dialog).toContainText('Find three good places for a picnic');
  await expect(dialog).toContainText('Searching history');
  await page.keyboard.press('Escape');
  await expect(dialog).toHaveCount(0);
  // Lets Mira go on; until here the reply could not arrive, which kept the working state in place
  // for the checks above.
  await engine.control({ do: 'halt' });

  const reply = page.locator('[data-handoff-r17f="replied"]');
  await expect(reply).toContainText('Mira replied');
  // The closed reply shows this sentence as a button, and pressing it opens the region with the
  // longer text.
  await reply.getByRole('button', { name: 'The old orchard is the best of them.' }).click();
  await expect(reply.getByRole('region')).toContainText('The lake steps');
  await expect(pill).toContainText('ready');
  await expect(page.locator('.message').last()).toContainText('I asked Mira');

  await reply.getByRole('button', { name: /Open agent thread/ }).click();
  await expect(page.locator('.message').filter({ hasText: 'The lake steps' })).toBeVisible();
});
