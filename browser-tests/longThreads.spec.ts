import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';

interface BotEntry {
  id: string;
  name: string;
  threadId: string;
}

const listBots = async (engine: TestEngine) =>
  (await engine.read<{ bots: BotEntry[] }>('/api/bots?messages=1')).bots;

async function findBot(engine: TestEngine, name: string): Promise<BotEntry> {
  const bot = (await listBots(engine)).find((other) => other.name === name);
  if (!bot) throw new Error(`No bot is called ${name}.`);
  return bot;
}

/** Fills the main thread of a bot with everyday messages. */
async function fill(engine: TestEngine, name: string, count: number): Promise<BotEntry> {
  const bot = await findBot(engine, name);
  await engine.control({ do: 'fill', botId: bot.id, threadId: bot.threadId, count });
  return bot;
}

const say = (engine: TestEngine, { id, threadId }: BotEntry, text: string, stream = false) =>
  engine.control({ do: 'say', botId: id, threadId, message: { text }, stream });

const feedOf = (page: Page) => page.locator('.chat-feed');
const rowsOf = (page: Page) => page.locator('.message-list [id^="message-"]');

async function openBot(page: Page, bot: BotEntry): Promise<void> {
  await page.locator('aside strong', { hasText: bot.name }).first().click();
  await expect(page.locator(`.chat-feed[data-thread574="${bot.threadId}"]`)).toHaveAttribute(
    'aria-busy',
    'false',
  );
}

const distanceFromEnd = (page: Page) =>
  feedOf(page).evaluate((feed) => feed.scrollHeight - feed.scrollTop - feed.clientHeight);

const expectAtEnd = (page: Page) => expect.poll(() => distanceFromEnd(page)).toBeLessThan(2);

/** Turns the wheel over the feed and waits until the page has answered. */
async function scrollUp(page: Page, pixels: number): Promise<void> {
  await feedOf(page).hover();
  await page.mouse.wheel(0, -pixels);
  await page.evaluate(
    () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))),
  );
}

/** What the page works for each letter that is typed. */
async function costOfTyping(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // The time that the page works, without the time for which a busy machine lets it wait.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const readWork = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0;
  };
  const field = page.locator('#tolva-composer');
  await field.pressSequentially('warm up ');
  const before = await readWork();
  await field.pressSequentially('more than one letter', { delay: 30 });
  const work = (await readWork()) - before;
  await field.fill('');
  await session.detach();
  return work;
}

test('opens 5,000 messages at their end and types as in an empty thread', async ({
  page,
  engine,
}) => {
  const long = await fill(engine, 'Mira', 5000);
  const short = await findBot(engine, 'Otto');
  await page.goto(engine.url);
  await openBot(page, short);
  const usual = await costOfTyping(page);

  await openBot(page, long);
  await expectAtEnd(page);
  expect(await rowsOf(page).count()).toBeLessThanOrEqual(80);
  expect(await costOfTyping(page)).toBeLessThan(3 * usual);
});

test('finds the first of 5,000 messages and comes back', async ({ page, engine }) => {
  const bot = await findBot(engine, 'Mira');
  await say(engine, bot, 'It all began with a *kumquat*.');
  await fill(engine, 'Mira', 5000);
  await page.goto(engine.url);
  await openBot(page, bot);

  await expect(page.locator('[data-chat-find590-open]')).toBeAttached();
  await page.keyboard.press('Control+f');
  await page.getByRole('textbox', { name: 'Find in this chat' }).fill('kumquat');
  await expect(page.locator('[data-chat-find590-count]')).toHaveText('1 / 1');
  await expect(rowsOf(page).getByText('kumquat')).toBeInViewport();
  expect(await rowsOf(page).count()).toBeLessThanOrEqual(80);
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'Jump to latest' }).click();
  await expectAtEnd(page);
  await expect(rowsOf(page).getByText('kumquat')).toHaveCount(0);
});

test('older messages come without moving what is read', async ({ page, engine }) => {
  const bot = await fill(engine, 'Mira', 400);
  await page.goto(engine.url);
  await openBot(page, bot);
  await expectAtEnd(page);
  const known = new Set<string>();

  for (let turn = 0; turn < 24; turn += 1) {
    const before = await feedOf(page).evaluate((feed) => {
      const edge = feed.getBoundingClientRect().top;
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
    // The wheel moves it by its own distance, or by less at the very top.
    expect(after, `row ${before.id}`).not.toBeNull();
    expect((after ?? 0) - before.top).toBeLessThan(1102);
    expect((after ?? 0) - before.top).toBeGreaterThan(-2);
  }
  expect(known.size).toBeGreaterThan(15);
  expect(await rowsOf(page).count()).toBeLessThanOrEqual(200);
});

test('a reader who has scrolled up keeps his place and his selection', async ({ page, engine }) => {
  const bot = await fill(engine, 'Mira', 60);
  await page.goto(engine.url);
  await openBot(page, bot);
  await expectAtEnd(page);
  const paragraph = 'A good list is short enough to be read while the kettle boils. '.repeat(5);
  await say(engine, bot, `${paragraph}\n\n`.repeat(200), true);
  const answer = page.locator('.message--streaming');
  await expect.poll(() => answer.locator('p').count()).toBeGreaterThan(3);
  await expectAtEnd(page);

  await scrollUp(page, 700);
  await feedOf(page).evaluate((feed) => {
    const edge = feed.getBoundingClientRect().top;
    const read = [...feed.querySelectorAll('.message-list p')].find(
      (element) => element.getBoundingClientRect().top > edge,
    );
    read?.setAttribute('data-read', '');
    getSelection()?.selectAllChildren(read ?? feed);
  });
  const seen = () =>
    page.evaluate(() => ({
      top: Math.round(document.querySelector('[data-read]')?.getBoundingClientRect().top ?? -1),
      text: getSelection()?.toString(),
    }));
  const before = await seen();
  expect(before.text).not.toBe('');
  const distance = await distanceFromEnd(page);
  await expect.poll(() => distanceFromEnd(page)).toBeGreaterThan(distance + 100);
  expect(await seen()).toEqual(before);

  await engine.change('POST', `/api/bots/${bot.id}/interrupt`, { threadId: bot.threadId });
  await expect(answer).toHaveCount(0);
  await say(engine, bot, 'There is one more thing.');
  const divider = page.getByRole('separator', { name: 'New messages' });
  await expect(divider).toBeAttached();
  expect(await seen()).toEqual(before);

  await page.getByRole('button', { name: 'Later' }).click();
  await expect(page.locator('.chat-banner')).toHaveCount(0);
  expect((await seen()).top).toBe(before.top);

  await page.getByRole('button', { name: /^Jump to new messages/ }).click();
  await expect(rowsOf(page).getByText('There is one more thing.')).toBeInViewport();
  await expect(divider).toHaveCount(0);
  await expectAtEnd(page);
});

test('goes back to a saved answer in another thread', async ({ page, engine }) => {
  const bot = await findBot(engine, 'Mira');
  await say(engine, bot, 'Quinces keep until spring.');
  await page.goto(engine.url);
  await openBot(page, bot);
  const answer = page.getByRole('article').filter({ hasText: 'Quinces keep' });
  await answer.hover();
  await answer.getByRole('button', { name: 'Save to bookmarks' }).click();
  await fill(engine, 'Mira', 600);

  await openBot(page, await findBot(engine, 'Otto'));
  await page.reload();
  await page.locator('.bookmarks-chip-seq69').dispatchEvent('click');
  const shelf = page.getByRole('dialog', { name: 'Bookmarks' });
  await expect(shelf).toContainText('Quinces keep until spring.');
  await shelf.getByRole('button', { name: 'Go' }).click();
  await expect(rowsOf(page).getByText('Quinces keep')).toBeInViewport();
});

test('fifty changes of thread leave nothing behind', { tag: '@long' }, async ({ page, engine }) => {
  test.slow();
  const bots = [await fill(engine, 'Mira', 300), await findBot(engine, 'Otto')];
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
  const goRound = async (changes: number) => {
    for (let change = 0; change < changes; change += 1) {
      const bot = bots[change % bots.length];
      if (bot) await openBot(page, bot);
      if (change % 5 === 0) await scrollUp(page, 4000);
    }
  };

  await goRound(12);
  const before = await measure();
  await goRound(50);
  // What nobody holds any more goes in several rounds, and later on a busy machine.
  await expect
    .poll(async () => {
      const after = await measure();
      return Math.max(after.nodes / before.nodes, after.listeners / before.listeners);
    })
    .toBeLessThan(1.1);
  // The browser itself keeps some of what it has learned about the code.
  expect((await measure()).heap).toBeLessThan(1.2 * before.heap);
});
