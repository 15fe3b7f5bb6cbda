/*
 * Tests what bots remember, as seen and changed from the page: a note edited by two sides at once,
 * a fact that is listed and then forgotten, and a fact proposed for all bots. Facts arrive through
 * the chat or through a helper that posts to the engine, which changes the memory without the page
 * taking part. The checks follow each change through the editor, the history, the memory panel or
 * the card in the chat.
 */
import type { Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { chooseInConversationMenu } from './conversationMenu';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

interface BotSummary {
  id: string;
  threadId: string;
}

/** Makes the bot store a fact while the conversation is not open. */
async function teachFact(engine: TestEngine, fact: string): Promise<void> {
  const { bots } = await engine.read<{ bots: BotSummary[] }>('/api/bots');
  const { id = '', threadId } = bots[0] ?? {};
  // The fact doubles as the send id, so two different facts never share one.
  const message = { text: `Remember that ${fact}`, threadId, sendId: fact };
  await engine.send('POST', `/api/bots/${id}/messages`, message);
  const memory = `/api/bots/${id}/memory`;
  // The request may return before the bot has written the fact, so the memory is read until the
  // text appears.
  await expect.poll(async () => (await engine.read<{ text: string }>(memory)).text).toContain(fact);
}

const editor = (page: Page) => page.getByLabel('Text of file MEMORY.md');
/** Matches the memory file of a bot, in which each fact may have a date. */
const matchFacts = (...facts: string[]) =>
  new RegExp(`^${facts.map((fact) => `- ${fact}( \\(\\d{4}-\\d\\d-\\d\\d\\))?\n`).join('')}$`);
/**
 * The exact name keeps "Save" from matching "Save mine over it". Taking the first match avoids
 * Playwright's error when several buttons share a name.
 */
const clickButton = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).first().click();
const chooseTab = (page: Page, name: string) => page.getByRole('tab', { name }).click();

test('simultaneous edits of a note by the user and the bot lose no text', async ({
  page,
  engine,
}) => {
  await teachFact(engine, 'I like tea');
  await page.setViewportSize({ width: 1280, height: 900 });
  await page.goto(engine.url);
  await clickButton(page, 'Tools and memory');
  // The editor must show the stored note before it is filled. Otherwise, text that loads late
  // could replace the edit.
  await expect(editor(page)).toHaveValue(matchFacts('I like tea'));
  await editor(page).fill('- I like tea\n- I have two dogs\n');
  const save = page.getByRole('button', { name: 'Save', exact: true });
  // The whole button must be visible, and the editor must end above it, so that a long note can't
  // push it out of the window or lie under it.
  await expect(save).toBeInViewport({ ratio: 1 });
  const [text, button] = await getStableBoxes(editor(page), save);
  expect(text.bottom).toBeLessThanOrEqual(button.top);
  // The bot adds its fact after the editor has loaded the note, so the user's text is now based on
  // an old version.
  await teachFact(engine, 'I live by the sea');

  // Unsaved text must survive a change of the tab and closing the window.
  await chooseTab(page, 'History');
  await page.keyboard.press('Escape');
  await clickButton(page, 'Tools and memory');
  await expect(page.getByText('unsaved')).toBeVisible();
  // This first save must not overwrite anything. It shows the server's version next to the user's
  // text, and only the second, explicit button replaces it.
  await clickButton(page, 'Save');
  const other = page.getByRole('region', { name: 'Server version' });
  await expect(other).toContainText('I live by the sea');
  await expect(editor(page)).toHaveValue('- I like tea\n- I have two dogs\n');
  await clickButton(page, 'Save mine over it');
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();

  await chooseTab(page, 'History');
  await page.getByText('What changed').first().click();
  // The first dash marks a removed line in the comparison, and the second is the list dash of the
  // fact itself. Saving over the note removed the bot's fact, and the history still has it.
  await expect(page.getByText('-- I live by the sea')).toBeVisible();
  await clickButton(page, 'Restore as it was');
  await clickButton(page, 'Yes, restore');
  await expect(page.getByText('Note restored: MEMORY.md')).toBeVisible();
  await chooseTab(page, 'MEMORY.md');
  // Restoring brings back the note as it was before the overwrite: both taught facts are there,
  // and the line about the dogs is gone.
  await expect(editor(page)).toHaveValue(matchFacts('I like tea', 'I live by the sea'));
});

test('lists what a bot remembers, and removes a fact on request', async ({ page, engine }) => {
  await page.goto(engine.url);
  const memory = page.getByRole('dialog', { name: 'Active memory' });
  await page.locator('#tolva-composer').fill('Please remember: I like tea');
  await page.keyboard.press('Enter');
  await expect(page.locator('.message--assistant').last()).toContainText("I've noted that");
  await expect(page.locator('.memory-pill-seq69')).toBeAttached();

  await chooseInConversationMenu(page, 'Active memory');
  await expect(memory.getByRole('listitem')).toContainText('I like tea');
  await expectAccessible(page, '.memory-panel-seq69');
  // The button alone removes nothing. Enter sends the request to the bot, whose reply confirms the
  // removal, and the pill then goes away because no fact is left.
  await memory.getByRole('button', { name: 'Ask to forget' }).click();
  await page.keyboard.press('Enter');
  await expect(page.locator('.message--assistant').last()).toContainText(
    'removed that from my notes',
  );
  await expect(page.locator('.memory-pill-seq69')).toHaveCount(0);
});

test('a fact proposed for all bots can be accepted in the team memory', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  const field = page.locator('#tolva-composer');
  await field.fill('Remember for all: Anna is our accountant');
  await field.press('Enter');
  const card = page.getByRole('group', { name: 'Should all bots know this: Anna?' });
  // The card is left unanswered here, because the same proposal is about to be accepted in another
  // place.
  await expect(card.getByRole('button', { name: 'Allow', exact: true })).toBeEnabled();

  await clickButton(page, 'Tools and memory');
  await chooseTab(page, 'Team memory');
  const anna = page.getByRole('listitem').filter({ hasText: 'Anna' });
  await expect(anna).toContainText('proposed');
  await anna.getByRole('button', { name: 'Accept' }).click();
  await expect(anna).not.toContainText('proposed');
  await page.getByLabel('Name').fill('The mill');
  await page.getByLabel('What matters to know').fill('Where we meet');
  await clickButton(page, 'Add');
  await expect(page.getByRole('listitem').filter({ hasText: 'The mill' })).toBeVisible();
  await page.keyboard.press('Escape');
  // Accepting the fact in the team memory must also settle the card in the chat, so that the user
  // isn't asked twice.
  await expect(card).toContainText('Answer: Allow');
});
