/*
 * Measures how often the picture of a bot's browser changes while the client is also busy showing
 * a long answer. A local site serves a page that never stands still, the bot is told to open it,
 * and a second message starts the answer. Only then are pictures and frames counted inside the
 * client's page for four seconds.
 */
import { createServer } from 'node:http';
import { openBot, openPage } from './page.mjs';

/**
 * The box moves 4 pixels in each frame and starts again after 50, so there is a new picture to
 * send all the time.
 */
const movingPage = `<!doctype html><title>It moves</title>
<div id="box" style="position: absolute; width: 200px; height: 200px; background: tomato"></div>
<script>
  let step = 0;
  const move = () => {
    step = (step + 4) % 200;
    box.style.left = step + 'px';
    requestAnimationFrame(move);
  };
  move();
</script>`;

const startSite = () =>
  new Promise((resolve) => {
    const site = createServer((_, answer) => {
      answer.setHeader('content-type', 'text/html').end(movingPage);
    });
    // Port 0 lets the system choose a free port, which the message to the bot reads from
    // `site.address()`.
    site.listen(0, '127.0.0.1', () => resolve(site));
  });

/**
 * Runs in the page. Returns the average milliseconds between two pictures of the bot's browser,
 * and between two frames of the page.
 */
function measureFrameIntervals(duration) {
  return new Promise((done) => {
    let [pictures, frames] = [0, 0];
    // Each change of `src` counts as one picture. The image must exist by now, because `observe`
    // throws on null.
    const observer = new MutationObserver((changes) => {
      pictures += changes.length;
    });
    const picture = document.querySelector('.side577-stage img');
    observer.observe(picture, { attributes: true, attributeFilter: ['src'] });
    const countFrame = () => {
      frames += 1;
      requestAnimationFrame(countFrame);
    };
    requestAnimationFrame(countFrame);
    // 120 pictures in 4000 ms give 33.3 ms, which is just the limit. No picture at all gives
    // Infinity, which is above it.
    setTimeout(() => done({ picture: duration / pictures, frame: duration / frames }), duration);
  });
}

/**
 * Measures how smoothly the picture of a bot's browser moves while the bot's answer is streaming
 * beside it.
 */
export async function measureBotBrowser(browser, engine) {
  const site = await startSite();
  const bot = await engine.findBot('Otto');
  const { page, close } = await openPage(browser, engine);
  await page.evaluate(() =>
    fetch('/api/config', {
      method: 'PATCH',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ browserEngine: { egress: { localNetwork: true } } }),
    }),
  );
  await openBot(page, bot);
  const sendMessage = async (text) => {
    await page.locator('#tolva-composer').fill(text);
    await page.keyboard.press('Enter');
  };
  await sendMessage(`open http://127.0.0.1:${site.address().port}/`);
  await page.locator('.side577-stage img[src]').waitFor();
  // The first answer must be gone, or the wait for a streaming paragraph below could match it
  // instead of the long one.
  await page.locator('.message--streaming').waitFor({ state: 'detached' });
  await sendMessage('long');
  await page.locator('.message--streaming p').first().waitFor();
  const intervals = await page.evaluate(measureFrameIntervals, 4000);
  await close();
  site.close();
  return [
    {
      name: "Time between two pictures of the bot's browser while its answer streams",
      value: intervals.picture,
      unit: 'ms',
      reference: `two frames of the page: ${Math.round(intervals.frame)} ms`,
      limit: 1000 / 30,
    },
  ];
}
