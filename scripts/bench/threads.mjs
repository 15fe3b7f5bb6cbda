import { getRows, measureMinimum, openBot, openPage, readMetric } from './page.mjs';

const count = 5000;

async function measureTyping(page, session) {
  const field = page.locator('#tolva-composer');
  await field.pressSequentially('warm up ');
  const before = await readMetric(session, 'TaskDuration');
  await field.pressSequentially('more than one letter', { delay: 30 });
  const work = (await readMetric(session, 'TaskDuration')) - before;
  await field.fill('');
  return (1000 * work) / 'more than one letter'.length;
}

/** Returns the time from the click on a bot until its thread is rendered. */
async function measureOpening(page, bot, other) {
  await openBot(page, other);
  return page.evaluate(async ({ name, threadId }) => {
    const title = [...document.querySelectorAll('aside strong')].find(
      (element) => element.textContent === name,
    );
    const isOpen = () =>
      document.querySelector(`.chat-feed[data-thread574="${threadId}"][aria-busy="false"]`);
    const start = performance.now();
    title.click();
    while (!isOpen()) await new Promise((resolve) => requestAnimationFrame(resolve));
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    return performance.now() - start;
  }, bot);
}

async function jumpToFirst(page) {
  await page.locator('[data-chat-find590-open]').waitFor({ state: 'attached' });
  await page.keyboard.press('Control+f');
  await page.getByRole('textbox', { name: 'Find in this chat' }).fill('kumquat');
  await getRows(page).getByText('kumquat').waitFor({ timeout: 60_000 });
  const mounted = await getRows(page).count();
  await page.keyboard.press('Escape');
  return mounted;
}

async function measureMemory(page, session, bots) {
  const switchThreads = async (changes) => {
    for (let change = 0; change < changes; change += 1) {
      await openBot(page, bots[change % bots.length]);
    }
  };
  const read = async () => {
    for (let pass = 0; pass < 3; pass += 1) await session.send('HeapProfiler.collectGarbage');
    return {
      heap: (await readMetric(session, 'JSHeapUsedSize')) / 1024 / 1024,
      nodes: await readMetric(session, 'Nodes'),
    };
  };
  await switchThreads(12);
  const before = await read();
  await switchThreads(50);
  const after = {
    heap: await measureMinimum(3, async () => (await read()).heap),
    ...(await read()),
  };
  return { before, after };
}

/** Compares a thread of 5,000 messages with one that is almost empty. */
export async function measureThreads(browser, engine) {
  const [long, short] = [await engine.findBot('Mira'), await engine.findBot('Otto')];
  const place = { botId: long.id, threadId: long.threadId };
  await engine.control({ do: 'say', ...place, message: { text: 'It began with a kumquat.' } });
  await engine.control({ do: 'fill', ...place, count });
  const { page, session, close } = await openPage(browser, engine.url);

  await openBot(page, short);
  const usualKey = await measureMinimum(3, () => measureTyping(page, session));
  const usualOpening = await measureMinimum(3, () => measureOpening(page, short, long));
  const opening = await measureMinimum(3, () => measureOpening(page, long, short));
  const mounted = await getRows(page).count();
  const key = await measureMinimum(3, () => measureTyping(page, session));
  const jumped = await jumpToFirst(page);
  const { before, after } = await measureMemory(page, session, [long, short]);
  await close();

  return [
    { name: 'Messages mounted when a thread opens', value: mounted, limit: 80 },
    { name: 'Messages mounted after a jump to the first', value: jumped, limit: 80 },
    {
      name: 'Opening a thread',
      value: opening,
      unit: 'ms',
      reference: `short thread: ${Math.round(usualOpening)} ms`,
      limit: 1000,
    },
    {
      name: 'A keystroke, compared with a short thread',
      value: key / usualKey,
      unit: 'times',
      reference: `${key.toFixed(1)} ms, short thread: ${usualKey.toFixed(1)} ms`,
      limit: 1.5,
    },
    {
      name: 'Memory after 50 changes of thread, compared with before',
      value: after.heap / before.heap,
      unit: 'times',
      reference: `${after.heap.toFixed(1)} MB, before: ${before.heap.toFixed(1)} MB`,
      limit: 1.2,
    },
    {
      name: 'Elements after 50 changes of thread, compared with before',
      value: after.nodes / before.nodes,
      unit: 'times',
      reference: `${after.nodes}, before: ${before.nodes}`,
      limit: 1.1,
    },
  ].map((row) => ({ reference: `of ${count}`, ...row }));
}
