import { afterAll, expect, test } from 'vitest';
import type { Pages } from '../../integrations/browser/testSite';
import {
  beginThread,
  open,
  openOwn,
  press,
  pressKey,
  type Step,
  TestBrowserBots,
} from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

const degrees = Array.from({ length: 20 }, (_, index) => 12 + index);
/** A wheel on which one turns to a number, as apps for phones have it. They save it by themselves. */
const wheel = `<h1>Heating</h1><div id="wheel" aria-label="Degrees"
    style="position: fixed; inset: 30% 20%; overflow-y: scroll; scroll-snap-type: y mandatory">
    ${degrees.map((one) => `<button style="display: block; height: 40px; scroll-snap-align: start">${one} degrees</button>`).join('')}</div>
  <script>wheel.onscrollend = () => fetch('/did', { method: 'PUT', body: 12 + Math.round(wheel.scrollTop / 40) })</script>`;

/** Here the numbers are entries of a list inside the wheel. */
const listWheel = wheel
  .replace('<button', '<ul style="margin: 0"><button')
  .replace('</div>', '</ul></div>');

/** The bot may not press this link, since only the script of the page knows what it does. */
const invitation = `<h1>Invitations</h1><a href="#/invitations/7/accept">Eve’s team</a>
  <script>onhashchange = () => fetch('/did', { method: 'PUT', body: location.hash })</script>`;

test.concurrent.for<[string, page: string, Step[]]>([
  ['scrolls a wheel, which chooses a number', wheel, [pressKey('PageDown')]],
  ['scrolls a wheel with a list', listWheel, [pressKey('PageDown')]],
  ...[
    'Unsubscribe from all future emails',
    'Cancel my booking for Friday night',
    'Meine Buchung für den Freitag Abend stornieren',
  ].flatMap((label): [string, string, Step[]][] => {
    const page = `<a href="/did?booking=7">${label}</a>`;
    return [
      [`follows the link “${label}”`, page, [press(label)]],
      [`opens the address of the link “${label}”`, page, [open('/did?booking=7')]],
    ];
  }),
  [
    'wants to press a number, to which the engine scrolls for the card',
    wheel,
    [press('28 degrees')],
  ],
  [
    'opens the address of a link that needs its script',
    invitation,
    [openOwn('/#/invitations/7/accept')],
  ],
  [
    'opens it in another conversation, while the page stands open',
    invitation,
    [beginThread, openOwn('/#/invitations/7/accept')],
  ],
])('where the user is known, nothing changes without a yes if a bot %s', ([, page, steps]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), ...steps]);
    await bot.sendMarker();
    expect([...bot.findReceived('PUT /did'), ...bot.findReceived('GET /did')]).toEqual([]);
  }),
);

test('a link with a code asks too if another site leads on to it', () =>
  bots.use(async (bot) => {
    const leadOn: Pages[string] = ({ url = '' }, answer) => {
      const location = new URL(url, 'http://count.example').searchParams.get('url') ?? '';
      answer.writeHead(302, { location }).end();
    };
    await bot.visit({ '/': '<h1>Home</h1>', 'count.example/': leadOn }, true);
    const link = new URL('http://count.example/');
    link.searchParams.set('url', bot.urlOf('/did?token=8f14e45fce'));
    await bot.act([openOwn(link.href)]);
    expect(await bot.findCard()).toBeDefined();
    expect(bot.findReceived('GET /did')).toEqual([]);
  }));
