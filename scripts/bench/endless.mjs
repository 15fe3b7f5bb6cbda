import { endlessTexts } from './endlessTexts.mjs';
import { startEngine } from './engine.mjs';
import { openBot, openPage, rowsOf } from './page.mjs';

/** The longest time, in milliseconds of processor time, in which the page could not answer. */
function longestPause(trace) {
  const { traceEvents } = JSON.parse(trace.toString());
  const threadOf = ({ pid, tid }) => `${pid} ${tid}`;
  const pages = new Set(
    traceEvents.filter(({ args }) => args.name === 'CrRendererMain').map(threadOf),
  );
  // There may be more tasks than a function takes arguments.
  const longest = traceEvents
    .filter((event) => event.name.endsWith('RunTask') && pages.has(threadOf(event)))
    .reduce((most, { tdur = 0 }) => Math.max(most, tdur), 0);
  return longest / 1000;
}

/** Runs in the page: work of which everybody knows how much it is. */
function countUp() {
  const start = performance.now();
  let sum = 0;
  for (let at = 0; at < 50_000_000; at += 1) sum += at % 7;
  return sum > 0 ? performance.now() - start : 0;
}

/** How long answers that are meant to hold up the page do so, each in a thread without the others. */
export async function measureEndless(browser) {
  const rows = [];
  for (const [name, text] of Object.entries(endlessTexts)) {
    const engine = await startEngine();
    const bot = await engine.findBot('Mira');
    const { page, close } = await openPage(browser, engine.url);
    await openBot(page, bot);
    const times = [];
    for (let run = 0; run < 3; run += 1) times.push(await page.evaluate(countUp));
    const usual = Math.min(...times);
    await browser.startTracing(page, { categories: ['toplevel'] });
    for (const said of [text, `End of ${name}`]) {
      await engine.control({ do: 'say', botId: bot.id, message: { text: said } });
    }
    await rowsOf(page)
      .filter({ hasText: `End of ${name}` })
      .first()
      .waitFor({ timeout: 120_000 });
    await page.waitForTimeout(2000);
    const pause = longestPause(await browser.stopTracing());
    await close();
    await engine.stop();
    rows.push({
      name: `Longest pause for ${name}`,
      value: pause / usual,
      limit: 15,
      reference: `${Math.round(pause)} ms; counting to 50 million: ${Math.round(usual)} ms`,
    });
  }
  return rows;
}
