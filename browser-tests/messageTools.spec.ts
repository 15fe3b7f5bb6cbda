/*
 * Drives the chat page in a browser and checks what can be done with single messages: editing with
 * versions, regenerating, bookmarking, forking, reacting, replying and quoting, along with the
 * layout of the buttons around them. The tests open the page at the engine's address, send a
 * prompt through `ask` or the composer, and act on the answer. The wording of the prompt decides
 * which answer they expect, such as a table for 'table' and 'You are welcome' for 'thanks'. Where
 * the page alone cannot prove a result, they read the stored messages with `readUserMessages` or
 * steer the engine with `engine.control`.
 */
import type { Locator, Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { chooseInConversationMenu } from './conversationMenu';
import { expect, type TestEngine, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

interface StoredMessage {
  role: string;
  text: string;
  replyToId?: string;
}

/** Returns the user's messages in the main thread, with all their edited versions. */
async function readUserMessages(engine: TestEngine): Promise<StoredMessage[]> {
  const { bots } = await engine.read<{ bots: { threadId: string }[] }>('/api/bots');
  const path = `/api/threads/${bots[0]?.threadId}/messages?limit=500`;
  const { messages } = await engine.read<{ messages: StoredMessage[] }>(path);
  // The filter keeps the engine's order, so callers can take the newest messages with `slice(-2)`
  // or `at(-1)`.
  return messages.filter(({ role }) => role === 'user');
}

/**
 * Locators are looked up again on each use, so these helpers keep working after a reload or a new
 * render.
 */
const field = (page: Page) => page.locator('#tolva-composer');
const threadName = (page: Page) => page.getByRole('button', { name: /^Model and settings/ });
/**
 * Without `exact`, a name also matches as part of a longer one: 'Go' would fit any button whose
 * name contains these letters.
 */
const clickButton = (place: Page | Locator, name: string) =>
  place.getByRole('button', { name, exact: true }).click();

async function ask(page: Page, text: string): Promise<void> {
  await field(page).fill(text);
  await field(page).press('Enter');
  // The Regenerate button is taken as the sign that the answer can be worked on. The locator is
  // strict, so two matching buttons would be an error.
  await expect(page.getByRole('button', { name: 'Regenerate' })).toBeVisible();
}

test('edits a question with a file, compares its versions, regenerates the answer and forks', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await page.getByLabel('Attach files').setInputFiles({
    name: 'notes.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('flour, water, salt'),
  });
  // Sending waits for the finished upload, because the stored text is later expected to contain
  // the file.
  await expect(page.getByRole('listitem', { name: 'notes.txt · File uploaded' })).toBeVisible();
  await ask(page, 'table from my notes');
  // `last()` is evaluated on each use, so `question` means the newest question after an edit and,
  // at the end, the one in the forked chat.
  const question = page.locator('.message--user').last();
  await expect(page.getByRole('cell', { name: 'Monday' })).toBeVisible();
  // The bookmark belongs to the answer of version 1. Opening it further down must lead back there
  // from version 3.
  await clickButton(page.locator('.message--assistant').last(), 'Save to bookmarks');

  await question.hover();
  await clickButton(question, 'Edit & resend');
  const form = page.getByRole('textbox', { name: 'Edit & resend' });
  await expect(form).toHaveValue('table from my notes');
  await expect(form).toBeFocused();
  await form.press('Escape');
  await expect(question.getByRole('button', { name: 'Edit & resend' })).toBeFocused();
  // Escape has put the focus back on the button, so Enter opens the form again without the mouse.
  await page.keyboard.press('Enter');

  // Makes the engine refuse the edit with status 409. The form has to keep the new text, and the
  // second Enter has to succeed, so the test relies on this answer being used up by one request.
  await engine.control({ do: 'answer', path: '/api/bots/*/messages/*/edit', status: 409 });
  await form.fill('code from my notes');
  await form.press('Enter');
  await expect(page.getByText('Wait for the reply to finish and try again')).toBeVisible();
  await expect(form).toHaveValue('code from my notes');
  await form.press('Enter');

  const versions = page.getByRole('group', { name: /^Version/ });
  await expect(versions).toHaveText('2 / 2');
  await expect(question).toContainText('notes.txt');
  await expect(page.locator('.message--assistant pre').last()).toBeVisible();
  // The table belongs to the answer of version 1 and must be gone while version 2 is shown.
  await expect(page.getByRole('cell', { name: 'Monday' })).toHaveCount(0);
  const fileTag = /<attached-file [^>]*name="notes\.txt"/;
  // Both versions are stored as separate user messages, the older one first. Each must contain the
  // file tag, which shows that the edit kept the attachment although only the text was replaced.
  const stored = (await readUserMessages(engine)).slice(-2).map(({ text }) => text);
  expect(stored).toEqual([expect.stringMatching(fileTag), expect.stringMatching(fileTag)]);
  expect(stored[1]).toMatch(/^code from my notes/);

  await clickButton(versions, 'Previous version');
  await expect(versions).toHaveText('1 / 2');
  await expect(page.getByRole('cell', { name: 'Monday' })).toBeVisible();
  await clickButton(versions, 'Next version');
  await expect(question).toContainText('code from my notes');

  await clickButton(page, 'Regenerate');
  // Regenerating counts as a new version of the same question, so 2 / 2 becomes 3 / 3.
  await expect(versions).toHaveText('3 / 3');
  await expect(page.getByRole('button', { name: 'Regenerate' })).toBeVisible();
  await chooseInConversationMenu(page, 'Bookmarks');
  await clickButton(page.getByRole('dialog', { name: 'Bookmarks' }), 'Go');
  await expect(versions).toHaveText('1 / 3');
  // Switching the version is not enough: the bookmarked answer must also be scrolled into view.
  await expect(page.getByRole('cell', { name: 'Monday' })).toBeInViewport();
  // Goes from 1 / 3 to 2 / 3, so the fork starts at the middle version. The forked chat shows that
  // question without any version switch.
  await clickButton(versions, 'Next version');
  const answer = page.locator('.message--assistant').last();
  await answer.getByRole('button', { name: 'Fork chat' }).click();
  await expect(threadName(page)).toContainText('Forked conversation');
  await expect(question).toContainText('code from my notes');
  await expect(versions).toHaveCount(0);
});

test('reacts and replies to an answer by keyboard alone', async ({ page, engine }) => {
  await page.goto(engine.url);
  await ask(page, 'thanks');
  const answer = page.locator('.message--assistant', { hasText: 'You are welcome' });
  const thumb = answer.getByRole('button', { name: 'Helpful reply' });
  await thumb.press('Enter');
  await expect(thumb).toHaveAttribute('aria-pressed', 'true');
  // The reaction must leave the focus on its button, or a keyboard user would lose their place.
  await expect(thumb).toBeFocused();

  await answer.getByRole('button', { name: 'More message actions' }).press('Enter');
  // The opened menu puts the focus on 'Reply', which is why a plain Enter chooses it.
  await expect(page.getByRole('menuitem', { name: 'Reply' })).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByText('Replying to Tolva')).toBeVisible();
  await expect(field(page)).toBeFocused();
  await ask(page, 'thanks again');
  await expect(page.getByText('Replying to Tolva')).toHaveCount(0);
  const quote = page.locator('.message--user').last().locator('[data-reply-r12-quote]');
  await expect(quote).toContainText('You are welcome');
  // The quote on the page does not prove that the link was stored, so the engine is asked until
  // the newest user message has a `replyToId`. Its value is not known in advance, hence the check
  // for presence.
  await expect.poll(async () => (await readUserMessages(engine)).at(-1)?.replyToId).toBeTruthy();

  await page.reload();
  // The answer to 'thanks again' may contain the same words, so `first()` picks the one that got
  // the reaction.
  await expect(thumb.first()).toHaveAttribute('aria-pressed', 'true');
  await expect(quote).toContainText('You are welcome');
});

test('quotes the selected part of an answer in a question about it', async ({ page, engine }) => {
  await page.goto(engine.url);
  await ask(page, 'thanks');
  const answer = page.locator('.message--assistant p', { hasText: 'You are welcome' });
  // A triple click selects the whole paragraph, and the button for asking about it belongs to that
  // selection.
  await answer.click({ clickCount: 3 });
  await page.getByRole('button', { name: 'Ask about this' }).click();
  // The field must hold one quoted line, which may go on after 'welcome', and then two line
  // breaks, so that the question starts below an empty line.
  await expect(field(page)).toHaveValue(/^> You are welcome[^\n]*\n\n$/);
  await expect(page.getByText('Replying to Tolva')).toBeVisible();
});

test.describe('on a phone', () => {
  // `tap` works only in a context with `hasTouch`.
  test.use({ viewport: { width: 360, height: 640 }, hasTouch: true, isMobile: true });

  test('the buttons of an answer are at least 44 pixels wide', async ({ page, engine }) => {
    await page.goto(engine.url);
    await ask(page, 'thanks');
    const answer = page.locator('.message--assistant').last();
    await expect(answer).toContainText('You are welcome');
    for (const name of ['Copy message', 'Regenerate', 'Reply to this message', 'Bad reply']) {
      const button = answer.getByRole('button', { name });
      // `boundingBox` gives null while a button is not visible, so the width is polled instead of
      // read once.
      await expect.poll(async () => (await button.boundingBox())?.width).toBeGreaterThanOrEqual(44);
    }
    await answer.getByRole('button', { name: 'More message actions' }).tap();
    await page.getByRole('menuitem', { name: 'Save to bookmarks' }).tap();
    // A ratio of 1 means that the notice must be completely on the screen, with no edge cut off.
    await expect(page.getByText('Saved to bookmarks')).toBeInViewport({ ratio: 1 });
    await answer.getByRole('button', { name: 'More message actions' }).tap();
    await expect(page.getByRole('menuitem', { name: 'Remove from bookmarks' })).toBeVisible();
    await page.getByRole('menuitem', { name: 'Fork chat' }).tap();
    await expect(threadName(page)).toContainText('Forked conversation');
    // Runs in the page. A document wider than the window could be pushed sideways on a phone.
    const isWider = () => document.documentElement.scrollWidth > window.innerWidth;
    expect(await page.evaluate(isWider)).toBe(false);
  });
});

test('a question stays where it is while it is edited above its answer', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await ask(page, 'thanks');
  const question = page.locator('.message--user').last();
  await question.hover();
  await clickButton(question, 'Edit & resend');
  const form = page.getByRole('textbox', { name: 'Edit & resend' });
  const [before] = await getStableBoxes(form);
  // Five repeats of a word with a line break make six lines, the last one empty. The form must
  // therefore become clearly higher, while its top edge stays at exactly the same place.
  await form.fill('Thanks\n'.repeat(5));
  const [after] = await getStableBoxes(form);
  expect(after.height).toBeGreaterThan(before.height + 50);
  expect(after.top).toBe(before.top);
  // After that, the feed follows its end again.
  await form.press('Escape');
  // This message comes from the bot without a question, so it gets into view only if the feed
  // scrolls to its end by itself.
  await engine.control({
    do: 'say',
    botId: (await engine.read<{ bots: { id: string }[] }>('/api/bots')).bots[0]?.id,
    message: { text: 'One more thing' },
  });
  await expect(page.locator('.message-list').getByText('One more thing')).toBeInViewport();
});

test('the buttons of an answer do not cover those of its table', async ({ page, engine }) => {
  await page.goto(engine.url);
  await ask(page, 'table');
  const table = page.locator('.md-table-seq59');
  await expect(table.getByRole('button', { name: 'Copy table' })).toBeVisible();
  const [buttons, tools] = await getStableBoxes(
    table.locator('.md-table-seq59__actions'),
    page.locator('.message.is-newest .message-tools-r17c'),
  );
  // Equal values are allowed: the two rows of buttons may touch but not overlap.
  expect(buttons.bottom).toBeLessThanOrEqual(tools.top);
});

test('the time of an answer never covers its tools', async ({ page, engine }) => {
  await page.goto(engine.url);
  await page.locator('#tolva-composer').fill('steps');
  await page.keyboard.press('Enter');
  const answer = page.locator('.message.is-continued.is-newest');
  await expect(answer.locator('time')).toContainText('Worked');
  for (const width of [1440, 1000, 940, 880]) {
    await page.setViewportSize({ width, height: 800 });
    for (const name of ['Regenerate', 'Fork chat']) {
      // With `trial`, Playwright makes its checks for a click but does not click. They fail if
      // another element would receive the click, which is how a time lying over a button is found.
      await answer.getByRole('button', { name }).click({ trial: true });
    }
  }
});
