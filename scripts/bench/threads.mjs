/*
 * Checks that a thread of 5,000 messages opens, scrolls to its start and accepts typing about as
 * well as a nearly empty one, and that switching threads does not pile up memory. The engine is
 * filled before the page opens. The measurements then depend on each other's order, because each
 * one works in the thread that the previous one left open. Times are the lowest of three runs.
 */
import { getRows, measureMinimum, openBot, openPage, readMetric } from './page.mjs';

const count = 5000;

/** Returns the processor time of one keystroke in the message field. */
async function measureTyping(page, session) {
  const field = page.locator('#tolva-composer');
  // The first keystrokes may cause extra work, so they are typed before the first reading.
  await field.pressSequentially('warm up ');
  const before = await readMetric(session, 'TaskDuration');
  await field.pressSequentially('more than one letter', { delay: 30 });
  const work = (await readMetric(session, 'TaskDuration')) - before;
  await field.fill('');
  // Converts seconds to milliseconds and divides by the 20 characters: 0.06 s of work gives 3 ms
  // for each keystroke.
  return (1000 * work) / 'more than one letter'.length;
}

/** Returns the time from the click on a bot until its thread is rendered. */
async function measureOpening(page, bot, other) {
  // The other thread must be open first, or the awaited thread would already be there and the
  // click would measure nothing.
  await openBot(page, other);
  // Runs the whole timing inside the page, so that messages between the test and the browser are
  // not included.
  return page.evaluate(async ({ name, threadId }) => {
    const title = [...document.querySelectorAll('aside strong')].find(
      (element) => element.textContent === name,
    );
    const isOpen = () =>
      document.querySelector(`.chat-feed[data-thread574="${threadId}"][aria-busy="false"]`);
    const start = performance.now();
    title.click();
    while (!isOpen()) await new Promise((resolve) => requestAnimationFrame(resolve));
    // A frame callback runs before the frame is painted. The timeout set in it runs afterwards, so
    // layout and painting of the thread are normally included.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    return performance.now() - start;
  }, bot);
}

/** Jumps to the first message with the search, and returns how many messages are rendered then. */
async function jumpToFirst(page) {
  await page.locator('[data-chat-find590-open]').waitFor({ state: 'attached' });
  await page.keyboard.press('Control+f');
  await page.getByRole('textbox', { name: 'Find in this chat' }).fill('kumquat');
  // The row has to be rendered before the count, since the count is about the state after the
  // jump.
  await getRows(page).getByText('kumquat').waitFor({ timeout: 60_000 });
  const rendered = await getRows(page).count();
  await page.keyboard.press('Escape');
  return rendered;
}

/** Returns the memory and the DOM nodes of the page before and after 50 changes of the thread. */
async function measureMemory(page, session, bots) {
  const switchThreads = async (changes) => {
    for (let change = 0; change < changes; change += 1) {
      // Alternates between the bots. With two bots, 12 and 50 changes both end at the second one,
      // so the readings before and after see the same open thread.
      await openBot(page, bots[change % bots.length]);
    }
  };
  const read = async () => {
    // One pass can release objects that kept others alive, so a single collection may leave
    // garbage in the reading.
    for (let pass = 0; pass < 3; pass += 1) await session.send('HeapProfiler.collectGarbage');
    return {
      heap: (await readMetric(session, 'JSHeapUsedSize')) / 1024 / 1024,
      nodes: await readMetric(session, 'Nodes'),
    };
  };
  // Opens both threads several times before the first reading, so that caches filled once do not
  // count as growth.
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
  const thread = { botId: long.id, threadId: long.threadId };
  // Sent before the thread is filled, so that this message lies at its start. `jumpToFirst`
  // searches for its last word.
  await engine.control({ do: 'say', ...thread, message: { text: 'It began with a kumquat.' } });
  await engine.control({ do: 'fill', ...thread, count });
  const { page, session, close } = await openPage(browser, engine);

  await openBot(page, short);
  const shortTyping = await measureMinimum(3, () => measureTyping(page, session));
  // Leaves the short thread open, while the next line ends in the long one. The row count, the
  // typing and the jump below rely on that.
  const shortOpening = await measureMinimum(3, () => measureOpening(page, short, long));
  const opening = await measureMinimum(3, () => measureOpening(page, long, short));
  const rendered = await getRows(page).count();
  const typing = await measureMinimum(3, () => measureTyping(page, session));
  const renderedAfterJump = await jumpToFirst(page);
  const { before, after } = await measureMemory(page, session, [long, short]);
  await close();

  return [
    { name: 'Messages rendered when a thread opens', value: rendered, limit: 80 },
    {
      name: 'Messages rendered after a jump to the first one',
      value: renderedAfterJump,
      limit: 80,
    },
    {
      name: 'Time to open a thread',
      value: opening,
      unit: 'ms',
      reference: `short thread: ${Math.round(shortOpening)} ms`,
      limit: 1000,
    },
    {
      name: 'Time of a keystroke, compared with a short thread',
      value: typing / shortTyping,
      unit: 'times',
      reference: `${typing.toFixed(1)} ms, short thread: ${shortTyping.toFixed(1)} ms`,
      limit: 1.5,
    },
    {
      name: 'Memory after switching threads 50 times',
      value: after.heap / before.heap,
      unit: 'times',
      reference: `${after.heap.toFixed(1)} MB, before: ${before.heap.toFixed(1)} MB`,
      limit: 1.2,
    },
    {
      name: 'DOM nodes after switching threads 50 times',
      value: after.nodes / before.nodes,
      unit: 'times',
      reference: `${after.nodes}, before: ${before.nodes}`,
      limit: 1.1,
    },
  ].map((row) => ({ reference: `of ${count}`, ...row }));
}
