/*
 * Checks that the chat stays quick and steady with threads of up to 5,000 messages. The engine
 * fills a thread directly, the page opens it, and the tests then measure the feed in the browser:
 * rows in the document, scroll distances, processor time and memory. The page keeps just a part of
 * a long thread in the document, so a row count says how much is rendered, not how long the thread
 * is. Tests that need a message far back must post it before they fill the thread.
 */
import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';

interface BotSummary {
  id: string;
  name: string;
  threadId: string;
}

const listBots = async (engine: TestEngine) =>
  (await engine.read<{ bots: BotSummary[] }>('/api/bots?messages=1')).bots;

async function findBot(engine: TestEngine, name: string): Promise<BotSummary> {
  const bot = (await listBots(engine)).find((other) => other.name === name);
  if (!bot) throw new Error(`No bot is called ${name}.`);
  return bot;
}

/** Fills the main thread of a bot with ordinary messages. */
async function fillThread(engine: TestEngine, name: string, count: number): Promise<BotSummary> {
  const bot = await findBot(engine, name);
  await engine.control({ do: 'fill', botId: bot.id, threadId: bot.threadId, count });
  return bot;
}

const postBotMessage = (
  engine: TestEngine,
  { id, threadId }: BotSummary,
  text: string,
  stream = false,
) => engine.control({ do: 'say', botId: id, threadId, message: { text }, stream });

const getFeed = (page: Page) => page.locator('.chat-feed');
/**
 * Matches the rendered rows alone. A message can exist in the thread and still have no row here.
 */
const getRows = (page: Page) => page.locator('.message-list [id^="message-"]');

async function openBot(page: Page, bot: BotSummary): Promise<void> {
  await page.locator('aside strong', { hasText: bot.name }).first().click();
  // The selector contains the thread's id, so the feed of the previous bot cannot satisfy the
  // wait.
  await expect(page.locator(`.chat-feed[data-thread574="${bot.threadId}"]`)).toHaveAttribute(
    'aria-busy',
    'false',
  );
}

/**
 * With a content height of 5000, a scroll position of 4400 and a visible height of 600, the
 * distance is 0, which is the very end.
 */
const distanceFromEnd = (page: Page) =>
  getFeed(page).evaluate((feed) => feed.scrollHeight - feed.scrollTop - feed.clientHeight);

/**
 * Scroll positions can be fractions, so a distance just above zero still counts as the end.
 */
const expectAtEnd = (page: Page) => expect.poll(() => distanceFromEnd(page)).toBeLessThan(2);

/** Turns the mouse wheel over the feed and waits until the page has processed it. */
async function scrollUp(page: Page, pixels: number): Promise<void> {
  await getFeed(page).hover();
  await page.mouse.wheel(0, -pixels);
  // The callback of a frame runs before that frame is painted. The second one shows that the first
  // frame is finished.
  await page.evaluate(
    () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))),
  );
}

/** Returns how much processor time the page needs for each typed character. */
async function measureTyping(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Measures processor time, which excludes the time that the page waits on a busy machine.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  // The value adds up from the start of the page, so a single reading says little and
  // `measureTyping` takes the difference of two.
  const readWork = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0;
  };
  const field = page.locator('#tolva-composer');
  // The first letters pay for work that happens once, so they are typed before the first reading.
  // The result is the total in seconds for the 20 characters that follow, and it is meaningful in
  // comparison with another run of the same text.
  await field.pressSequentially('warm up ');
  const before = await readWork();
  await field.pressSequentially('more than one letter', { delay: 30 });
  const work = (await readWork()) - before;
  await field.fill('');
  await session.detach();
  return work;
}

test('opens 5,000 messages at the end, and typing stays fast', async ({ page, engine }) => {
  const long = await fillThread(engine, 'Mira', 5000);
  const short = await findBot(engine, 'Otto');
  await page.goto(engine.url);
  await openBot(page, short);
  // The short thread supplies the yardstick on the same machine, so the limit is a ratio and not a
  // fixed time.
  const usualTime = await measureTyping(page);

  await openBot(page, long);
  await expectAtEnd(page);
  expect(await getRows(page).count()).toBeLessThanOrEqual(80);
  expect(await measureTyping(page)).toBeLessThan(3 * usualTime);
});

test('finds the first of 5,000 messages and jumps back to the latest', async ({ page, engine }) => {
  const bot = await findBot(engine, 'Mira');
  await postBotMessage(engine, bot, 'It all began with a *kumquat*.');
  await fillThread(engine, 'Mira', 5000);
  await page.goto(engine.url);
  await openBot(page, bot);

  // Waits until the search is ready, as a shortcut pressed too early would be lost.
  await expect(page.locator('[data-chat-find590-open]')).toBeAttached();
  await page.keyboard.press('Control+f');
  await page.getByRole('textbox', { name: 'Find in this chat' }).fill('kumquat');
  await expect(page.locator('[data-chat-find590-count]')).toHaveText('1 / 1');
  await expect(getRows(page).getByText('kumquat')).toBeInViewport();
  // The page must move its window of rows to the match, not render everything between the end and
  // the match.
  expect(await getRows(page).count()).toBeLessThanOrEqual(80);
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'Jump to latest' }).click();
  await expectAtEnd(page);
  // After the jump, the old message has no row any more.
  await expect(getRows(page).getByText('kumquat')).toHaveCount(0);
});

test('loading older messages does not move the message that is being read', async ({
  page,
  engine,
}) => {
  const bot = await fillThread(engine, 'Mira', 400);
  await page.goto(engine.url);
  await openBot(page, bot);
  await expectAtEnd(page);
  const known = new Set<string>();

  for (let turn = 0; turn < 24; turn += 1) {
    const before = await getFeed(page).evaluate((feed) => {
      const edge = feed.getBoundingClientRect().top;
      // Finds the first row that ends below the upper edge, which is the topmost message the
      // reader can see, even if it is partly cut off.
      const row = [...feed.querySelectorAll('.message-list [id^="message-"]')].find(
        (element) => element.getBoundingClientRect().bottom > edge,
      );
      return { id: row?.id ?? '', top: row?.getBoundingClientRect().top ?? 0 };
    });
    known.add(before.id);
    await scrollUp(page, 1100);
    const after = await page.evaluate(
      (id) => document.getElementById(id)?.getBoundingClientRect().top ?? null,
      before.id,
    );
    // A message moves by the distance of the wheel, or by less at the very top of the
    // conversation.
    expect(after, `row ${before.id}`).not.toBeNull();
    // A row at -40 may end at 1060 after a full turn of 1100 pixels. If 600 pixels of older
    // messages were inserted without correction, it would move by 1700 and fail here. The two
    // spare pixels allow for rounding.
    expect((after ?? 0) - before.top).toBeLessThan(1102);
    expect((after ?? 0) - before.top).toBeGreaterThan(-2);
  }
  // More than 15 different rows at the edge prove that the 24 turns really moved through the
  // thread. Without this, a feed that stands still would pass the loop.
  expect(known.size).toBeGreaterThan(15);
  expect(await getRows(page).count()).toBeLessThanOrEqual(200);
});

test('new text leaves the scroll position and the selection of the reader unchanged', async ({
  page,
  engine,
}) => {
  const bot = await fillThread(engine, 'Mira', 60);
  await page.goto(engine.url);
  await openBot(page, bot);
  await expectAtEnd(page);
  const paragraph = 'A good list is short enough to be read while the kettle boils. '.repeat(5);
  // Two hundred long paragraphs keep the answer streaming while the steps below take place.
  await postBotMessage(engine, bot, `${paragraph}\n\n`.repeat(200), true);
  const answer = page.locator('.message--streaming');
  await expect.poll(() => answer.locator('p').count()).toBeGreaterThan(3);
  await expectAtEnd(page);

  await scrollUp(page, 700);
  await getFeed(page).evaluate((feed) => {
    const edge = feed.getBoundingClientRect().top;
    // Marks the first paragraph that starts below the edge. The mark sits on the element itself,
    // so it would be lost if the page built that paragraph anew.
    const read = [...feed.querySelectorAll('.message-list p')].find(
      (element) => element.getBoundingClientRect().top > edge,
    );
    read?.setAttribute('data-read', '');
    getSelection()?.selectAllChildren(read ?? feed);
  });
  // A position of -1 means that the marked paragraph has gone, so a comparison with `before` also
  // catches a replaced element.
  const seen = () =>
    page.evaluate(() => ({
      top: Math.round(document.querySelector('[data-read]')?.getBoundingClientRect().top ?? -1),
      text: getSelection()?.toString(),
    }));
  const before = await seen();
  expect(before.text).not.toBe('');
  const distance = await distanceFromEnd(page);
  // Waits until over 100 pixels of new text have arrived below. Comparing earlier could pass
  // because nothing had happened yet.
  await expect.poll(() => distanceFromEnd(page)).toBeGreaterThan(distance + 100);
  expect(await seen()).toEqual(before);

  await engine.send('POST', `/api/bots/${bot.id}/interrupt`, { threadId: bot.threadId });
  await expect(answer).toHaveCount(0);
  await postBotMessage(engine, bot, 'There is one more thing.');
  const divider = page.getByRole('separator', { name: 'New messages' });
  await expect(divider).toBeAttached();
  expect(await seen()).toEqual(before);

  await page.getByRole('button', { name: 'Later' }).click();
  await expect(page.locator('.chat-banner')).toHaveCount(0);
  // Compares just the position, since the click on the button may change the selection.
  expect((await seen()).top).toBe(before.top);

  await page.getByRole('button', { name: /^Jump to new messages/ }).click();
  await expect(getRows(page).getByText('There is one more thing.')).toBeInViewport();
  await expect(divider).toHaveCount(0);
  await expectAtEnd(page);
});

test('opens a bookmarked answer in another thread', async ({ page, engine }) => {
  const bot = await findBot(engine, 'Mira');
  await postBotMessage(engine, bot, 'Quinces keep until spring.');
  await page.goto(engine.url);
  await openBot(page, bot);
  const answer = page.getByRole('article').filter({ hasText: 'Quinces keep' });
  await answer.hover();
  await answer.getByRole('button', { name: 'Save to bookmarks' }).click();
  // Pushes the bookmarked answer 600 messages back, so the page has to go and find it.
  await fillThread(engine, 'Mira', 600);

  await openBot(page, await findBot(engine, 'Otto'));
  // After the reload, the bookmark must come from storage and not from the memory of the page.
  await page.reload();
  await page.locator('.bookmarks-chip-seq69').dispatchEvent('click');
  const bookmarks = page.getByRole('dialog', { name: 'Bookmarks' });
  await expect(bookmarks).toContainText('Quinces keep until spring.');
  await bookmarks.getByRole('button', { name: 'Go' }).click();
  await expect(getRows(page).getByText('Quinces keep')).toBeInViewport();
});

test('fifty thread changes leak no DOM nodes, listeners or memory', { tag: '@long' }, async ({
  page,
  engine,
}) => {
  test.slow();
  const bots = [await fillThread(engine, 'Mira', 300), await findBot(engine, 'Otto')];
  await page.goto(engine.url);
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const measure = async () => {
    for (let pass = 0; pass < 3; pass += 1) await session.send('HeapProfiler.collectGarbage');
    const { metrics } = await session.send('Performance.getMetrics');
    const read = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? 0;
    return {
      nodes: read('Nodes'),
      listeners: read('JSEventListeners'),
      heap: read('JSHeapUsedSize'),
    };
  };
  // Even numbers open the first bot and odd ones the second. Runs of 12 and 50 both end on an odd
  // number, so both measurements are taken with the same thread open. An odd count of changes
  // would compare different threads.
  const openBotsInTurn = async (changes: number) => {
    for (let change = 0; change < changes; change += 1) {
      const bot = bots[change % bots.length];
      if (bot) await openBot(page, bot);
      if (change % 5 === 0) await scrollUp(page, 4000);
    }
  };

  // The first rounds fill caches and load code that is needed once, so the starting values are
  // measured after them.
  await openBotsInTurn(12);
  const before = await measure();
  await openBotsInTurn(50);
  // Garbage collection takes several rounds, and longer on a busy machine.
  await expect
    .poll(async () => {
      const after = await measure();
      // Takes the worse of the two ratios: 3000 nodes before and 3300 after give 1.1, which is
      // already too much.
      return Math.max(after.nodes / before.nodes, after.listeners / before.listeners);
    })
    .toBeLessThan(1.1);
  // The browser keeps some memory for compiled code, so a small increase is normal.
  expect((await measure()).heap).toBeLessThan(1.2 * before.heap);
});
