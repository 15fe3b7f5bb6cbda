import { cpus, loadavg } from 'node:os';
import { startEngine } from './engine.mjs';
import { addMessages, oldWord } from './manyMessages.mjs';
import { leastOf, openPage } from './page.mjs';

const count = 100_000;
const words = ['garden', 'invoice', 'письмо', 'окно', oldWord];

/** Runs in the page: the time from a keystroke until a row with this text is drawn. */
async function timeOfHit({ text, row }) {
  const input = document.querySelector('.tolva-search-input input');
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set;
  const isThere = () =>
    [...document.querySelectorAll(row)].some((element) =>
      element.textContent.toLowerCase().includes(text),
    );
  const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
  const type = (value) => {
    setValue.call(input, value);
    input.dispatchEvent(new Event('input', { bubbles: true }));
  };
  type('zqxj');
  while (isThere()) await nextFrame();
  await new Promise((resolve) => setTimeout(resolve, 300));
  const start = performance.now();
  type(text);
  while (!isThere()) await nextFrame();
  return performance.now() - start;
}

/** The longest time, in milliseconds, in which the page could not answer while somebody types. */
async function longestWhileTyping(page) {
  await page.evaluate(() => {
    window.longTasks = [];
    const watch = ({ duration }) => window.longTasks.push(duration);
    new PerformanceObserver((list) => list.getEntries().forEach(watch)).observe({
      type: 'longtask',
    });
  });
  const field = page.locator('.tolva-search-input input');
  await field.fill('');
  await field.pressSequentially(words.join(' '), { delay: 60 });
  return page.evaluate(() => Math.max(0, ...window.longTasks));
}

/** Searching in a workspace with very many messages, which has an engine of its own. */
export async function measureSearch(browser) {
  const engine = await startEngine();
  try {
    await engine.control({ do: 'populate', bots: 40, threads: 400 });
    addMessages(engine.data, count);
    const { page, close } = await openPage(browser, engine.url);
    await page.locator('#tolva-composer').waitFor();
    await page.keyboard.press('Control+k');
    await page.locator('.tolva-search-status', { hasText: /\d/ }).waitFor();
    const hit = '[data-search-section="content"] [role="option"] mark';
    const worstOf = async (texts, row) => {
      const times = [];
      for (const text of texts) {
        times.push(await leastOf(3, () => page.evaluate(timeOfHit, { text, row })));
      }
      return Math.max(...times);
    };

    const local = await worstOf(['mira', 'otto'], '[data-search-section="bots"] [role="option"]');
    const everywhere = await worstOf(words, hit);
    const longest = await leastOf(2, () => longestWhileTyping(page));
    await page.locator('.tolva-search-input input').fill('Mira');
    await page.keyboard.press('Tab');
    const inBot = await worstOf(words, hit);
    await close();
    const reference = `${count.toLocaleString('en')} messages`;
    return [
      { name: 'First hits after a keystroke', value: local, unit: 'ms', limit: 100, reference },
      { name: 'Messages found inside a bot', value: inBot, unit: 'ms', limit: 100, reference },
      {
        name: 'Messages found everywhere',
        value: everywhere,
        unit: 'ms',
        limit: 280,
        reference: 'with the pause of 180 ms in typing',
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
