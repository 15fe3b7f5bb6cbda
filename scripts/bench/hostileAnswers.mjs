import { startEngine } from './engine.mjs';
import { hostileTexts } from './hostileTexts.mjs';
import { getRows, openBot, openPage } from './page.mjs';

/** Returns the longest task of the page's main thread, in milliseconds of processor time. */
function findLongestTask(trace) {
  const { traceEvents } = JSON.parse(trace.toString());
  const threadOf = ({ pid, tid }) => `${pid} ${tid}`;
  const pages = new Set(
    traceEvents.filter(({ args }) => args.name === 'CrRendererMain').map(threadOf),
  );
  // `Math.max(...tasks)` would fail, because the number of arguments of a function is limited.
  const longest = traceEvents
    .filter((event) => event.name.endsWith('RunTask') && pages.has(threadOf(event)))
    .reduce((most, { tdur = 0 }) => Math.max(most, tdur), 0);
  return longest / 1000;
}

/** Runs in the page. A fixed amount of work, which shows the speed of this machine. */
function runReferenceLoop() {
  const start = performance.now();
  let sum = 0;
  for (let at = 0; at < 50_000_000; at += 1) sum += at % 7;
  return sum > 0 ? performance.now() - start : 0;
}

/**
 * Measures how long answers that are built to block the page really block it. Each answer gets a
 * new engine.
 */
export async function measureHostileAnswers(browser) {
  const rows = [];
  for (const [name, text] of Object.entries(hostileTexts)) {
    const engine = await startEngine();
    const bot = await engine.findBot('Mira');
    const { page, close } = await openPage(browser, engine);
    await openBot(page, bot);
    const times = [];
    for (let run = 0; run < 3; run += 1) times.push(await page.evaluate(runReferenceLoop));
    const referenceTime = Math.min(...times);
    await browser.startTracing(page, { categories: ['toplevel'] });
    for (const reply of [text, `End of ${name}`]) {
      await engine.control({ do: 'say', botId: bot.id, message: { text: reply } });
    }
    await getRows(page)
      .filter({ hasText: `End of ${name}` })
      .first()
      .waitFor({ timeout: 120_000 });
    await page.waitForTimeout(2000);
    const longestTask = findLongestTask(await browser.stopTracing());
    await close();
    await engine.stop();
    rows.push({
      name: `Longest task for ${name}, compared with a reference loop`,
      value: longestTask / referenceTime,
      unit: 'times',
      limit: 15,
      reference: `${Math.round(longestTask)} ms, reference loop: ${Math.round(referenceTime)} ms`,
    });
  }
  return rows;
}
