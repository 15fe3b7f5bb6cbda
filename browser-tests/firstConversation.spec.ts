/*
 * Tests that a conversation loses and repeats nothing while answers stream, pages reload, scripts
 * load late, the event stream breaks or the engine crashes. Most tests stop the engine at a chosen
 * phrase with `halt`, disturb the page or the connection, let the engine continue, and compare the
 * page with the expected text or the stored messages. The halt must be set before the message is
 * sent, or the answer may already have passed the phrase. The last test records every paint of a
 * starting page to check its language and theme.
 */
import type { BrowserContext, Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';
import { holdRequests } from './holdRequests';

interface BotSummary {
  id: string;
  threadId: string;
}
interface Message {
  id: string;
  role: string;
  text: string;
}

async function readMainBot(engine: TestEngine): Promise<BotSummary> {
  const { bots } = await engine.read<{ bots: BotSummary[] }>('/api/bots');
  if (!bots[0]) throw new Error('The engine has no bot.');
  return bots[0];
}

/**
 * The limit is far above the number of messages in a test. Callers rely on the order, in which the
 * newest message comes last.
 */
const readMessages = async (engine: TestEngine, { threadId }: BotSummary) =>
  (await engine.read<{ messages: Message[] }>(`/api/threads/${threadId}/messages?limit=500`))
    .messages;

const field = (page: Page) => page.locator('#tolva-composer');
/**
 * The row loses this class when its answer is complete, so a count of 0 means that nothing is
 * streaming any more.
 */
const streamingAnswer = (page: Page) => page.locator('.message--streaming');
const lastAnswer = (page: Page) => page.locator('.message--assistant').last();

async function sendMessage(page: Page, text: string): Promise<void> {
  await field(page).fill(text);
  await field(page).press('Enter');
}

/**
 * Creates paragraphs without any Markdown, so that the page shows each character of the source
 * text.
 */
const createParagraphs = (paragraphs: number) =>
  Array.from(
    { length: paragraphs },
    (_, at) =>
      `Part ${at + 1}. Чайник 🫖 закипел: 5 < 6 & “R&D” said so, and the kettle—naïve—agreed.`,
  );

const streamBotMessage = (
  engine: TestEngine,
  { id, threadId }: BotSummary,
  paragraphs: string[],
) => {
  // The blank line between the parts makes each one a paragraph of its own. The tests join the
  // displayed paragraphs in the same way to compare them with the source.
  const message = { text: paragraphs.join('\n\n') };
  return engine.control({ do: 'say', botId: id, threadId, message, stream: true });
};

test('shows the first question at once, and streams its answer without replacing elements', async ({
  page,
  engine,
}) => {
  // Without the delay, the text about checking the workspace could vanish before the test sees it.
  await engine.control({ do: 'delay', path: '/api/auth/session', ms: 500 });
  await page.goto(engine.url);
  await expect(page.getByText(/^Checking .*workspace…$/)).toBeVisible();
  await expect(page.getByText('to see what it can show')).toBeVisible();
  // Before this button appears, the page still checks for unsent messages, and a new message has
  // to wait.
  await expect(page.locator('[data-chat-find590-open]')).toBeAttached();

  // While the request is held, the page can only show its own provisional row, whose id contains
  // `optimistic`.
  const release = await holdRequests(page, '**/api/bots/*/messages');
  await engine.control({ do: 'halt', at: 'Here is a week' });
  await sendMessage(page, 'table, please');
  const question = page.locator('.message--user', { hasText: 'table, please' });
  await expect(question).toHaveAttribute('id', /^message-optimistic-/);
  const firstRow = await question.elementHandle();
  release();
  await expect(question).not.toHaveAttribute('id', /optimistic/);
  // Compares the elements themselves: the row must take over its final id without being replaced.
  expect(await question.evaluate((row, first) => row === first, firstRow)).toBe(true);

  // Checks in each frame that the displayed text stays on the screen until the answer is
  // complete.
  const watching = await streamingAnswer(page).evaluateHandle((row) => {
    const recordLostText = async () => {
      const lost: string[] = [];
      let last: Element[] = [];
      // Frames count only after the answer is complete, so the loop watches the whole stream and
      // then 30 more frames, in which a final rendering could still replace something.
      for (let frames = 0; frames < 30; ) {
        await new Promise(requestAnimationFrame);
        const blocks = [
          ...row.querySelectorAll('.message-text [data-md-block], .message-text > *'),
        ];
        // The last block is left out because it is still growing and may turn into something else.
        // Earlier blocks must remain the same elements, so a new copy with equal text counts as
        // lost.
        for (const block of last.slice(0, -1)) {
          if (!blocks.includes(block)) lost.push(block.outerHTML.slice(0, 200));
        }
        last = blocks;
        if (!row.classList.contains('message--streaming')) frames += 1;
      }
      // If the whole row were replaced, the old one would keep its blocks and report no loss.
      // `isStill` reveals that case.
      return { lost, isStill: row.isConnected, blocks: last.length };
    };
    // The promise is wrapped in an object because `evaluateHandle` would wait for a bare one, and
    // the halted answer would never continue.
    return { losses: recordLostText() };
  });
  await engine.control({ do: 'halt' });
  await expect(lastAnswer(page).getByRole('cell', { name: 'Monday' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Regenerate' })).toBeVisible();
  const { lost, isStill, blocks } = await watching.evaluate(({ losses }) => losses);
  expect({ lost, isStill }).toEqual({ lost: [], isStill: true });
  // With a single block, the comparison above would have had nothing to check.
  expect(blocks).toBeGreaterThan(1);
});

test('an answer survives reloads while it streams, character for character', async ({
  page,
  engine,
}) => {
  const bot = await readMainBot(engine);
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
  const paragraphs = createParagraphs(24);
  await engine.control({ do: 'halt', at: 'Part 3.' });
  await streamBotMessage(engine, bot, paragraphs);
  const shown = lastAnswer(page).locator('p');
  await expect(shown.first()).toContainText('Чайник');

  // Reloads the page during the answer. The beginning of the text must be back before the answer
  // ends.
  for (const at of ['Part 8.', 'Part 13.', 'Part 18.']) {
    // Moving the halt also releases the previous one: the answer runs from part 3 to part 8, then
    // to 13 and 18. With 24 parts, it is still incomplete at each reload.
    await engine.control({ do: 'halt', at });
    await page.reload();
    await expect(shown.first()).toHaveText(paragraphs[0] ?? '');
    await expect(shown.filter({ hasText: at })).toBeVisible();
    await expect(streamingAnswer(page)).toBeVisible();
  }
  await engine.control({ do: 'halt' });
  await expect(streamingAnswer(page)).toHaveCount(0);
  const stored = (await readMessages(engine, bot)).at(-1)?.text;
  expect(stored).toBe(paragraphs.join('\n\n'));
  // The line above compares the stored text with the source, and this one compares the page with
  // the stored text, so a difference shows on which side it arose.
  expect((await shown.allTextContents()).join('\n\n')).toBe(stored);
});

test.describe('with fast answers', () => {
  test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

  test('a message sent before all scripts have loaded is sent once, without text typed later', async ({
    page,
    engine,
  }) => {
    const html = await (await fetch(engine.url)).text();
    // Collects the scripts that the HTML itself names. The others, which are loaded later, are
    // held back below. If nothing matches, `first` is null and every script is held.
    const first = html.match(/(?<=<(?:script|link rel="modulepreload")[^>]*)\/assets\/[^"]+/g);
    const release = await holdRequests(
      page,
      ({ pathname }) => /^\/assets\/.*\.js$/.test(pathname) && !first?.includes(pathname),
    );
    // Continues as soon as the page starts to arrive, because the held scripts could delay the
    // load event.
    await page.goto(engine.url, { waitUntil: 'commit' });
    await expect(field(page)).toBeEnabled();
    await sendMessage(page, 'table');
    // This second Enter must not send the message again, and the text typed after it must stay in
    // the field as a draft.
    await field(page).press('Enter');
    await field(page).press('End');
    await page.keyboard.type(' and more');
    release();
    await expect(lastAnswer(page).getByRole('cell', { name: 'Monday' })).toBeVisible();
    // The assertion accepts only a single element, so it also fails if the message was sent twice.
    // The pattern rejects a text with `more` in it.
    await expect(page.locator('.message--user')).toHaveText(/^(?!.*more)/);
    await expect(field(page)).toHaveValue('and more');
  });

  test('after a minute without the event stream no message is missing or duplicated', {
    tag: '@phone',
  }, async ({ page, engine }) => {
    const bot = await readMainBot(engine);
    // The clock must be replaced before the page loads, so that the page's timers use it from the
    // start.
    await page.clock.install();
    await page.goto(engine.url);
    await expect(field(page)).toBeEnabled();
    const paragraphs = createParagraphs(60);
    await engine.control({ do: 'halt', at: 'Part 9.' });
    await streamBotMessage(engine, bot, paragraphs);
    await expect(streamingAnswer(page).locator('p').nth(1)).toBeVisible();
    // The answer now continues without the page receiving it, and the poll below waits until the
    // engine has stored it completely.
    await engine.control({ do: 'cut-streams', ms: 60_000 });
    await engine.control({ do: 'halt' });

    const readLast = async () => (await readMessages(engine, bot)).at(-1)?.text;
    await expect.poll(readLast).toBe(paragraphs.join('\n\n'));
    await engine.control({ do: 'say', botId: bot.id, message: { text: 'One more thing.' } });
    // Moves only the page's clock, by six steps of ten seconds. The engine's streams stay cut, so
    // the new message must still be absent.
    for (let seconds = 0; seconds < 60; seconds += 10) await page.clock.fastForward(10_000);
    await expect(page.getByText('One more thing.')).toHaveCount(0);

    await engine.control({ do: 'cut-streams', ms: 0 });
    // Fires the timers that are due within ten seconds, so the test does not wait for the page's
    // next attempt in real time.
    await page.clock.fastForward(10_000);
    await expect(lastAnswer(page)).toContainText('One more thing.');
    await expect(streamingAnswer(page)).toHaveCount(0);
    const ids = (await readMessages(engine, bot)).map(({ id }) => `message-${id}`);
    const rows = page.locator('.message');
    // Comparing the complete lists finds missing, repeated and misplaced rows at once.
    expect(await rows.evaluateAll((all) => all.map(({ id }) => id))).toEqual(ids);
    const long = rows.filter({ hasText: 'Чайник' }).locator('p');
    expect(await long.allTextContents()).toEqual(paragraphs);
  });

  test('a confirmed message survives a crash of the engine, and the chat continues', {
    tag: '@phone',
  }, async ({ page, engine }) => {
    const bot = await readMainBot(engine);
    await page.goto(engine.url);
    await engine.control({ do: 'halt', at: 'Good things' });
    await sendMessage(page, 'slow, please');
    const question = page.locator('.message--user', { hasText: 'slow, please' });
    // An id without `optimistic` means that the engine has confirmed the message. Killing the
    // engine earlier would test an unconfirmed one, which may be lost.
    await expect(question).toHaveAttribute('id', /^message-(?!optimistic)/);
    await engine.kill();
    // The killed process cannot be reused, so this starts a new one with the same port and data
    // folder. The page stays open and has to reconnect by itself.
    await engine.start();

    await expect(lastAnswer(page)).toContainText('This answer was cut off.');
    await expect(question).toHaveCount(1);
    const asked = (await readMessages(engine, bot)).filter(({ text }) => text === 'slow, please');
    // The page must not send the message again after it reconnects, so the engine holds it once as
    // well.
    expect(asked).toHaveLength(1);
    await sendMessage(page, 'thanks');
    await expect(lastAnswer(page)).toContainText('You are welcome');
  });
});

/**
 * Both lists hold each entry once, in the order of its first appearance.
 */
interface PaintRecord {
  looks: string[];
  words: string[];
  /** The part of the window that layout shifts have moved, from 0 to 1. */
  jumped: number;
}

/** Records the state of the page before each paint, starting with the first one. */
async function recordPaints(context: BrowserContext): Promise<void> {
  await context.addInitScript(() => {
    const seen: PaintRecord = { looks: [], words: [], jumped: 0 };
    const addOnce = (list: string[], entry: string | null | undefined) =>
      entry && !list.includes(entry) && list.push(entry);
    const recordPaint = () => {
      // Requests the next frame before anything else, because the return below would otherwise end
      // the recording while the page has no body yet.
      requestAnimationFrame(recordPaint);
      if (!document.body) return;
      const { lang, dataset } = document.documentElement;
      for (const element of document.querySelectorAll('body, .boot-screen, .app-shell')) {
        addOnce(
          seen.looks,
          `${lang} ${dataset.theme} ${getComputedStyle(element).backgroundColor}`,
        );
      }
      for (const element of document.querySelectorAll('[aria-label], .boot-screen p')) {
        addOnce(seen.words, element.getAttribute('aria-label') ?? element.textContent);
      }
    };
    recordPaint();
    // `buffered` also delivers the layout shifts that happened before the observer was created.
    new PerformanceObserver((list) => {
      for (const shift of list.getEntries())
        seen.jumped += (shift as unknown as { value: number }).value;
    }).observe({ type: 'layout-shift', buffered: true });
    // The page shares this object with the recorder, so a later read sees everything recorded up
    // to then.
    Object.assign(window, { seen });
  });
}

test('language and theme are right from the first paint on', async ({ browser, engine }) => {
  // Together with the language in front, these strings have the form of an entry in `looks`, such
  // as `en dark rgb(19, 18, 16)`.
  const dark = 'dark rgb(19, 18, 16)';
  const light = 'light rgb(251, 249, 245)';
  const cases = [
    // Without a stored choice the product is dark, also on a system with a light theme.
    { system: 'light', stored: {}, look: `en ${dark}` },
    { system: 'dark', stored: { theme: 'light', lang: 'ru' }, look: `ru ${light}` },
    { system: 'light', stored: { theme: 'dark', lang: 'ru' }, look: `ru ${dark}` },
    { system: 'light', stored: { theme: 'system', lang: 'en' }, look: `en ${light}` },
  ] as const;
  for (const { system, stored, look } of cases) {
    // A new context has an empty local storage, so no choice carries over from the previous case.
    const context = await browser.newContext({ colorScheme: system });
    await context.addInitScript((choice: { theme?: string; lang?: string }) => {
      if (choice.theme) localStorage.setItem('tolva-2a-ui-theme', choice.theme);
      if (choice.theme) localStorage.setItem('tolva-2a-ui-theme-chosen-r18d', '1');
      if (choice.lang) localStorage.setItem('tolva.ui.lang', choice.lang);
    }, stored);
    await recordPaints(context);
    const page = await context.newPage();
    await page.goto(engine.url);
    await expect(page.getByText(/to see what it can show|увидеть, что он умеет/)).toBeVisible();
    const { looks, words, jumped } = await page.evaluate(
      () => (window as unknown as { seen: PaintRecord }).seen,
    );
    // A flash of another language, theme or background would add a second entry, even if it lasted
    // for one frame.
    expect(looks).toEqual([look]);
    expect(jumped).toBeLessThan(0.05);
    // In Russian, a text is foreign if it has Latin but no Cyrillic letters: `Stop` counts, but a
    // mixed text or the name `Tolva` does not. In English, one Cyrillic letter is enough. The
    // letter `ё` is listed separately because it lies outside the range `а-я`.
    const isForeign = look.startsWith('ru')
      ? (text: string) => text !== 'Tolva' && /[a-z]/i.test(text) && !/[а-яё]/i.test(text)
      : (text: string) => /[а-яё]/i.test(text);
    expect(words.filter(isForeign)).toEqual([]);
    // An empty record would pass the check above without proving anything.
    expect(words.length).toBeGreaterThan(10);
    await context.close();
  }
});
