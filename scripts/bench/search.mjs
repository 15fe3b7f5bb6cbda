/*
 * Times the search over 100,000 messages, from a keystroke to a rendered result, and records the
 * longest task while someone types. An engine is started and filled first, then the page opens the
 * search, and functions sent into that page do the timing. The searches over all chats must run
 * before the bot's name and Tab are entered, because the same words are then measured for that
 * bot.
 */
import { cpus, loadavg } from 'node:os';
import { addMessages, rareWord } from './addMessages.mjs';
import { startEngine } from './engine.mjs';
import { measureMinimum, openPage } from './page.mjs';

const count = 100_000;
/**
 * These must be in lower case, because rendered text is lowered before it is compared with them.
 */
const words = ['garden', 'invoice', 'письмо', 'окно', rareWord];

/**
 * Runs in the page. Returns the time from a keystroke until a result with this text is rendered.
 */
async function measureResultTime({ text, row }) {
  const input = document.querySelector('.tolva-search-input input');
  // React tracks the value through a property on the element itself. The prototype's setter goes
  // past it, so React sees the following `input` event as a real change.
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set;
  const isRendered = () =>
    [...document.querySelectorAll(row)].some((element) =>
      element.textContent.toLowerCase().includes(text),
    );
  const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
  const type = (value) => {
    setValue.call(input, value);
    input.dispatchEvent(new Event('input', { bubbles: true }));
  };
  // Replaces the query and waits until no row contains the wanted text. Otherwise a result left
  // from the previous run would end the timing at once.
  type('zqxj');
  while (isRendered()) await nextFrame();
  // Longer than the typing delay of 180 ms, so that work for the previous query does not run into
  // the timed part.
  await new Promise((resolve) => setTimeout(resolve, 300));
  const start = performance.now();
  type(text);
  while (!isRendered()) await nextFrame();
  return performance.now() - start;
}

/** Returns the longest task of the page in milliseconds while a search is typed. */
async function measureLongestTask(page) {
  await page.evaluate(() => {
    // A second run replaces the array, but the first observer still pushes into the new one.
    // Entries may then occur twice, which does not change the maximum.
    window.longTasks = [];
    const watch = ({ duration }) => window.longTasks.push(duration);
    new PerformanceObserver((list) => list.getEntries().forEach(watch)).observe({
      type: 'longtask',
    });
  });
  const field = page.locator('.tolva-search-input input');
  await field.fill('');
  await field.pressSequentially(words.join(' '), { delay: 60 });
  // The browser reports only tasks of 50 ms or more, so 0 means that there was none.
  return page.evaluate(() => Math.max(0, ...window.longTasks));
}

/**
 * Measures the search in a workspace with a very large number of messages. Starts an engine of
 * its own.
 */
export async function measureSearch(browser) {
  const engine = await startEngine();
  try {
    await engine.control({ do: 'populate', bots: 40, threads: 400 });
    addMessages(engine.data, count);
    const { page, close } = await openPage(browser, engine);
    await page.locator('#tolva-composer').waitFor();
    await page.keyboard.press('Control+k');
    await page.locator('.tolva-search-status', { hasText: /\d/ }).waitFor();
    const messageResult = '[data-search-section="content"] [role="option"] mark';
    // Takes the best of three runs for each text, then the worst text: 40, 90 and 70 ms give 90.
    const measureSlowest = async (texts, row) => {
      const times = [];
      for (const text of texts) {
        times.push(await measureMinimum(3, () => page.evaluate(measureResultTime, { text, row })));
      }
      return Math.max(...times);
    };

    const firstResults = await measureSlowest(
      ['mira', 'otto'],
      '[data-search-section="bots"] [role="option"]',
    );
    const inAllChats = await measureSlowest(words, messageResult);
    const longest = await measureMinimum(2, () => measureLongestTask(page));
    await page.locator('.tolva-search-input input').fill('Mira');
    await page.keyboard.press('Tab');
    const inBot = await measureSlowest(words, messageResult);
    await close();
    const reference = `${count.toLocaleString('en')} messages`;
    return [
      {
        name: 'First results after a keystroke',
        value: firstResults,
        unit: 'ms',
        limit: 100,
        reference,
      },
      {
        name: 'Messages found in the chats of one bot',
        value: inBot,
        unit: 'ms',
        limit: 100,
        reference,
      },
      {
        name: 'Messages found in all chats',
        value: inAllChats,
        unit: 'ms',
        limit: 280,
        reference: 'includes the typing delay of 180 ms',
      },
      {
        name: 'Longest task while typing a search',
        value: longest,
        unit: 'ms',
        limit: 50,
        shown: longest > 0 ? undefined : 'under 50 ms',
        reference,
      },
    ].map((row) => ({ ...row, isBusy: loadavg()[0] > cpus().length }));
  } finally {
    await engine.stop();
  }
}
