/*
 * Tests the desktop layout with a second chat, side panel or canvas beside the main chat, and its
 * replacement by single views on a phone. The small locator functions at the top are shared by the
 * tests, and they keep the main text field apart from the one in the second chat. Messages are
 * typed in the page or posted through engine.control, which also holds answers back, cuts streams
 * and makes requests fail. The tests then check which pane is visible, where the focus is, and
 * that drafts and answers survive.
 */
import type { Page } from '@playwright/test';
import { chooseInConversationMenu } from './conversationMenu';
import { expect, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

const field = (page: Page) => page.locator('#tolva-composer');
const secondChat = (page: Page) => page.getByRole('region', { name: 'Second chat' });
const canvas = (page: Page) => page.getByRole('complementary', { name: 'Canvas' });
const openSplit = (page: Page) => chooseInConversationMenu(page, 'Split view');

/**
 * Returns only when the Regenerate button is visible, so the caller can work with an answer that
 * has arrived. The locator accepts a single such button on the page.
 */
async function sendMessage(page: Page, text: string): Promise<void> {
  await field(page).fill(text);
  await field(page).press('Enter');
  await expect(page.getByRole('button', { name: 'Regenerate' })).toBeVisible();
}

test('opens a second chat in split view and uses it by keyboard alone', async ({
  page,
  engine,
}) => {
  // The listener is added before the page is opened, so that the requests of the first load are
  // recorded too.
  const loaded: string[] = [];
  page.on('request', (request) => loaded.push(request.url()));
  await page.goto(engine.url);
  await sendMessage(page, 'thanks');
  // The code for the extra columns must not be loaded before it is needed. Comparing the filtered
  // list with an empty one makes a failure show the URLs that were loaded.
  expect(loaded.filter((url) => /StageColumns|SplitChatPane|CanvasPanel/.test(url))).toEqual([]);

  await page.getByRole('button', { name: 'Conversation menu' }).press('Enter');
  await page.getByRole('menuitem', { name: 'Split view' }).press('Enter');
  const pane = secondChat(page);
  const picker = pane.getByRole('combobox', { name: 'Choose a bot and chat' });
  await expect(picker.locator('option:checked')).toHaveText('Mira · Main');
  const text = pane.getByRole('textbox', { name: 'Message this chat…' });
  // press() gives the field the focus before it sends the key, so the keyboard calls that follow
  // type into it without a click.
  await text.press('Enter');
  await page.keyboard.type('table');
  await page.keyboard.press('Enter');
  await expect(pane.getByRole('cell', { name: 'Monday' })).toBeVisible();
  await expect(text).toHaveValue('');
  await expect(text).toBeFocused();
  // The answer belongs to the second chat and must not turn up in the main one.
  await expect(page.locator('.chat-screen').getByRole('cell', { name: 'Monday' })).toHaveCount(0);

  const divider = page.getByRole('separator', { name: 'Resize columns' });
  await expect(divider).toHaveAttribute('aria-valuenow', '50');
  // One arrow key moves the divider by four, from 50 to 54. The value must be the same after the
  // reload below.
  await divider.press('ArrowRight');
  await expect(divider).toHaveAttribute('aria-valuenow', '54');

  // Drafts belong to a chat, not to the field: the "a" typed for Mira is gone while Otto is chosen
  // and comes back with Mira.
  await text.press('a');
  await picker.selectOption('Otto · Main');
  await expect(text).toHaveValue('');
  await picker.selectOption('Mira · Main');
  await expect(text).toHaveValue('a');

  // The second chat is not opened again here. The pane, its draft, the width and the messages must
  // all return by themselves.
  await page.reload();
  await expect(text).toHaveValue('a');
  await expect(divider).toHaveAttribute('aria-valuenow', '54');
  await expect(pane.getByRole('cell', { name: 'Monday' })).toBeVisible();
  await pane.getByRole('button', { name: 'Close split view' }).press('Enter');
  await expect(pane).toHaveCount(0);
  // The focused button disappears with the pane, so the focus has to move to the main text field
  // for keyboard users.
  await expect(field(page)).toBeFocused();
});

test('the side panel and the second chat replace each other, and the draft is kept', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await openSplit(page);
  await expect(secondChat(page)).toBeVisible();
  await secondChat(page).getByRole('textbox').fill('Half a thought');
  const panel = page.locator('[data-side577]');
  await chooseInConversationMenu(page, 'Bot screen');
  await expect(panel).toBeVisible();
  await expect(secondChat(page)).toBeHidden();
  // The main chat must stay usable while the panel is open.
  await field(page).click();
  await expect(field(page)).toBeFocused();
  await panel.getByRole('button', { name: 'Close panel' }).click();
  await expect(secondChat(page).getByRole('textbox')).toHaveValue('Half a thought');

  // Now the other way round: the panel is open first, and the second chat takes its place.
  await secondChat(page).getByRole('button', { name: 'Close split view' }).click();
  await page.getByRole('button', { name: 'Bot screen' }).click();
  await expect(panel).toBeVisible();
  await openSplit(page);
  await expect(secondChat(page)).toBeVisible();
  await expect(panel).toBeHidden();
});

test('a text that has arrived leaves the field, although its response was lost', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await openSplit(page);
  const text = secondChat(page).getByRole('textbox');
  const path = '/api/bots/*/messages';
  // The engine is told to fail the request only after it has been handled, so the message is
  // stored while the page sees no proper response. A page that sent it again would show two
  // articles, and one that trusted the failure would keep the text in the field.
  await engine.control({ do: 'answer', path, status: 0, after: true });
  await text.fill('Is it there?');
  await text.press('Enter');
  const sent = secondChat(page).getByRole('article').filter({ hasText: 'Is it there?' });
  await expect(sent).toHaveCount(1);
  await expect(text).toHaveValue('');
  await page.reload();
  await expect(sent).toHaveCount(1);
  await expect(text).toHaveValue('');
  await expect(secondChat(page).getByRole('alert')).toHaveCount(0);
});

test('the second chat shows a whole answer that ended while the connection was cut', async ({
  page,
  engine,
}) => {
  const { bots } = await engine.read<{ bots: { id: string; name: string }[] }>('/api/bots');
  const mira = bots.find(({ name }) => name === 'Mira')?.id;
  await page.goto(engine.url);
  // The request runs inside the page, so the relative URL leads to the engine. The id of the new
  // thread is returned because the stored messages are read through it later.
  const threadId = await page.evaluate(async (bot) => {
    const body = JSON.stringify({ title: 'Trip', select: false, sendId: 'trip' });
    const headers = { 'content-type': 'application/json' };
    const answer = await fetch(`/api/bots/${bot}/tasks`, { method: 'POST', headers, body });
    return (await answer.json()).task.threadId as string;
  }, mira);
  await openSplit(page);
  const pane = secondChat(page);
  await pane.getByRole('combobox').selectOption('Mira · Trip');
  // The answer is held at these words, which gives the test time to cut the connection in the
  // middle of it. The next steps wait until the words are on the screen.
  await engine.control({ do: 'halt', at: 'take a moment' });
  await pane.getByRole('textbox').fill('slow');
  await pane.getByRole('textbox').press('Enter');
  await expect(pane.getByText('Good things take a moment')).toBeVisible();

  // The order matters. The stream is cut for four seconds while the answer is still held, and only
  // then does a halt without a place let it go on. The rest is therefore written while the page is
  // not connected.
  await engine.control({ do: 'forget-cursor' });
  await engine.control({ do: 'cut-streams', ms: 4000 });
  await engine.control({ do: 'halt' });
  // Reads the stored answer from the engine and not from the page. An empty thread gives an empty
  // string, so the poll goes on instead of failing.
  const readAnswer = async () => {
    const path = `/api/threads/${threadId}/messages`;
    const { messages } = await engine.read<{ messages: { text: string }[] }>(path);
    return messages.at(-1)?.text ?? '';
  };
  await expect.poll(readAnswer).toContain('Good things');
  // The last four words show that the end of the answer has arrived: "one two three four five six"
  // would give "three four five six".
  const lastWords = (await readAnswer()).trim().split(/\s+/).slice(-4).join(' ');
  await expect(pane.getByText(lastWords)).toBeVisible();
  await expect(pane.getByText('The bot is replying…')).toHaveCount(0);
});

test('opens the second opinion of another bot beside the first answer', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await sendMessage(page, 'table of the week');
  const answer = page.locator('.chat-screen .message--assistant', { hasText: 'noon' });
  await answer.getByRole('button', { name: 'Second opinion' }).press('Enter');
  const dialog = page.getByRole('dialog', { name: 'Second opinion' });
  await expect(dialog.getByText('table of the week')).toBeVisible();

  // The first attempt is made to fail, and the dialog must stay open with an error. After the
  // reset the same button works, which shows that a failed attempt can be repeated.
  await engine.control({ do: 'answer', path: '/api/bots/*/messages', status: 500, method: 'POST' });
  await dialog.getByRole('button', { name: 'Mira' }).click();
  await expect(dialog.getByRole('alert')).toHaveText("Couldn't send. Try again.");
  await engine.control({ do: 'reset' });
  await dialog.getByRole('button', { name: 'Mira' }).click();
  await expect(dialog).toHaveCount(0);

  const pane = secondChat(page);
  await expect(pane.getByRole('cell', { name: 'Monday' })).toBeVisible();
  await expect(pane.locator('option:checked')).toHaveText(
    'Mira · Second opinion: table of the week',
  );
  // The first answer stays in place, so both can be compared side by side.
  await expect(answer.getByRole('cell', { name: 'Monday' })).toBeVisible();
});

test('the canvas opens in place of the second chat, and Escape closes it', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await openSplit(page);
  await expect(secondChat(page)).toBeVisible();
  await sendMessage(page, 'page');
  // The greeting also contains a table with this button, so the locator names the new page.
  const made = page.locator('.chat-screen').getByRole('region', { name: 'Packing list' });
  await made.getByRole('button', { name: 'Open in Canvas' }).click();
  await expect(canvas(page)).toBeVisible();
  await expect(field(page)).toBeVisible();
  await expect(secondChat(page)).toHaveCount(0);

  // The enlarged canvas hides the main chat. A single Escape closes the canvas completely, not
  // just its larger size, and brings the second chat back.
  await canvas(page).getByRole('button', { name: 'Expand' }).click();
  await expect(field(page)).toBeHidden();
  await page.keyboard.press('Escape');
  await expect(canvas(page)).toHaveCount(0);
  await expect(secondChat(page)).toBeVisible();
  await expect(field(page)).toBeVisible();
});

test('a pressed button stays under the pointer while new messages arrive', async ({
  page,
  engine,
}) => {
  const { bots } = await engine.read<{
    bots: { id: string; name: string; threadId: string }[];
  }>('/api/bots');
  // Posts as the bot with this name into its own thread, without using the page.
  const postMessage = (by: string, message: object) => {
    const bot = bots.find(({ name }) => name === by);
    return engine.control({ do: 'say', botId: bot?.id, threadId: bot?.threadId, message });
  };
  await page.goto(engine.url);
  await openSplit(page);
  // The same steps run for both columns: the main chat with the first bot and the second chat with
  // Mira.
  const chats = [
    { chat: page.locator('.chat-feed'), by: bots[0]?.name ?? '' },
    { chat: secondChat(page), by: 'Mira' },
  ];
  for (const { chat, by } of chats) {
    await postMessage(by, { text: 'Here it is.', html: { title: 'List', html: '<p>Tea</p>' } });
    await chat.getByRole('button', { name: 'Open in Canvas' }).last().hover();
    // The button is pressed but not released while a long message arrives. A browser reports a
    // click on the button only if the pointer is still over it at the release, so a chat that
    // scrolled in between would leave the canvas closed.
    await page.mouse.down();
    await postMessage(by, { text: `${'And another thing.\n\n'.repeat(20)}That is all.` });
    await expect(chat.getByText('That is all.', { exact: true })).toHaveCount(1);
    await page.mouse.up();
    await expect(canvas(page)).toBeVisible();
    await canvas(page).getByRole('button', { name: 'Close canvas' }).click();
    // Once the button has been released, the chat must go to its end again and show the new
    // message.
    await expect(chat.getByText('That is all.', { exact: true })).toBeInViewport();
  }
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 360, height: 640 }, hasTouch: true, isMobile: true });

  test('a second opinion replaces the chat, and the canvas opens above it', async ({
    page,
    engine,
  }) => {
    await page.goto(engine.url);
    await sendMessage(page, 'page');
    const answer = page.locator('.message--assistant.is-newest', { hasText: 'packing list' });
    await answer.getByRole('button', { name: 'Second opinion' }).tap();
    await page.getByRole('dialog').getByRole('button', { name: 'Otto' }).tap();
    // There is no room for a second column, so the title in the header shows that the chat itself
    // has changed.
    await expect(page.getByRole('button', { name: /^Model and settings/ })).toContainText(
      'Second opinion: page',
    );
    await page.getByRole('button', { name: 'Open in Canvas' }).tap();
    const sheet = page.getByRole('dialog', { name: 'Canvas' });
    await expect(sheet).toBeVisible();
    // Runs in the browser and tells whether the document is wider than the screen, which would let
    // the page scroll sideways.
    const isWider = () => document.documentElement.scrollWidth > window.innerWidth;
    expect(await page.evaluate(isWider)).toBe(false);
    await sheet.getByRole('button', { name: 'Close canvas' }).tap();
    await expect(sheet).toHaveCount(0);
  });
});
