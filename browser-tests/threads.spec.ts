/*
 * Checks in a real browser how chats are listed, grouped, renamed, archived, restored, exported
 * and reopened, on wide screens and on phones. A test first builds its bots' threads and messages
 * through the engine, then opens the page and works with it as a user would, by roles, labels and
 * visible text. Browser storage and the clock belong to the context, so tests that change them
 * before the first load do so before `openChat`. Texts that occur in one thread only serve as
 * proof of which chat is open.
 */
import { readFile } from 'node:fs/promises';
import type { BrowserContext, Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

const field = (page: Page) => page.locator('#tolva-composer');

/**
 * The part of a bot in the answer of `/api/bots` that is typed here. `threadId` is the chat that
 * opens without any choice: the export test writes its messages there and exports them right after
 * loading the page.
 */
interface BotSummary {
  id: string;
  threadId: string;
  tasks: { threadId: string; title: string }[];
}

/**
 * Takes the first bot of the list. An engine without bots stops the test here with a clear
 * message, not later with an undefined id in a path.
 */
async function readMainBot(engine: TestEngine): Promise<BotSummary> {
  const { bots } = await engine.read<{ bots: BotSummary[] }>('/api/bots');
  if (!bots[0]) throw new Error('The engine has no bot.');
  return bots[0];
}

/**
 * Sends JSON and turns any status outside 200 to 299 into an error that names the path, so a
 * failed preparation is not mistaken for a fault of the page. The answer must be JSON even if the
 * caller ignores it. Its type is only asserted: `createThread` reads `task`, while the memory test
 * discards the result.
 */
async function sendRequest(engine: TestEngine, method: string, path: string, body: object) {
  const headers = { 'content-type': 'application/json' };
  const answer = await engine.fetch(path, { method, headers, body: JSON.stringify(body) });
  if (!answer.ok) throw new Error(`${path}: ${answer.status}`);
  return (await answer.json()) as { task: { threadId: string } };
}

const createThread = async (engine: TestEngine, botId: string, title: string) =>
  (await sendRequest(engine, 'POST', `/api/bots/${botId}/tasks`, { title })).task.threadId;

/**
 * Opens a new page in the given context and waits until the composer accepts input, so that
 * callers do not act on a half-loaded chat. Init scripts must be added to the context before this
 * call to affect the first load.
 */
async function openChat(context: BrowserContext, engine: TestEngine): Promise<Page> {
  const page = await context.newPage();
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
  return page;
}

test('groups threads by status, searches them and moves them into folders', async ({
  context,
  engine,
}) => {
  const bot = await readMainBot(engine);
  // A page of the list holds 40 threads. With 44 invoices, the newest is on the first page and
  // `Invoice 1` appears only after loading more.
  for (let number = 1; number <= 44; number += 1) {
    await createThread(engine, bot.id, `Invoice ${number}`);
  }
  // Moves the engine 25 hours ahead, which is 90,000,000 ms. The invoices are then over a day old
  // and fall into the quiet group, while the two threads created afterwards count as recent.
  const { now } = await engine.control({ do: 'advance', ms: 25 * 3600_000 });
  // The browser gets the engine's time, so that both agree on the age of a thread.
  await context.clock.setSystemTime(Number(now));
  const asking = await createThread(engine, bot.id, 'The hotel');
  // An open question with options is what puts its thread under “Waiting for you”.
  const card = { title: 'Book it?', options: ['Yes'], requestId: 'r1', requestType: 'question' };
  await engine.control({ do: 'say', botId: bot.id, threadId: asking, message: { text: '', card } });
  await createThread(engine, bot.id, 'Summer in Porto');

  // An init script runs before the page's own scripts on every load, so the advanced navigation is
  // also there after the reload below.
  await context.addInitScript(() => localStorage.setItem('tolva-2b-navigation-mode', 'advanced'));
  const page = await openChat(context, engine);
  const navigator = page.getByRole('complementary', { name: 'Threads for bot Tolva' });
  // Without the exact match, `Invoice 1` would also find `Invoice 10` to `Invoice 19`, and
  // `Invoice 4` would find `Invoice 40` to `Invoice 44`.
  const thread = (name: string) => navigator.getByRole('button', { name, exact: true });
  const group = (title: string) =>
    navigator.locator('.thread-nav-group').filter({ hasText: title });

  await expect(group('Threads')).toContainText('Summer in Porto');
  await expect(group('Waiting for you')).toContainText('The hotel');
  // The quiet group starts collapsed, so even its newest thread is hidden until the heading is
  // clicked.
  await expect(thread('Invoice 44')).toBeHidden();
  await navigator.getByRole('button', { name: /^Quiet/ }).click();
  await expect(thread('Invoice 44')).toBeVisible();
  await expect(thread('Invoice 1')).toBeHidden();
  await navigator.getByRole('button', { name: 'Load 40 more' }).click();
  await expect(thread('Invoice 1')).toBeVisible();

  const search = navigator.getByRole('searchbox');
  // The lower-case query must still find the capitalised titles.
  await search.fill('invoice 4');
  await expect(thread('Main chat')).toBeHidden();
  await expect(thread('Summer in Porto')).toBeHidden();
  await expect(thread('Invoice 4')).toBeVisible();
  await search.fill('');

  // The oldest thread is on the second page of the list. Its changes must be visible all the
  // same.
  await navigator.getByRole('button', { name: 'New folder' }).click();
  await page.keyboard.type('Trips');
  await page.keyboard.press('Enter');
  const folder = navigator.locator('[data-folder590]');
  await expect(folder).toContainText('Trips');
  // Moves a thread by its title and waits until the folder shows it. The next step therefore
  // starts only after the move has reached the page.
  const pick = async (title: string) => {
    await folder.getByRole('button', { name: 'Move a conversation into folder Trips' }).click();
    await folder.getByLabel('Which conversation to move').selectOption({ label: title });
    await expect(folder.getByRole('button', { name: title, exact: true })).toBeVisible();
  };
  await pick('Summer in Porto');
  // “Summer in Porto” was the last thread in this group, and a group without threads is not shown.
  await expect(group('Threads')).toBeHidden();
  await navigator.getByRole('button', { name: 'Load 40 more' }).click();
  await pick('Invoice 1');
  await expectAccessible(page, '.advanced-threads');

  // The folder and its contents must come from stored data now, not from the state of the page.
  await page.reload();
  await folder.getByRole('button', { name: 'Summer in Porto', exact: true }).click();
  await expect(page.locator('.chat-bot-pill')).toContainText('Summer in Porto');
  // Both threads in the folder have this button. The check below relies on the first one belonging
  // to “Summer in Porto”, which was moved in first.
  await folder.getByRole('button', { name: 'Take out of folder' }).first().click();
  await expect(group('Threads')).toContainText('Summer in Porto');
});

test('renames and archives a chat from its menu, and restores it from the notice', async ({
  context,
  engine,
}) => {
  const { id: botId } = await readMainBot(engine);
  const threadId = await createThread(engine, botId, 'Letters');
  await engine.control({ do: 'say', botId, threadId, message: { text: 'Said only here' } });
  await context.addInitScript(() => localStorage.setItem('tolva-2b-navigation-mode', 'advanced'));
  const page = await openChat(context, engine);
  const navigator = page.getByRole('complementary', { name: 'Threads for bot Tolva' });
  const row = (name: string) => navigator.getByRole('button', { name, exact: true });
  const tab = (name: string) => page.getByRole('tab', { name: `Tolva · ${name}` });
  const trigger = page.getByRole('button', { name: 'Conversation menu' });
  const entry = (name: string) => page.getByRole('menuitem', { name });

  await trigger.click();
  await expect(entry('Find in conversation')).toBeVisible();
  // The main chat can be neither renamed nor archived. The entry checked just before proves that
  // the menu is open; without it, a count of zero would also pass while the menu is still missing.
  await expect(entry('Archive chat').or(entry('Rename chat'))).toHaveCount(0);
  await page.keyboard.press('Escape');

  await row('Letters').click();
  await expect(page.getByText('Said only here')).toBeVisible();
  // Goes through the rename dialog once and ends it with the given key: Enter saves the name,
  // Escape drops it. Either way the dialog must close and give the focus back to the menu button.
  const rename = async (before: string, name: string, key: string) => {
    await trigger.click();
    await entry('Rename chat').click();
    const field = page.getByRole('textbox', { name: 'Chat name' });
    await expect(field).toBeFocused();
    await expect(field).toHaveValue(before);
    await expectAccessible(page, '.rename-dialog');
    // The field is not cleared first. The typed name replaces the old one only if the dialog opens
    // with its text selected.
    await page.keyboard.type(name);
    await page.keyboard.press(key);
    await expect(field).toHaveCount(0);
    await expect(trigger).toBeFocused();
  };
  await rename('Letters', 'Taxes', 'Enter');
  await expect(row('Taxes')).toBeVisible();
  await expect(tab('Taxes')).toBeVisible();
  await expect(page.locator('.chat-bot-pill')).toContainText('Taxes');
  // The typed name “Other” must leave no trace, as the row still called “Taxes” shows.
  await rename('Taxes', 'Other', 'Escape');
  await expect(row('Taxes')).toBeVisible();

  await trigger.click();
  await entry('Archive chat').click();
  const offer = page.getByRole('status').filter({ hasText: 'The chat “Taxes” is in the archive.' });
  await expect(offer).toBeVisible();
  await expect(page.locator('.chat-bot-pill')).toContainText('Main chat');
  // A single main chat needs no tab.
  await expect(page.getByRole('tab', { name: /^Tolva · / })).toHaveCount(0);
  // Creating a folder reloads the list of bots. The archived chat must not return with it.
  await navigator.getByRole('button', { name: 'New folder' }).click();
  await page.keyboard.type('Trips');
  await page.keyboard.press('Enter');
  await expect(navigator.locator('[data-folder590]')).toContainText('Trips');
  // Looks for both names, since a stale list could bring the chat back under its old title too.
  await expect(row('Taxes').or(row('Letters'))).toHaveCount(0);

  // The notice must still work after the list was reloaded. The message proves that the right chat
  // opens, and the row that its new name survived the archive.
  await offer.getByRole('button', { name: 'Bring back and open' }).click();
  await expect(page.getByText('Said only here')).toBeVisible();
  await expect(row('Taxes')).toBeVisible();
});

test('a reload keeps old chats open in both panes, with their titles', async ({
  context,
  engine,
}) => {
  const { id: botId } = await readMainBot(engine);
  // Creates a thread with a message that names it. The returned pair has the form in which the
  // second pane is stored below.
  const create = async (title: string) => {
    const threadId = await createThread(engine, botId, title);
    await engine.control({ do: 'say', botId, threadId, message: { text: `Said in ${title}` } });
    return { botId, threadId };
  };
  const letters = await create('Letters');
  const garden = await create('Garden');
  const page = await openChat(context, engine);
  await page.goto(`${engine.url}/?bot=${botId}&thread=${letters.threadId}`);
  await expect(page.getByText('Said in Letters')).toBeVisible();
  // The list of a bot contains only the 40 newest threads.
  for (let number = 1; number <= 41; number += 1) {
    // With 41 newer chats, both “Letters” and “Garden” fall outside the newest 40, so their titles
    // cannot come from that list after the reload.
    await createThread(engine, botId, `Invoice ${number}`);
  }
  // The function runs in the browser and cannot see variables of the test, so `garden` is passed
  // as an argument. The values take effect with the reload that follows.
  await page.evaluate((pane) => {
    localStorage.setItem('tolva.split70.open', '1');
    localStorage.setItem('tolva.split70.pane', JSON.stringify(pane));
  }, garden);
  await page.reload();
  await expect(page.getByText('Said in Letters')).toBeVisible();
  await expect(page.locator('.chat-bot-pill')).toContainText('Letters');
  const pane = page.getByRole('region', { name: 'Second chat' });
  await expect(pane.getByText('Said in Garden')).toBeVisible();
  await expect(pane.getByRole('combobox').locator('option:checked')).toHaveText('Tolva · Garden');

  // Creating a chat reloads the list of bots. The tabs of the other chats must stay.
  await page.keyboard.press('Control+Shift+K');
  // Waits until the new chat has replaced “Letters” in the header. Otherwise the message checked
  // at the end could still be the one shown before the tab was clicked.
  await expect(page.locator('.chat-bot-pill')).not.toContainText('Letters');
  await page.getByRole('tab', { name: 'Tolva · Letters' }).click();
  await expect(page.getByText('Said in Letters')).toBeVisible();
});

test('exports a conversation as Markdown', async ({ context, engine }) => {
  // Reading the clipboard back at the end needs this permission.
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const { id: botId, threadId } = await readMainBot(engine);
  await engine.control({ do: 'say', botId, threadId, message: { text: 'The **old** answer' } });
  // Puts ten days, or 864,000,000 ms, between the two messages, so that the range chosen at first
  // covers only the new one.
  await engine.control({ do: 'advance', ms: 10 * 24 * 3600_000 });
  await engine.control({ do: 'say', botId, threadId, message: { text: 'The new answer' } });
  const page = await openChat(context, engine);

  const openExport = async () => {
    await page.getByRole('button', { name: 'Conversation menu' }).click();
    await page.getByRole('menuitem', { name: 'Download conversation' }).click();
  };
  await openExport();
  const dialog = page.getByRole('dialog', { name: 'Export conversation' });
  await expectAccessible(page, '.markdown-export-463');
  // Starts to wait for the download before the click, because a quick download could otherwise
  // begin unnoticed. Each call downloads anew and so reflects the range chosen at that moment.
  const saveFile = async () => {
    const [download] = await Promise.all([
      page.waitForEvent('download'),
      dialog.getByRole('button', { name: 'Download .md' }).click(),
    ]);
    return {
      name: download.suggestedFilename(),
      text: await readFile(await download.path(), 'utf8'),
    };
  };
  const week = await saveFile();
  expect(week.name).toMatch(/^Tolva.*\.md$/);
  expect(week.text).toContain('The new answer');
  expect(week.text).not.toContain('The **old** answer');
  await dialog.getByText('Whole conversation').first().click();
  expect((await saveFile()).text).toContain('The **old** answer');

  // Simulates a missing clipboard API, as on a plain HTTP address in the home network.
  await page.evaluate(() => {
    // Only writing is replaced. Reading still works, so the test can check that the page got the
    // text onto the clipboard in another way.
    navigator.clipboard.writeText = () => Promise.reject(new Error('refused'));
  });
  await dialog.getByRole('button', { name: 'Copy .md' }).click();
  await expect(dialog.getByText('Markdown copied')).toBeVisible();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain('The new answer');
  await page.keyboard.press('Escape');
  await expect(page.getByRole('button', { name: 'Conversation menu' })).toBeFocused();
});

test('marks inbox entries as read and as done until the inbox is empty', async ({
  context,
  engine,
}) => {
  const { id: botId } = await readMainBot(engine);
  // Each thread gets a question of its own, with the title as request id, so the inbox starts with
  // three separate unread entries.
  for (const title of ['Rent', 'Dentist', 'Garden']) {
    const threadId = await createThread(engine, botId, title);
    const card = {
      title: `${title}?`,
      options: ['Yes'],
      requestId: title,
      requestType: 'question',
    };
    const message = { text: `About: ${title}`, card };
    await engine.control({ do: 'say', botId, threadId, message });
  }
  const page = await openChat(context, engine);
  const openInbox = async () => {
    await page.getByRole('button', { name: 'Conversation menu' }).click();
    await page.getByRole('menuitem', { name: /^Inbox/ }).click();
  };
  await openInbox();
  const inbox = page.getByRole('dialog', { name: 'Waiting for you' });
  const row = (text: string) => inbox.getByRole('listitem').filter({ hasText: text });
  await expect(inbox).toContainText('Inbox · 3 unread');
  await expectAccessible(page, '.inbox-modal');

  // Opening an entry marks it as read but does not finish it: the count falls from 3 to 2, and the
  // row is still there to be set back to unread.
  await row('Dentist').getByRole('button', { name: 'Open' }).click();
  await expect(inbox).toBeHidden();
  await expect(page.locator('.chat-bot-pill')).toContainText('Dentist');

  await openInbox();
  await expect(inbox).toContainText('Inbox · 2 unread');
  await row('Dentist').getByRole('button', { name: 'Unread' }).click();
  await expect(inbox).toContainText('Inbox · 3 unread');
  await inbox.getByRole('button', { name: 'Read all' }).click();
  await expect(inbox).toContainText('Inbox · 0 unread');
  // Each finished row disappears from the list, but the focus must stay in the list.
  await row('Garden').getByRole('button', { name: 'Done' }).focus();
  // The first Enter leaves two rows and the second leaves one. Each press acts on the button that
  // received the focus from the press before, so a lost focus would stop the loop.
  for (const left of [2, 1]) {
    await page.keyboard.press('Enter');
    await expect(inbox.getByRole('listitem')).toHaveCount(left);
    await expect(inbox.getByRole('button', { name: 'Done' }).first()).toBeFocused();
  }
  // The last row is finished outside the loop, because no “Done” button remains that could take
  // the focus.
  await page.keyboard.press('Enter');
  await expect(inbox).toContainText('Nothing is waiting right now');
  await inbox.getByRole('button', { name: 'All, including completed' }).click();
  // Finished entries are hidden, not deleted, so all three return in this view.
  await expect(inbox.getByRole('listitem')).toHaveCount(3);
});

test.describe('on a phone in landscape with the full version', () => {
  test.use({ viewport: { width: 844, height: 390 }, hasTouch: true, isMobile: true });

  test('the lists of bots and threads do not overlap, and the settings can be opened', async ({
    context,
    engine,
  }) => {
    // Both values must exist before the page's scripts run, since they choose the navigation and
    // the version shown on this small touch screen.
    await context.addInitScript(() => {
      localStorage.setItem('tolva-2b-navigation-mode', 'advanced');
      sessionStorage.setItem('tolva.surfaceOverride.v1', 'desktop');
    });
    const page = await openChat(context, engine);
    const bots = page.getByRole('complementary', { name: 'Bots and threads' });
    const threads = page.getByRole('complementary', { name: 'Threads for bot Tolva' });
    const [left, right] = await getStableBoxes(bots, threads);
    // Compares the right edge of the bot list with the left edge of the thread list. The two may
    // touch, but not overlap.
    expect(left.right).toBeLessThanOrEqual(right.left);
    for (const name of ['Open settings', 'Inbox', 'Automations']) {
      await expect(bots.getByRole('button', { name }).last()).toBeInViewport({ ratio: 1 });
    }
    // The wheel scrolls whatever is under the mouse, so the pointer must first be over the list of
    // bots.
    await bots.getByText('Mira').hover();
    await page.mouse.wheel(0, 1000);
    await expect(bots.getByRole('button', { name: 'Simple' })).toBeInViewport({ ratio: 1 });
    await bots.getByRole('button', { name: 'More' }).tap();
    await page.getByRole('menuitem', { name: 'Settings' }).tap();
    await expect(page.getByRole('searchbox', { name: 'Search settings' })).toBeVisible();
    // Opening the settings must not shift the list sideways: its left edge has to equal the one
    // measured before.
    expect(await getStableBoxes(bots)).toMatchObject([{ left: left.left }]);
  });
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('opens threads, chat search, bookmarks and memory from the chat header', async ({
    context,
    engine,
  }) => {
    const { id: botId } = await readMainBot(engine);
    const note = { path: 'MEMORY.md', text: '- Likes the sea' };
    // The note is stored before the page opens. It is a Markdown list item, but the request to
    // forget it later quotes the text without the leading hyphen.
    await sendRequest(engine, 'PUT', `/api/bots/${botId}/memory/file`, note);
    const page = await openChat(context, engine);
    const head = page.locator('.chat-bot-pill');

    await page.getByRole('button', { name: 'Tasks' }).tap();
    const sheet = page.getByRole('dialog', { name: 'Tasks' });
    await expectAccessible(page, '.mv4-sheet');
    await sheet.getByRole('button', { name: 'New chat' }).tap();
    await expect(sheet).toBeHidden();
    await expect(head).toContainText('New chat');
    await page.getByRole('button', { name: 'Tasks' }).tap();
    const chat = sheet.getByRole('button', { name: 'New chat' });
    // Two buttons match: the one that creates a chat and the row of the chat just created. The row
    // comes last, which is why `last()` opens it and does not create another.
    await expect(chat).toHaveCount(2);
    await chat.last().tap();
    await expect(sheet).toBeHidden();

    await page.getByRole('button', { name: 'Tasks' }).tap();
    await expect(chat).toHaveCount(2);
    await sheet.getByRole('button', { name: 'New folder' }).tap();
    await sheet.getByLabel('Folder name').fill('Done with');
    await sheet.getByRole('button', { name: 'Create' }).tap();
    await sheet.getByRole('button', { name: /^Move a conversation into/ }).tap();
    await sheet.getByLabel('Which conversation to move').selectOption({ label: 'New chat' });
    await expect(sheet.getByRole('button', { name: 'Take out of folder' })).toBeVisible();
    await expectAccessible(page, '.mv4-sheet');
    // The chat now appears once more, because its new folder lists it too.
    await expect(chat).toHaveCount(3);
    // Tapping the folder's heading collapses it and hides its copy of the row, so the count falls
    // from 3 back to 2.
    await sheet.getByRole('button', { name: /^Done with/ }).tap();
    await expect(chat).toHaveCount(2);
    await sheet.getByRole('button', { name: 'Main chat' }).tap();
    await expect(head).toContainText('Main chat');

    const choose = async (name: string) => {
      await page.getByRole('button', { name: 'Conversation menu' }).tap();
      await page.getByRole('menuitem', { name }).tap();
    };
    await choose('Find in chat');
    await expect(page.getByPlaceholder('Find in this chat')).toBeFocused();
    await page.keyboard.press('Escape');
    await choose('Bookmarks');
    const shelf = page.getByRole('dialog', { name: 'Bookmarks' });
    await expect(shelf).toBeInViewport({ ratio: 1 });
    await shelf.getByRole('button', { name: 'Close bookmarks' }).tap();
    await choose('Bot memory');
    const memory = page.getByRole('dialog', { name: 'Active memory' });
    await expect(memory).toBeInViewport({ ratio: 1 });
    await memory.getByRole('button', { name: 'Ask to forget' }).tap();
    await expect(memory).toBeHidden();
    // The request is only placed in the composer, ready to be edited or sent. The pattern is open
    // at its end because more text may follow the quoted note.
    await expect(field(page)).toHaveValue(/^Please forget this from your memory: "Likes the sea"/);
    await expect(field(page)).toBeFocused();

    // The content must be exactly as wide as the 390-pixel screen. A larger value would mean that
    // something sticks out and the page scrolls sideways.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390);
  });
});

test('the link of a chat opens that chat, even if a room was open last', async ({
  page,
  context,
  engine,
}) => {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const botId = bots[0]?.id ?? '';
  const { threadId } = await engine.control({ do: 'fill', botId, count: 2 });
  await engine.control({ do: 'say', botId, threadId, message: { text: 'Said only here' } });
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'New Project Group' }).click();
  await page.getByLabel('Room name').fill('Summer fair');
  await page.getByRole('button', { name: 'Create group' }).click();
  await expect(page.getByRole('heading', { name: 'Summer fair' })).toBeVisible();

  // A second page in the same context shares local storage with the first, where the room was
  // opened last. The link must win over that.
  const other = await context.newPage();
  await other.goto(`${engine.url}/?bot=${botId}&thread=${threadId}`);
  await expect(other.getByText('Said only here')).toBeVisible();
  // The page removes the bot and the thread from its address once it has used them. The reload
  // below therefore has to find the chat from remembered state, and must not fall back to the
  // room.
  await expect(other).toHaveURL(`${engine.url}/`);
  await other.reload();
  await expect(other.getByText('Said only here')).toBeVisible();
});
