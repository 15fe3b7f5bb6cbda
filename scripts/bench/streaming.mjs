/*
 * Compares an answer that streams into the chat with the same text added to plain paragraphs. A
 * recorder installed before the page's scripts collects React commits and long tasks in
 * `window.bench`, and the test reads them when the streaming message is gone. The text of that
 * answer is then replayed in an empty page, whose processor time and longest task serve as the
 * reference.
 */
import { getRows, openBot, openPage, readMetric } from './page.mjs';

/**
 * Runs in the page. Records how many Markdown blocks React renders in each commit, and the tasks
 * over 50 ms.
 */
function recordRenders() {
  // Shared with the test through `window.bench`. The callbacks look up the arrays on each use, so
  // the test can replace them with empty ones.
  const seen = { frame: 0, renders: [], longTasks: [] };
  window.bench = seen;
  const nextFrame = () => {
    seen.frame += 1;
    requestAnimationFrame(nextFrame);
  };
  requestAnimationFrame(nextFrame);
  new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) seen.longTasks.push(duration);
  }).observe({ type: 'longtask' });

  // React's internal `PerformedWork` flag, which marks components that were really rendered.
  const performedWork = 1;
  // Recognises a Markdown block by its props, because a fiber offers no stable name. If the
  // component's `isOpen` or `context` prop is renamed, its blocks are no longer counted.
  const isBlock = ({ memoizedProps: props }) =>
    props && typeof props === 'object' && 'isOpen' in props && 'context' in props;
  const countBlocks = (fiber) => {
    let blocks = isBlock(fiber) && fiber.flags & performedWork ? 1 : 0;
    // React keeps the same child when nothing below a fiber was rendered. Going on would count
    // flags left from an earlier commit. A new fiber has no alternate, so its children are
    // visited.
    if (fiber.child === fiber.alternate?.child) return blocks;
    for (let child = fiber.child; child; child = child.sibling) blocks += countBlocks(child);
    return blocks;
  };
  // React looks for this hook when it loads, so the function has to run before the page's own
  // scripts.
  window.__REACT_DEVTOOLS_GLOBAL_HOOK__ = {
    supportsFiber: true,
    inject: () => 1,
    onCommitFiberRoot(_id, { current }) {
      const blocks = countBlocks(current);
      // Commits that render no block, such as those of other parts of the window, would lower the
      // average.
      if (blocks > 0) seen.renders.push({ frame: seen.frame, blocks });
    },
    onPostCommitFiberRoot() {},
    onCommitFiberUnmount() {},
  };
}

/** Runs in an empty page. Adds the same text to plain paragraphs, one piece for each frame. */
function streamPlainText(text) {
  // Pieces have up to 40 characters, line breaks included. An empty text gives no match, hence the
  // empty array.
  const pieces = text.match(/[\s\S]{1,40}/g) ?? [];
  let paragraph = document.body.appendChild(document.createElement('p'));
  return new Promise((done) => {
    const add = () => {
      const piece = pieces.shift();
      if (piece === undefined) return done();
      paragraph.append(piece);
      if (piece.includes('\n\n'))
        paragraph = document.body.appendChild(document.createElement('p'));
      window.scrollTo(0, document.body.scrollHeight);
      requestAnimationFrame(add);
    };
    add();
  });
}

const readLongestTask = (page) => page.evaluate(() => Math.max(0, ...window.bench.longTasks));

/** Measures an answer of 60 KB with code, while the syntax highlighter loads. */
export async function measureStreaming(browser, engine) {
  const bot = await engine.findBot('Otto');
  const { page, session, close } = await openPage(browser, engine, recordRenders);
  await openBot(page, bot);
  await page.locator('[data-chat-find590-open]').waitFor({ state: 'attached' });
  await page.locator('#tolva-composer').fill('long');
  await page.keyboard.press('Enter');
  await page.locator('.message--streaming p').first().waitFor();
  // `TaskDuration` is a running total, so the work is the difference between two readings.
  const workBefore = await readMetric(session, 'TaskDuration');
  // Drops what loading the page and the first paragraph caused, so that the records cover the same
  // period as the processor time.
  await page.evaluate(() => {
    window.bench.renders = [];
    window.bench.longTasks = [];
  });
  await page.locator('.message--streaming').waitFor({ state: 'detached', timeout: 120_000 });
  const work = (await readMetric(session, 'TaskDuration')) - workBefore;
  const longest = await readLongestTask(page);
  const renders = await page.evaluate(() => window.bench.renders);
  const text = await getRows(page).last().innerText();
  await close();

  const plain = await openPage(browser);
  // There is no React here. The recorder supplies the long tasks and runs the same frame counter,
  // so both pages carry that cost.
  await plain.page.evaluate(recordRenders);
  const plainBefore = await readMetric(plain.session, 'TaskDuration');
  await plain.page.evaluate(streamPlainText, text);
  const plainWork = (await readMetric(plain.session, 'TaskDuration')) - plainBefore;
  const plainLongest = await readLongestTask(plain.page);
  await plain.close();

  const blocks = renders.reduce((sum, render) => sum + render.blocks, 0);
  // Commits in the same frame share its number: 42 commits in 40 different frames give 1.05
  // renders per frame.
  const frames = new Set(renders.map(({ frame }) => frame)).size;
  const formatTask = (ms) => (ms > 0 ? `${Math.round(ms)} ms` : 'under 50 ms');
  return [
    {
      name: 'Markdown blocks rendered for each new piece of text',
      value: blocks / renders.length,
      reference: `${renders.length} pieces`,
      // A piece that ends one block and begins the next renders both.
      limit: 1.1,
    },
    {
      name: 'Renders per frame while an answer streams',
      value: renders.length / frames,
      reference: `${frames} frames`,
      limit: 1.05,
    },
    {
      name: 'Longest task while 60 KB stream in and the highlighter loads',
      value: longest,
      shown: formatTask(longest),
      reference: `plain text: ${formatTask(plainLongest)}`,
      limit: 50,
      unit: 'ms',
      isBusy: plainLongest > 50,
    },
    {
      name: 'Processor time for the whole answer',
      value: work * 1000,
      unit: 'ms',
      reference: `plain text: ${Math.round(plainWork * 1000)} ms`,
    },
  ];
}
