/*
 * Checks the search window: how it opens, what it finds and where a chosen entry leads. Most tests
 * prepare messages through the engine, open the page, type a query and choose an option by key,
 * click or tap. The small locator functions look the window up anew at each use, so they also work
 * after it was closed and reopened. Messages are posted before the page opens, and expectMessage
 * then confirms that the right thread shows the right place.
 */
import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { holdRequests } from './holdRequests';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

interface BotSummary {
  id: string;
  name: string;
  threadId: string;
}

/**
 * A missing bot stops the test here with its name, and not later with a request that lacks an id.
 */
async function findBot(engine: TestEngine, name: string): Promise<BotSummary> {
  const { bots } = await engine.read<{ bots: BotSummary[] }>('/api/bots?messages=1');
  const bot = bots.find((other) => other.name === name);
  if (!bot) throw new Error(`No bot is called ${name}.`);
  return bot;
}

/** Posts a message, followed by so many others that the page does not load it by itself. */
async function postOldMessage(engine: TestEngine, { id, threadId }: BotSummary, text: string) {
  // The order matters: the 400 messages must come after this one to make it old. Posted before it,
  // they would leave it at the end of the thread, where no search is needed to see it.
  await engine.control({ do: 'say', botId: id, threadId, message: { text } });
  await engine.control({ do: 'fill', botId: id, threadId, count: 400 });
}

const getSearchWindow = (page: Page) => page.locator('.tolva-search-modal');
const field = (page: Page) => getSearchWindow(page).getByRole('combobox');
/**
 * A name given as a string matches any part of the option's name in any case, and a pattern is
 * used where that is too wide.
 */
const option = (page: Page, name: string | RegExp) =>
  getSearchWindow(page).getByRole('option', { name });

async function openPage(page: Page, engine: TestEngine): Promise<void> {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
}

/**
 * The search window must be gone first, because its list can contain the same text. The message
 * must then be within the visible part of the thread, so having loaded it without scrolling to it
 * is not enough.
 */
async function expectMessage(page: Page, bot: BotSummary, text: string): Promise<void> {
  await expect(getSearchWindow(page)).toHaveCount(0);
  const feed = page.locator(`.chat-feed[data-thread574="${bot.threadId}"]`);
  await expect(feed.getByText(text)).toBeInViewport();
}

test('text typed before the search has loaded appears in its field', async ({ page, engine }) => {
  await openPage(page, engine);
  // The scripts are held back only after the page has loaded, so this delays what the page
  // requests from now on, when the shortcut is pressed.
  const release = await holdRequests(page, '**/assets/*.js');
  await page.keyboard.press('Control+k');
  await page.keyboard.type('Mirx');
  // Keys pressed during the wait must be kept in order, Backspace included: “Mirx” becomes “Mir”,
  // and the “a” typed after the release makes it “Mira”.
  await page.keyboard.press('Backspace');
  await expect(getSearchWindow(page)).toHaveCount(0);
  release();
  await page.keyboard.type('a');
  await expect(field(page)).toHaveValue('Mira');
  await page.keyboard.type(' ok');
  await expect(field(page)).toHaveValue('Mira ok');
  // None of the keys may have ended up in the message field, which was on the page all the time.
  await expect(page.locator('#tolva-composer')).toHaveValue('');
});

test('finds a bot by its Cyrillic spelling and an old message in it, by keyboard alone', async ({
  page,
  engine,
}) => {
  const mira = await findBot(engine, 'Mira');
  await postOldMessage(engine, mira, 'It all began with a kumquat.');
  await openPage(page, engine);

  await page.keyboard.press('Control+k');
  await expect(field(page)).toBeFocused();
  await expectAccessible(page, '.tolva-search-modal');
  // The same shortcut closes the open window. Meta+k then has to open it as well.
  await page.keyboard.press('Control+k');
  await expect(getSearchWindow(page)).toHaveCount(0);
  await page.keyboard.press('Meta+k');

  await page.keyboard.type('мир');
  await expect(option(page, /Mira/).first()).toHaveAttribute('aria-selected', 'true');
  // Tab turns the selected bot into a filter and must leave the focus in the field, so that typing
  // can go on.
  await page.keyboard.press('Tab');
  await expect(page.getByTestId('scoped-bot')).toContainText('Mira');
  await expect(field(page)).toBeFocused();

  // The first Escape removes the bot filter, the second one closes the search.
  await page.keyboard.press('Escape');
  await expect(page.getByTestId('scoped-bot')).toHaveCount(0);
  await page.keyboard.press('Tab');
  // The query is the middle of “kumquat”, so a match inside a word must be found, and only these
  // five letters may be marked.
  await page.keyboard.type('umqua');
  const found = option(page, /It all began/);
  await expect(found.locator('mark')).toHaveText('umqua');
  // The bot's own threads are listed above the messages that were found in them.
  await page.keyboard.press('ArrowUp');
  await expect(found).toHaveAttribute('aria-selected', 'true');
  await page.keyboard.press('Enter');
  await expectMessage(page, mira, 'It all began with a kumquat.');

  await page.keyboard.press('Control+k');
  await page.keyboard.press('Escape');
  await expect(getSearchWindow(page)).toHaveCount(0);
});

test('lists every match of a common word, and opens one with the text field focused', async ({
  page,
  engine,
}) => {
  const mira = await findBot(engine, 'Mira');
  const postMessage = (text: string) =>
    engine.control({ do: 'say', botId: mira.id, threadId: mira.threadId, message: { text } });
  // Each message is awaited before the next is posted, so number 1 is the oldest and number 70 the
  // newest.
  for (let at = 1; at <= 70; at += 1) await postMessage(`Kumquat number ${at}.`);
  await openPage(page, engine);
  await page.locator(`[data-r18-sb-row="${mira.id}"] button`).first().click();
  await expect(page.locator('.chat-bot-pill')).toContainText('Mira');
  await page.locator('[data-r18-sb-search]').click();
  await field(page).fill('kumquat');
  const more = option(page, 'Show more');
  // A count such as “60+” says that there are more matches than were loaded, as 70 messages
  // contain the word.
  await expect(getSearchWindow(page)).toContainText(/6\d\+/);
  await more.click();
  // Waiting for an entry of the next batch makes sure that the first click has taken effect before
  // the second one.
  await expect(option(page, /number 20\./)).toHaveCount(1);
  await more.click();
  // The button disappears once nothing is left to load, and all 70 messages must then be listed.
  await expect(more).toHaveCount(0);
  await expect(option(page, /Kumquat number/)).toHaveCount(70);
  await expectAccessible(page, '.tolva-search-modal');
  // The dot in the pattern matters: without it, the numbers 10 to 19 would match too and the click
  // would be ambiguous.
  await option(page, /number 1\./).click();
  await expectMessage(page, mira, 'Kumquat number 1.');
  await expect(page.locator('#tolva-composer')).toBeFocused();
});

test('opens a found setting and runs a found command', async ({ page, engine }) => {
  await openPage(page, engine);
  await page.keyboard.press('Control+k');
  // The query shares no word with the name “Vault” and ends in the middle of a word, so the
  // setting has to be found by other words than its name.
  await field(page).fill('keys and secr');
  await expect(option(page, /Vault/)).toHaveAttribute('aria-selected', 'true');
  await page.keyboard.press('Enter');
  await expect(page.locator('[data-settings-r18-detail="vault"]')).toBeVisible();
  await page.keyboard.press('Escape');

  await page.keyboard.press('Control+k');
  await field(page).fill('find in chat');
  await expect(option(page, /Find in chat/)).toHaveAttribute('aria-selected', 'true');
  await page.keyboard.press('Enter');
  await expect(getSearchWindow(page)).toHaveCount(0);
  await expect(page.getByRole('textbox', { name: 'Find in this chat' })).toBeFocused();
});

test('while the engine fails: still finds known bots, and the typed text can be cleared', async ({
  page,
  engine,
}) => {
  await openPage(page, engine);
  // The failure starts only after the page has opened, so the page already knows its bots and can
  // find “Otto” without an answer from the search.
  await engine.control({ do: 'answer', path: '/api/tolva-search', status: 503, body: {} });
  await page.keyboard.press('Control+k');
  await field(page).fill('Otto');
  await expect(getSearchWindow(page)).toContainText('The index is still warming up.');
  await expect(option(page, /Otto/).first()).toBeVisible();

  await field(page).fill('xylophone');
  await expect(getSearchWindow(page)).toContainText('No matches yet');
  await expectAccessible(page, '.tolva-search-modal');
  // The button must empty the field and also return the focus to it, so that the user can type at
  // once.
  await page.getByRole('button', { name: 'Reset search' }).click();
  await expect(field(page)).toBeFocused();
  await expect(field(page)).toHaveValue('');
  // After a click on a filter, the arrow keys must still select entries of the list.
  await page.getByRole('button', { name: 'Bots', exact: true }).click();
  await page.keyboard.press('ArrowDown');
  await expect(option(page, /Mira/)).toHaveAttribute('aria-selected', 'true');
  await page.keyboard.press('Enter');
  await expect(page.locator('.chat-bot-pill')).toContainText('Mira');
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('finds an old Cyrillic message by a word in Latin letters', { tag: '@phone' }, async ({
    page,
    engine,
  }) => {
    const otto = await findBot(engine, 'Otto');
    await postOldMessage(engine, otto, 'Всё началось с кумквата.');
    await openPage(page, engine);
    await page.getByRole('button', { name: 'Bots and threads' }).tap();
    // The field in the dock only leads to the search window. Its “k” is replaced there by the real
    // query.
    await page.locator('[data-mv4-dock-search] input').fill('k');
    await page.keyboard.press('Enter');
    // In Latin letters, “кумквата” begins with “kumkvat”, so the spelling of the message and that
    // of the query have no letter code in common.
    await field(page).fill('kumkvat');
    // Content wider than the window would let the page scroll sideways on a phone.
    const isWider = () => document.documentElement.scrollWidth > window.innerWidth;
    expect(await page.evaluate(isWider)).toBe(false);
    await option(page, /Всё началось/).tap();
    await expectMessage(page, otto, 'Всё началось с кумквата.');
  });
});

test('finds a file by its name and shows it', async ({ page, engine }) => {
  await openPage(page, engine);
  await page.locator('#tolva-composer').fill('file');
  await page.keyboard.press('Enter');
  // The file has to be in the chat before the search starts, or there would be nothing to find.
  await expect(page.locator('.chat-feed').getByText('garden-weekend.md').first()).toBeVisible();
  await page.keyboard.press('Control+k');
  await field(page).fill('garden-weekend');
  const files = getSearchWindow(page).getByRole('group', { name: 'Settings' });
  await files.getByRole('option', { name: /garden-weekend\.md/ }).click();
  await expect(page.getByRole('complementary').getByText('Saturday')).toBeVisible();
});
