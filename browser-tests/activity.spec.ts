import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';

async function ask(page: Page, text: string): Promise<void> {
  const field = page.locator('#tolva-composer');
  await field.fill(text);
  await field.press('Enter');
}

async function open(page: Page, engine: TestEngine): Promise<void> {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
}

interface Seen {
  /** What the live line said, each text once. */
  live: string[];
  /** The answer as it grew. */
  drafts: string[];
  /** How far the question moved down again since the first word of the answer. */
  jumps: string[];
}

/** Looks at the page in each frame: most of what a running turn shows passes quickly. */
const watch = (page: Page) =>
  page.evaluate(() => {
    const seen: Seen = { live: [], drafts: [], jumps: [] };
    let last: { id: string; top: number } | null = null;
    const look = () => {
      const text = document.querySelector('.live-thinking')?.textContent;
      if (text && seen.live.at(-1) !== text) seen.live.push(text);
      const question = [...document.querySelectorAll('.message--user[id]')].at(-1);
      const now = question && { id: question.id, top: question.getBoundingClientRect().top };
      const draft = document.querySelector('.message--streaming .message-text')?.textContent;
      if (draft && seen.drafts.at(-1) !== draft) seen.drafts.push(draft);
      if (seen.drafts.length > 0 && now && last?.id === now.id && now.top > last.top + 2) {
        seen.jumps.push(`${Math.round(now.top - last.top)} px`);
      }
      last = now ?? null;
      requestAnimationFrame(look);
    };
    look();
    Object.assign(window, { seen });
  });

const readSeen = (page: Page) => page.evaluate(() => (window as unknown as { seen: Seen }).seen);

test('reasoning, steps and words come in, and the finished answer takes their place', async ({
  page,
  engine,
}) => {
  await open(page, engine);
  await watch(page);
  await ask(page, 'steps, please');

  const live = page.locator('.live-thinking');
  await expect(live).toBeVisible();
  await expect(page.locator('[data-reasoning-live-seq65]')).toContainText('Reasoning');

  const answer = page.locator('.message--assistant').filter({ hasText: 'I looked around' });
  await expect(answer).toContainText(/Worked for \d+s/);
  await expect(live).toHaveCount(0);
  await expect(answer).toHaveCount(1);
  const line = page.locator('[data-tool-activity-run]');
  await expect(line).toHaveText(/^Searched history, searched files5 steps\d+s$/);
  const seen = await readSeen(page);
  expect(seen.jumps).toEqual([]);
  expect(seen.drafts.length).toBeGreaterThan(3);
  const told = ['Searching history', 'Checking settings', 'Tolva is responding'];
  expect(seen.live.filter((text) => told.includes(text))).toEqual(told);
  const words = await answer.locator('.message-text').innerText();
  const worked = await answer.locator('time').innerText();

  await page.reload();
  await expect(answer.locator('time')).toHaveText(worked, { useInnerText: true });
  await expect(answer.locator('.message-text')).toHaveText(words);
  await line.getByRole('button').click();
  await expect(line.getByRole('listitem')).toHaveText([
    'Searching history',
    'Searching files',
    'Finding files',
    'Checking the team',
    'Checking settings',
  ]);

  await page.evaluate(() => window.dispatchEvent(new Event('tolva:open-activity-590')));
  const log = page.getByRole('region', { name: 'Activity' });
  await expect(log.getByRole('button', { name: 'Searching history' })).toBeVisible();
});

test('work handed to another bot can be followed, and its reply read', async ({ page, engine }) => {
  await open(page, engine);
  await ask(page, 'team');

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

  const reply = page.locator('[data-handoff-r17f="replied"]');
  await expect(reply).toContainText('Mira replied');
  await reply.getByRole('button', { name: 'The old orchard is the best of them.' }).click();
  await expect(reply.getByRole('region')).toContainText('The lake steps');
  // The conversation tells what is done.
  await expect(pill).toHaveCount(0);
  await expect(page.locator('.message').last()).toContainText('I asked Mira');

  await reply.getByRole('button', { name: /Open agent thread/ }).click();
  await expect(page.locator('.message').filter({ hasText: 'The lake steps' })).toBeVisible();
});
