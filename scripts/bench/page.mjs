/** Opens the client in a browser that remembers nothing. */
export async function openPage(browser, url, prepare) {
  const context = await browser.newContext({
    viewport: { width: 1280, height: 800 },
    serviceWorkers: 'block',
  });
  const page = await context.newPage();
  if (prepare) await page.addInitScript(prepare);
  const session = await context.newCDPSession(page);
  await session.send('Performance.enable');
  if (url) await page.goto(url);
  return { page, session, close: () => context.close() };
}

export async function readMetric(session, wanted) {
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === wanted)?.value ?? 0;
}

export const rowsOf = (page) => page.locator('.message-list [id^="message-"]');

export async function openBot(page, { name, threadId }) {
  await page.locator('aside strong', { hasText: name }).first().click();
  await page.locator(`.chat-feed[data-thread574="${threadId}"][aria-busy="false"]`).waitFor();
}

/** The least of several measurements: the others were disturbed by something else. */
export async function leastOf(times, measure) {
  let least = Number.POSITIVE_INFINITY;
  for (let time = 0; time < times; time += 1) least = Math.min(least, await measure());
  return least;
}
