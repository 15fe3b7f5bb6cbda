/*
 * Drives the app on a phone-sized touch screen and checks that a chat put into the archive can
 * come back by Undo, by search and by its own link. The helpers build on one another: both ask and
 * archiveOpenChat send through sendMessage, and archiveOpenChat returns a locator that tests can
 * press or check again later. Where the page itself isn't the subject, the tests prepare and read
 * data through the engine. The last two tests cover the offer to connect a model.
 */
import type { Locator, Page } from '@playwright/test';
import { TestModel } from '../local-engine/integrations/models/testModel';
import { expect, test } from './engine';

test.use({
  engineEnv: { TOLVA_PACE: 'fast' },
  viewport: { width: 390, height: 844 },
  hasTouch: true,
  isMobile: true,
});

const threadTitle = (page: Page) => page.locator('.chat-bot-pill__thread');

async function sendMessage(page: Page, text: string): Promise<void> {
  await page.locator('#tolva-composer').fill(text);
  await page.getByRole('button', { name: 'Send message' }).tap();
}

/**
 * Compares the newest assistant message only, and retries until it matches. Choose a pattern that
 * the previous answer doesn't match, or the wait can end before the new answer arrives.
 */
async function ask(page: Page, text: string, answer: RegExp): Promise<void> {
  await sendMessage(page, text);
  await expect(page.locator('.message--assistant').last()).toContainText(answer);
}

/**
 * Makes the bot archive the open chat. Returns the notice above the main chat, which offers to
 * undo it.
 */
async function archiveOpenChat(page: Page): Promise<Locator> {
  await sendMessage(page, 'Archive this chat');
  // The title comes first: the two notices below belong to the main chat, so the page must have
  // returned there.
  await expect(threadTitle(page)).toHaveText('Main chat');
  // A test may archive twice, which leaves two such messages in the main chat, so the last one
  // counts.
  await expect(page.getByText(/^Moved the chat “.+” to the archive$/).last()).toBeVisible();
  const offer = page.getByRole('status').filter({ hasText: /The chat “.+” is in the archive/ });
  // A ratio of 1 demands that the whole notice is on the screen, not just present further up or
  // cut off at the edge.
  await expect(offer).toBeInViewport({ ratio: 1 });
  return offer;
}

test('a bot renames and archives a chat on request, and Undo restores the chat', async ({
  page,
  engine,
}) => {
  // Sorted, so the expected lists don't depend on the order in which the engine returns the
  // threads. Without a bot the result is undefined, which makes the comparison fail instead of
  // throwing here.
  const titles = async () => {
    type Bots = { bots: { tasks: { title: string }[] }[] };
    const { bots } = await engine.read<Bots>('/api/bots');
    return bots[0]?.tasks.map(({ title }) => title).sort();
  };
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'New chat' }).first().tap();
  await expect(threadTitle(page)).toHaveText('New thread');
  await ask(page, 'Call this chat Taxes', /now called Taxes/);
  await expect(threadTitle(page)).toHaveText('Taxes');
  await archiveOpenChat(page);
  // Asks the engine, not the page, and repeats it, because the stored list may change a moment
  // after the title does.
  await expect.poll(titles).toEqual(['Main']);

  // After another answer, the card with the Undo button is no longer at the end of the chat. New
  // messages can then move it while the user taps.
  await ask(page, 'Thanks', /welcome/);
  // Without exact, the name would also match "Yes, undo", since names are otherwise compared as
  // parts and without regard to case.
  await page.getByRole('button', { name: 'Undo', exact: true }).last().tap();
  await page.getByRole('button', { name: 'Yes, undo' }).tap();
  await expect.poll(titles).toEqual(['Main', 'Taxes']);
});

test('search finds an archived chat by its text and reopens it', async ({ page, engine }) => {
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'New chat' }).first().tap();
  await expect(threadTitle(page)).toHaveText('New thread');
  // Any answer that isn't empty will do, since the search below looks for the user's words.
  await ask(page, 'A kumquat for the king', /./);
  await archiveOpenChat(page);
  await page.getByRole('button', { name: 'Bots and threads' }).tap();
  // One letter and Enter are enough to bring up the search window; the real query goes into the
  // field of that window.
  await page.locator('[data-mv4-dock-search] input').fill('k');
  await page.keyboard.press('Enter');
  const search = page.locator('.tolva-search-modal');
  await search.getByRole('combobox').fill('for the king');
  await search
    .getByRole('option', { name: /Archived/ })
    .first()
    .tap();
  await expect(search.getByText('This chat is in the archive.')).toBeInViewport({ ratio: 1 });
  await search.getByRole('button', { name: 'Bring back and open' }).tap();
  await expect(search).toHaveCount(0);
  await expect(page.locator('.message--user').first()).toContainText('A kumquat for the king');
  // The reload shows that the chat was really brought back and is not just displayed by the open
  // page.
  await page.reload();
  await expect(page.locator('.message--user').first()).toContainText('A kumquat for the king');
});

test('the link of an archived chat says that it is archived, and reopens it', async ({
  page,
  engine,
}) => {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const botId = bots[0]?.id ?? '';
  // Returns the thread that the next line writes into, so this order is fixed. The text exists in
  // that thread alone, which makes it proof that the right chat is open.
  const { threadId } = await engine.control({ do: 'fill', botId, count: 2 });
  await engine.control({ do: 'say', botId, threadId, message: { text: 'Said only here' } });
  await page.goto(`${engine.url}/?bot=${botId}&thread=${threadId}`);
  await expect(page.getByText('Said only here')).toBeVisible();
  // This locator is looked up anew at each use, so it still works after the page is loaded again
  // further down.
  const offer = await archiveOpenChat(page);
  await offer.getByRole('button', { name: 'Bring back and open' }).tap();
  await expect(page.getByText('Said only here')).toBeVisible();
  await archiveOpenChat(page);

  // The same address as before, but its thread is now in the archive: the main chat opens instead,
  // with the offer above it.
  await page.goto(`${engine.url}/?bot=${botId}&thread=${threadId}`);
  await expect(threadTitle(page)).toHaveText('Main chat');
  await offer.getByRole('button', { name: 'Bring back and open' }).tap();
  await expect(page.getByText('Said only here')).toBeVisible();
  await expect(offer).toHaveCount(0);
});

test('a model connected from the practice bot then answers for all bots', async ({
  page,
  engine,
}) => {
  const model = await TestModel.start();
  // The model server belongs to this test, so it must be stopped even when an expectation fails.
  try {
    await page.goto(engine.url);
    await page.getByRole('button', { name: 'Connect AI' }).tap();
    await page.getByRole('button', { name: 'Add server / API' }).tap();
    await page.getByLabel('API address').fill(model.url);
    // Exact keeps the button "Add server / API" from matching too.
    await page.getByRole('button', { name: 'Add server', exact: true }).tap();
    await expect(page.getByText('Server added.')).toBeVisible();
    type Bots = { bots: { modelSelection: { instanceId: string } }[] };
    const { bots } = await engine.read<Bots>('/api/bots');
    // Comparing the filtered list with an empty one makes a failure show which bots still use the
    // practice model.
    expect(bots.filter(({ modelSelection }) => modelSelection.instanceId === 'practice')).toEqual(
      [],
    );
    await expect(page.locator('.provider-onboarding')).toHaveCount(0);
  } finally {
    await model.stop();
  }
});

test('Later hides the offer to connect a model until the chat is opened again', async ({
  page,
  engine,
}) => {
  const offer = page.locator('.provider-onboarding');
  await page.goto(engine.url);
  await offer.getByRole('button', { name: 'Later' }).tap();
  await ask(page, 'Thanks', /welcome/);
  // Checked after another answer, so that a new message doesn't bring the offer back.
  await expect(offer).toHaveCount(0);
  // Leaves the chat for the automations window; returning from there is what counts as opening the
  // chat again.
  await page.evaluate(() => window.dispatchEvent(new CustomEvent('tolva:open-automations-590')));
  await page.getByRole('button', { name: 'Back to chat' }).tap();
  await expect(offer).toBeVisible();
});
