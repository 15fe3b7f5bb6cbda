/*
 * Covers the life of a bot from both ends: archiving, restoring and deleting one on a phone, and
 * creating one from the main bot's start screen. The phone test first gives a bot a memory, a
 * routine and a conversation through the engine's API, and takes a snapshot of them. It then works
 * through the interface and compares a new snapshot after the restore, so the check does not rest
 * on what the screen shows. Archiving starts and ends with the list of bots open, which lets the
 * steps follow one another.
 */
import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

interface BotSummary {
  id: string;
  threadId: string;
  name: string;
}

async function sendRequest(engine: TestEngine, method: string, path: string, body: object) {
  const headers = { 'content-type': 'application/json' };
  const answer = await engine.fetch(path, { method, headers, body: JSON.stringify(body) });
  // The response body is not returned; callers read the result back separately. The error names
  // the path and the status, so a failed preparation is not mistaken for a fault in the interface.
  if (!answer.ok) throw new Error(`${path}: ${answer.status}`);
}

const findBots = async (engine: TestEngine) =>
  (await engine.read<{ bots: BotSummary[] }>('/api/bots')).bots;

/** Reads everything that must return when a bot is restored from the archive. */
async function readBotData(engine: TestEngine, { id, threadId }: BotSummary) {
  const { messages } = await engine.read<{ messages: { text: string }[] }>(
    `/api/threads/${threadId}/messages`,
  );
  const { text: memory } = await engine.read<{ text: string }>(`/api/bots/${id}/memory`);
  const { routines } = await engine.read<{ routines: object[] }>('/api/routines');
  // Messages and routines are compared by number, the memory by its full text. The routines are
  // not filtered by bot, so a routine added for another bot would also change the result.
  return { messages: messages.length, memory, routines: routines.length };
}

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  const openBots = (page: Page) => page.locator('.chat-mobile-menu566').tap();
  // Finds the row by id and not by name, so another bot's text cannot match it.
  const rowOf = (page: Page, { id }: BotSummary) => page.locator(`[data-r18-bot-row="${id}"]`);

  // The list of bots must be open when this is called, and it is open again at the end.
  async function archive(page: Page, bot: BotSummary): Promise<void> {
    await rowOf(page, bot).getByRole('button').first().tap();
    await page.getByRole('button', { name: 'Conversation menu' }).tap();
    await page.getByRole('menuitem', { name: 'Archive' }).tap();
    await page.getByRole('button', { name: 'Archive bot' }).tap();
    // getByText also matches longer texts that contain the word, so last() picks the final match
    // in the group.
    await page.getByRole('group', { name: 'Confirm archiving' }).getByText('Archive').last().tap();
    await expect(page.getByText('Bot moved to archive · History kept')).toBeVisible();
    await expect(page.getByRole('heading', { name: 'Tolva' })).toBeVisible();
    await openBots(page);
    // Zero rows show that the bot has left the list, and not merely that its chat was closed.
    await expect(rowOf(page, bot)).toHaveCount(0);
  }

  test('restores an archived bot unchanged, and deletes it forever only by its exact name', async ({
    page,
    engine,
  }) => {
    // Relies on the order of the bots in a new engine, where the second one is Mira. The button
    // names further down depend on it too.
    const mira = (await findBots(engine))[1] as BotSummary;
    const { id: botId, threadId } = mira;
    const note = { path: 'MEMORY.md', text: 'Likes walnuts.' };
    await sendRequest(engine, 'PUT', `/api/bots/${botId}/memory/file`, note);
    // Means 03:00 UTC each day. The routine is there to be counted and does not have to run.
    const schedule = { type: 'cron', expression: '0 3 * * *', timeZone: 'UTC' };
    const routine = { name: 'Digest', prompt: 'table', botId, enabled: true, schedule };
    await sendRequest(engine, 'POST', '/api/routines', routine);
    await sendRequest(engine, 'POST', `/api/bots/${botId}/messages`, {
      text: 'hi',
      threadId,
      sendId: 'a',
    });
    // One message is the text sent above and the other is the reply. A snapshot taken before the
    // reply would differ from the later one for no fault of the archive.
    await expect.poll(async () => (await readBotData(engine, mira)).messages).toBe(2);
    const before = await readBotData(engine, mira);

    await page.goto(engine.url);
    await openBots(page);
    const face = rowOf(page, mira).locator('[data-r18-mascot]');
    // Remembers the bot's face before archiving, because a restored bot must not be given a new
    // one.
    const mascot = await face.getAttribute('data-r18-mascot');
    await archive(page, mira);
    await page.getByRole('button', { name: 'Bot archive (1)' }).tap();
    await expectAccessible(page, '.archive676--home');
    await page.getByRole('button', { name: 'Restore Mira' }).tap();
    await expect(face).toHaveAttribute('data-r18-mascot', mascot ?? '');
    expect(await readBotData(engine, mira)).toEqual(before);

    // The bot is archived a second time, because deleting it forever is offered from the archive.
    await archive(page, mira);
    await page.getByRole('button', { name: 'Delete Mira forever' }).tap();
    await page.getByRole('button', { name: 'Continue to delete (Step 1/2)' }).tap();
    const dialog = page.getByRole('dialog', { name: 'Delete “Mira” forever?' });
    const last = dialog.getByRole('button', { name: 'Delete forever' });
    // Differs from the real name only in its first letter, which shows that upper and lower case
    // count.
    await dialog.getByRole('textbox').fill('mira');
    await expect(last).toBeDisabled();
    await dialog.getByRole('textbox').fill('Mira');
    // tap() waits until the button is enabled, so no separate check is needed after the right name
    // is filled in.
    await last.tap();
    await expect(page.getByText('“Mira” was deleted forever')).toBeVisible();
    await expect(page.getByRole('button', { name: /^Bot archive/ })).toHaveCount(0);
    // Compares names and order, so it also shows that the other two bots are still there.
    expect((await findBots(engine)).map(({ name }) => name)).toEqual(['Tolva', 'Otto']);
  });
});

test('a fresh chat with the main bot offers quick actions, and one of them creates a bot', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'Conversation menu' }).click();
  await page.getByRole('menuitem', { name: 'Start fresh' }).click();
  // After "Start fresh" the chat is empty and shows the start screen with its quick actions.
  await expect(page.locator('.chief60-start__intro')).toBeVisible();
  const actions = page.getByRole('group', { name: 'Chief quick actions' });
  // An exact count, so a quick action that is added or removed has to be changed here as well.
  await expect(actions.getByRole('button')).toHaveCount(4);
  await expectAccessible(page, '.chief60-start');
  await actions.getByRole('button', { name: 'Create a new bot for my task' }).click();
  await page.getByRole('textbox', { name: 'Its name' }).fill('Ada');
  await page.getByRole('textbox', { name: 'What it should do for you' }).fill('Reads contracts.');
  await page.getByRole('button', { name: 'Create the bot' }).click();
  // The locator searches again at each check, so it can be made before the new bot's row appears.
  // The expectation below then waits for the row and its description.
  const ada = page.locator('[data-r18-sb-row]', { hasText: 'Ada' });
  await expect(ada).toContainText('Reads contracts.');
});
