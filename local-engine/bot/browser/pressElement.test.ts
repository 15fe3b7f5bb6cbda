/*
 * Checks that a press which was agreed to still reaches its button while the page moves, grows or
 * counts, and where followed links may lead. The tests with a yes open a page, let the bot ask,
 * wait while the page goes on, and then answer. They count the requests to `/did`, where one means
 * that the yes was used once. The last two tests follow links, which needs no yes there.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { fill, open, press, type Step, TestBrowserBots, yes } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

const button = (label: string) =>
  `<button type="button" onclick="fetch('/did', { method: 'POST' })">${label}</button>`;

/**
 * 597 seconds are 9:57, and 597 % 60 gives the 57. After one tick 596 gives “9:56”, so the heading
 * differs from the one on the card. `readPressDetails` takes the digits out of headings, which
 * leaves the same words for both.
 */
const clock = `<h2>Your seats are reserved for <b id="clock">9:57</b></h2><script>let left = 597;
  setInterval(() => { left--; clock.textContent = '9:' + (left % 60); }, 1000)</script>`;

test.concurrent.for<[name: string, page: string, Step]>([
  ['a button', button('Continue'), press('Continue')],
  [
    'a form',
    '<form method="post" action="/did"><label>Name <input name="name"></label><button>Continue</button></form>',
    fill({ Name: 'Anna' }, 'Continue'),
  ],
])('a yes to %s counts although a clock runs in the heading', ([, page, step]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': `${clock}<p>Row 4, seat 12</p>${page}` }, true);
    await bot.act([open('/'), step]);
    expect(await bot.findCard()).toBeDefined();
    // Longer than the interval of the clock, so the heading changes at least once between the card
    // and the yes.
    await wait(1500);
    await bot.act([yes]);
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }),
);

const save = button('Save');
/**
 * Eighty paragraphs push the button far down, so that what lies below it comes into view only when
 * the page is scrolled.
 */
const words = '<p>Words about it.</p>'.repeat(80);

/** What a page does when somebody comes near a button to press it. */
test.concurrent.for([
  [
    'a tooltip explains it',
    `<h1>Rent.pdf</h1>${save.replace(' onclick', ` onmouseenter="document.body.insertAdjacentHTML('beforeend', '<div role=tooltip>Keep it for later</div>')" onclick`)}`,
  ],
  [
    'the page loads more around it',
    `<h1>Lamp</h1>${words}<div>${save}<div id="more"></div></div><script>new IntersectionObserver(([{ isIntersecting }]) => {
      if (isIntersecting) setTimeout(() => { more.innerHTML = '<h3>You may also like</h3>Red sofa'; }, 700); }).observe(more)</script>`,
  ],
  [
    'it keeps pulsing',
    `<style>@keyframes pulse { 50% { transform: scale(1.08) } } button { animation: pulse 1.2s ease-in-out infinite }</style><h1>Offer</h1>${save}`,
  ],
  [
    'it passes by with its pictures',
    `<style>@keyframes pass { to { transform: translateX(-600px) } } div { width: 1200px; animation: pass 40s linear infinite }</style><div><b style="margin-left: 700px">Sofa</b> ${save}</div>`,
  ],
])('a yes counts although %s', ([, page = '']) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), press('Save')]);
    expect((await bot.findCard())?.title).toContain('Save');
    await wait(1000);
    await bot.act([yes]);
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }),
);

test('a followed link signs nobody in', () =>
  bots.use(async (bot) => {
    await bot.visit({ '/': '<a href="http://anna:secret@{site}/in">Go on</a>' });
    await bot.act([open('/'), press('Go on')]);
    expect(bot.lastResult).toContain('Addresses that contain a login are not opened.');
    // The message alone would not show that nothing was sent, so the requests are looked at too.
    expect(bot.findReceived('GET /in')).toEqual([]);
  }));

test('a followed link does not load in a window with a name, where a person may be writing', () =>
  bots.use(async (bot) => {
    // Without an underscore “blank” is the name of a window, not the keyword `_blank`. A browser
    // would therefore load both links in the same window, and Tea would replace Reply.
    const links = '<a href="/reply" target="blank">Reply</a><a href="/tea" target="blank">Tea</a>';
    await bot.visit({ '/': links, '/reply': 'Reply', '/tea': 'All about tea' });
    await bot.act([open('/')]);
    await bot.takeOver();
    const page = await bot.getPage();
    // Begins to wait before the click, else the popup could open unnoticed.
    const opened = page.waitForEvent('popup');
    await page.getByText('Reply').click();
    const reply = await opened;
    await reply.waitForURL('**/reply');
    const browser = await bot.tolva.engine.browsers.find(bot.botId)?.open();
    const tab = browser?.tabs.find((one) => one.page === page)?.id;
    // The bot has to go back to the tab with the links first, because the popup has opened since.
    await bot.act([{ tool: 'tabs', input: { tab } }, press('Tea')]);
    expect(bot.lastResult).toContain('All about tea');
    // The window with the name must still show the reply, although Tea was opened from a link with
    // the same target.
    expect(reply.url()).toContain('/reply');
  }));
