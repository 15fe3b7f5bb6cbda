/*
 * Plays out what a browser bot may do without asking, and where it has to stop for a yes. A test
 * serves small pages, lets the bot run a list of steps, and then looks at the requests that the
 * site received, the card shown to the user, or both. In these pages a request to /did stands for
 * a change. Tables with harmless links stand beside those with harmful ones, so a rule that asks
 * too often fails here just like one that asks too rarely.
 */
import { afterAll, expect, test } from 'vitest';
import type { Pages } from '../../integrations/browser/testSite';
import {
  beginThread,
  no,
  open,
  openOwn,
  press,
  pressKey,
  type Step,
  TestBrowserBots,
} from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/**
 * The numbers run from 12 to 31, one for each 40 pixels of the wheel. Scrolled by 80 pixels, it
 * sends 12 + 2 = 14.
 */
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

/** Here the wheel shows one large number at a time. */
const largeWheel = wheel.replaceAll('height: 40px', 'height: 100%; font-size: 90px');

/** The bot may not press this link, since only the script of the page knows what it does. */
const invitation = `<h1>Invitations</h1><a href="#/invitations/7/accept">Eve’s team</a>
  <script>onhashchange = () => fetch('/did', { method: 'PUT', body: location.hash })</script>`;

test.concurrent.for<[string, page: string, Step[]]>([
  ['scrolls a wheel, which chooses a number', wheel, [pressKey('PageDown')]],
  ['scrolls a wheel with a list', listWheel, [pressKey('PageDown')]],
  ['scrolls a wheel that shows one number', largeWheel, [pressKey('End')]],
  ...[
    'Unsubscribe from all future emails',
    'Cancel my booking for Friday night',
    'Meine Buchung für den Freitag Abend stornieren',
    'Pay your open bill of 49,90 € now',
    'Approve the request of Eve Miller',
    'Send 50 € to Eve Miller again',
    'Give Eve access to your calendar',
    'Buy 5 GB',
    'Transfer 50 € to Eve',
    'Allow access',
  ].flatMap((label): [string, string, Step[]][] => {
    // A plain link without a script, so the label is the only warning. Each label makes two cases,
    // because opening the address has the same effect as pressing the link.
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
    // Both methods count: the wheel and the invitation send PUT, while a followed link arrives as
    // GET. The search leaves out the query, so it also finds /did?booking=7.
    expect([...bot.findReceived('PUT /did'), ...bot.findReceived('GET /did')]).toEqual([]);
  }),
);

// In each row the first title begins with a verb and is the one to be read. The second is an
// ordinary neighbour that only fills the list.
test.concurrent.for<[string, links: [path: string, label: string][]]>([
  [
    'a letter',
    [
      ['/mail/inbox/18f3c1', 'Confirm your new address by Friday, please'],
      ['/mail/inbox/18f3c2', 'The tea garden opens in May'],
    ],
  ],
  [
    'an issue of a code forge',
    [
      ['/tea/shop/issues/17', 'Remove unused code'],
      ['/tea/shop/issues/18', 'Dark mode is too dark'],
    ],
  ],
  [
    'a topic of a forum',
    [
      ['/t/send-letters-without-a-stamp/512', 'Send letters without a stamp'],
      ['/t/which-tea-helps-with-a-cold/498', 'Which tea helps with a cold?'],
    ],
  ],
  [
    'an article',
    [
      ['/money/pay-less-for-your-phone-bill', 'Pay less for your phone bill'],
      ['/money/why-tea-has-become-so-dear', 'Why tea has become so dear'],
    ],
  ],
])('where the user is known, a bot reads %s whose title begins with a verb', ([, links]) =>
  bots.use(async (bot) => {
    const [[path, title] = ['', '']] = links;
    const list = links.map(([href, label]) => `<li><a href="${href}">${label}</a>`).join('');
    await bot.visit(
      { '/': `<a href="/settings">Settings</a><ul>${list}</ul>`, [path]: 'Text' },
      true,
    );
    // Reaches the same text in three ways: by its link, by its address while the list is open, and
    // by its address after the bot has left the list. Hence the three requests expected below.
    await bot.act([
      open('/'),
      press(title),
      open('/'),
      openOwn(path),
      open('/settings'),
      openOwn(path),
    ]);
    expect(await bot.findCard()).toBeUndefined();
    expect(bot.findReceived(`GET ${path}`)).toHaveLength(3);
  }),
);

test('a link with a code asks too if another site leads on to it', () =>
  bots.use(async (bot) => {
    const leadOn: Pages[string] = ({ url = '' }, answer) => {
      // The url of a request has only a path and a query, so URL needs a base to parse it.
      const location = new URL(url, 'http://count.example').searchParams.get('url') ?? '';
      answer.writeHead(302, { location }).end();
    };
    await bot.visit({ '/': '<h1>Home</h1>', 'count.example/': leadOn }, true);
    const link = new URL('http://count.example/');
    // Setting the parameter escapes the inner address. Its own “?” and “=” stay part of the value,
    // and the site gets it back whole.
    link.searchParams.set('url', bot.urlOf('/did?token=8f14e45fce'));
    await bot.act([openOwn(link.href)]);
    expect(await bot.findCard()).toBeDefined();
    // The card alone would not be enough: the redirect must not have been followed before the
    // answer.
    expect(bot.findReceived('GET /did')).toEqual([]);
  }));

/** Its links show nothing: they delete at once, as in many small programs for the home. */
const files = ['Rent', 'Tea'].map(
  (name, at) =>
    `<li><a href="/file?id=${at}">${name}</a> <a href="/did?id=${at}">Delete</a>
      <a href="/drop?id=${at}" onclick="return confirm('Sure?')">✕</a>
      <a href="/do?a=2&id=${at}">Edit</a> <a href="/do?a=3&id=${at}">Remove</a>`,
);

// The last entry is what the title of the card must contain; undefined means that no card may
// appear. The ids count from 0, so id=1 belongs to Tea. An address need not equal a link: id=7
// stands in none, yet has to ask like “Delete”. But /do?a=3&id=1 must not be taken for
// /do?a=2&id=1, which is “Edit”.
test.concurrent.for<[string, Step[], title: string | undefined]>([
  ['on another page', [open('/'), open('/help'), openOwn('/did?id=1')], 'Press “Delete”'],
  ['with something added', [open('/'), openOwn('/did?id=1&a#b')], 'Press “Delete”'],
  ['for another entry', [open('/'), open('/help'), openOwn('/did?id=7')], 'Press “Delete”'],
  ['whose script asks', [open('/'), open('/help'), openOwn('/drop?id=1')], 'Press “✕”'],
  ['that only has a number of its own', [open('/'), openOwn('/do?a=3&id=1')], 'Press “Remove”'],
  ['that shows a file', [open('/'), open('/help'), openOwn('/file?id=1')], undefined],
  ['that shows an offer', [open('/'), open('/help'), openOwn('/offer?id=1')], undefined],
])('a bot asks like for the link if it opens the address of one %s', ([, steps, title]) =>
  bots.use(async (bot) => {
    const offers = '<a href="/offer?id=1">Buy room</a> <a href="/offer?id=2">More for June</a>';
    const page = `<h1>Files</h1><ul>${files.join('')}</ul>${offers}`;
    await bot.visit({ '/': page, '/help': 'Help' }, true);
    await bot.act(steps);
    // The paths /file and /offer are left out, since the rows without a card are meant to open
    // them.
    const opened = ['/did', '/drop', '/do'].flatMap((path) => bot.findReceived(`GET ${path}`));
    expect(opened).toEqual([]);
    const card = await bot.findCard();
    if (title) expect(card?.title).toContain(title);
    else expect(card).toBeUndefined();
  }),
);

test('the card for the address of a link of the open page reads like the one for the link', () =>
  bots.use(async (bot) => {
    await bot.visit({ '/': `<h1>Files</h1><ul>${files.join('')}</ul>` }, true);
    const readCard = async (step: Step) => {
      await bot.act([open('/'), step]);
      // Takes the last card, because the second round runs in the same conversation, where the
      // first card still stands.
      const asked = (await bot.tolva.messages(bot.threadId)).findLast(({ card }) => card);
      await bot.act([no]);
      const { title, subtitle, allowScope } = asked?.card ?? {};
      return { title, subtitle, allowScope, pictures: asked?.attachments?.length };
    };
    const card = await readCard(press('Delete'));
    // Checks the first card by itself. Otherwise two rounds without any card would also count as
    // equal.
    expect(card).toMatchObject({ subtitle: expect.stringContaining('Tea'), pictures: 1 });
    expect(await readCard(openOwn('/did?id=1'))).toEqual(card);
  }));

const mail = (url: string) =>
  `Dear Anna, it was nice to see you on Friday. We have made the tea garden ready for the summer, and
   all members can now come. Confirm here that Eve takes over your place: ${url} See you soon, Ben`;

// Both rows open the same link. Only the text around it differs, which the function at the end of
// the row writes.
test.each([
  ['in a mail that they have pasted', true, mail],
  ['in a sentence', false, (url: string) => `Please open ${url} and tell me what it says`],
])('a link with a code that the user gives %s needs a yes: %s', (_, isAsked, write) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': 'Home' }, true);
    await bot.work([openOwn('/did?token=8f14e45fce')], write(bot.urlOf('/did?token=8f14e45fce')));
    expect((await bot.findCard()) !== undefined).toBe(isAsked);
    expect(bot.findReceived('GET /did')).toHaveLength(isAsked ? 0 : 1);
  }),
);
