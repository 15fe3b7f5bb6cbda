/*
 * Checks when an answer of the engine counts as unread and how that reaches the open windows. Two
 * tests let a routine finish through the HTTP API before a page exists, then open pages and follow
 * the unread count. The last one sends a message from an open page and expects an empty inbox. The
 * order matters, since an answer that arrives in an open chat can be marked as read at once.
 */
import type { BrowserContext, Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

interface Run {
  status: string;
  threadId: string;
}

const post = async (engine: TestEngine, path: string, body: object): Promise<unknown> => {
  const headers = { 'content-type': 'application/json' };
  const init = { method: 'POST', headers, body: JSON.stringify(body) };
  return (await engine.fetch(path, init)).json();
};

/** Runs a routine that answers while no page is open. */
async function runRoutineInBackground(engine: TestEngine, name: string): Promise<void> {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  // The planned time is 24 hours ahead, so the schedule does not fire during the test and the run
  // comes from the explicit request below.
  const schedule = { type: 'once', at: Date.now() + 24 * 3600_000 };
  const fields = { name, prompt: 'table', botId: bots[0]?.id, schedule };
  const { routine } = (await post(engine, '/api/routines', fields)) as { routine: { id: string } };
  await post(engine, `/api/routines/${routine.id}/run`, {});
  // While no run is listed, the status is undefined and the poll continues.
  const status = async () => (await engine.read<{ runs: Run[] }>('/api/routines')).runs[0]?.status;
  await expect.poll(status).toBe('completed');
}

async function openPage(context: BrowserContext, engine: TestEngine): Promise<Page> {
  const page = await context.newPage();
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  return page;
}

test('an unread answer of a routine stays in the inbox until it is read in any window', async ({
  context,
  engine,
}) => {
  await runRoutineInBackground(engine, 'Morning figures');
  const [page, other] = [await openPage(context, engine), await openPage(context, engine)];
  // Without the exact match, "Inbox" would also match "Inbox · 1 unread", and the last two checks
  // would pass too early.
  const button = (on: Page, name: string) => on.getByRole('button', { name, exact: true });
  await expect(button(other, 'Inbox · 1 unread')).toBeVisible();
  // The other window was opened last, so this one must come to the front before the answer is read
  // in it.
  await page.bringToFront();
  await button(page, 'Inbox · 1 unread').click();
  const inbox = page.getByRole('dialog', { name: 'Waiting for you' });
  const row = inbox.getByRole('listitem').filter({ hasText: 'Morning figures' });
  await expect(row).toHaveCount(1);
  await expectAccessible(page, '.inbox-modal');
  await row.getByRole('button', { name: 'Open' }).click();
  await expect(page.locator('.chat-feed table')).toBeVisible();
  await expect(button(page, 'Inbox')).toBeVisible();
  // Nothing was clicked in the other window, so its count has to follow the reading done here.
  await expect(button(other, 'Inbox')).toBeVisible();
});

test('the row of a bot opens its main chat despite an unread answer of a routine', async ({
  context,
  engine,
}) => {
  await runRoutineInBackground(engine, 'Morning figures');
  const page = await openPage(context, engine);
  const row = page.locator('[data-r18-sb-row]').first();
  await expect(page.getByRole('button', { name: 'Inbox · 1 unread', exact: true })).toBeVisible();
  // A count of zero also holds before the unread state has loaded, so the inbox button is awaited
  // first.
  await expect(row.getByRole('img', { name: '1 unread' })).toHaveCount(0);
  await row.getByRole('button').first().click();
  await expect(page.locator('.chat-bot-pill')).toContainText('Main chat');
});

test('an answer that is seen as it arrives adds nothing to the inbox', async ({
  context,
  engine,
}) => {
  const page = await openPage(context, engine);
  // The code that announces new answers and marks them as read loads after the conversation.
  await expect(page.locator('[aria-live="polite"][data-find590-skip]')).toBeAttached();
  // The wait starts before the message is sent, because a quick response could otherwise be
  // missed.
  const seenRequest = page.waitForResponse((answer) => answer.url().endsWith('/seen'));
  await page.locator('#tolva-composer').fill('thanks');
  await page.keyboard.press('Enter');
  await seenRequest;
  // Moving the engine ahead by ten seconds lets an entry that is added with a delay show up before
  // the inbox is read.
  await engine.control({ do: 'advance', ms: 10_000 });
  expect(await engine.read('/api/inbox')).toEqual({ rows: [] });
});
