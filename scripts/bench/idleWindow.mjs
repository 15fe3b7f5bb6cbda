import { openBot, openPage } from './page.mjs';

const idleDuration = 20_800;

/** Returns the processor time that all processes of the browser have used, in seconds. */
async function readProcessorTime(session) {
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0);
}

/** Returns the share of a core that the browser uses until `wait` has ended, in per cent. */
async function measureLoad(session, wait) {
  const [start, before] = [performance.now(), await readProcessorTime(session)];
  await wait();
  const used = (await readProcessorTime(session)) - before;
  return (100_000 * used) / (performance.now() - start);
}

/** `reduce` stops all movement in the page, for comparison. */
const setMotion = (page, reducedMotion) => page.emulateMedia({ reducedMotion });

/**
 * Measures the whole browser, including the processes that put the picture together: while nothing
 * happens in an open chat, and while an answer streams.
 */
export async function measureIdleWindow(browser, engine) {
  const bot = await engine.findBot('Otto');
  const session = await browser.newBrowserCDPSession();
  const { page, close } = await openPage(browser, engine);
  await openBot(page, bot);
  await page.waitForTimeout(3000);
  // Four blinks of the bots' eyes.
  const idle = () => measureLoad(session, () => page.waitForTimeout(idleDuration));
  const stream = async () => {
    await page.locator('#tolva-composer').fill('long');
    await page.keyboard.press('Enter');
    await page.locator('.message--streaming p').first().waitFor();
    const load = await measureLoad(session, () => page.waitForTimeout(5000));
    await page.locator('.message--streaming').waitFor({ state: 'detached', timeout: 120_000 });
    return load;
  };
  const moving = { idle: await idle() };
  await setMotion(page, 'reduce');
  const still = { idle: await idle(), stream: await stream() };
  await setMotion(page, 'no-preference');
  moving.stream = await stream();
  await close();
  await session.detach();
  const describe = (load) => `without movement: ${load.toFixed(1)} %`;
  return [
    {
      name: 'Load of an open window in which nothing happens',
      value: moving.idle,
      unit: '% of a core',
      reference: describe(still.idle),
      limit: 6,
      isBusy: still.idle > 3,
    },
    {
      name: 'Load while an answer streams, compared with one without movement',
      value: moving.stream / still.stream,
      unit: 'times',
      reference: describe(still.stream),
      limit: 1.5,
    },
  ];
}
