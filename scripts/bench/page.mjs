/**
 * Opens the client as the engine's owner, in a new browser context without stored data. `prepare`
 * runs in the page before its own scripts. Without an engine, the page stays empty.
 */
export async function openPage(browser, engine, prepare) {
  const context = await browser.newContext({
    viewport: { width: 1280, height: 800 },
    serviceWorkers: 'block',
  });
  if (engine) {
    const [name, value] = engine.ownerCookie.split('=');
    await context.addCookies([{ name, value, url: engine.url }]);
  }
  const page = await context.newPage();
  if (prepare) await page.addInitScript(prepare);
  const session = await context.newCDPSession(page);
  await session.send('Performance.enable');
  if (engine) await page.goto(engine.url);
  return { page, session, close: () => context.close() };
}

/** Returns one of Chromium's performance metrics, such as `TaskDuration` in seconds. */
export async function readMetric(session, wanted) {
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === wanted)?.value ?? 0;
}

/** The rendered messages of the open thread. */
export const getRows = (page) => page.locator('.message-list [id^="message-"]');

export async function openBot(page, { name, threadId }) {
  await page.locator('aside strong', { hasText: name }).first().click();
  await page.locator(`.chat-feed[data-thread574="${threadId}"][aria-busy="false"]`).waitFor();
}

/**
 * Returns the lowest of several measurements. Other processes of the machine have disturbed the
 * higher ones.
 */
export async function measureMinimum(times, measure) {
  let minimum = Number.POSITIVE_INFINITY;
  for (let time = 0; time < times; time += 1) minimum = Math.min(minimum, await measure());
  return minimum;
}
