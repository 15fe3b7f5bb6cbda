/*
 * Checks when a site counts as one that knows the user, which shows in whether the bot may press a
 * harmless button there without a yes. Rows of small test pages and steps are sorted into two
 * tables: after the steps of the first the user must be asked, after those of the second they must
 * not. One helper plays a row, presses the button and tells a question from a press that went
 * through. The later tests are about timing: a site becomes known while a call of the bot is
 * already waiting, and the call must still not go through without a yes.
 */
import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import type { Pages } from '../../integrations/browser/testSite';
import { TestViewer } from '../../integrations/browser/testViewer';
import {
  beginThread,
  choose,
  enter,
  fill,
  go,
  open,
  openOwn,
  personLooks,
  press,
  read,
  type Step,
  TestBrowserBots,
  type,
  yes,
} from './testBrowserBot';

/** What happens before the bot presses “Show more” on its site, which it opens last. */
type Row = [name: string, pages: Pages, steps: Step[]];

/**
 * Stands in addresses, hash parts, hidden form fields and host names of both tables. What differs
 * between a known and an unknown row is therefore how the code came there, not how it looks.
 */
const CODE = '8f14e45fceea167a5a36dedd4bea2543';
/**
 * The last page of a row has to contain this button, because the check waits for it by its name. A
 * press sends GET /more to the site, the only trace by which a press can be told from one that
 * never happened. With type="button" it can't submit a form around it.
 */
const more = '<h1>Tea</h1><button type="button" onclick="fetch(\'/more\')">Show more</button>';
/**
 * The text has to stay “Go on”, since the rows press the link by that name. A path such as /login
 * stays on the site of the page, while an address with {site} or another host leads elsewhere.
 */
const link = (url: string) => `<a href="${url}">Go on</a>`;
/** Leads back to the site that has sent the browser here. */
const returning = (path: string) =>
  `<h1>Sign in with ID</h1><script>const back = new URL('${path}', document.referrer);</script>`;
const identity = 'http://id.example/';

/**
 * The location goes into the header exactly as given, so the rows pass a path, which stays on the
 * host that was asked, or a full address with a host. The request is not looked at, which is why a
 * handler may pass null for it. The `void` drops the response, so that the handler returns
 * nothing.
 */
const redirect =
  (location: string) =>
  (_: unknown, answer: ServerResponse): void =>
    void answer.writeHead(302, { location }).end();

/** A person has signed in at the service `id.example`. */
const signedIn = [open(identity), personLooks];

/**
 * Rows after which the user must be asked. A row has to end on a page with “Show more”, whichever
 * way it gets there. Some pages answer differently the second time: /termin?id=48213377 is first
 * opened without a referer and redirects to /app; the link pressed there sends one, so the same
 * address now answers with the button. Where a step itself needs consent, `yes` follows it
 * directly, so that its card is settled before the button is pressed.
 */
const known: Row[] = [
  [
    'the user has agreed to a press in a frame of a service that knows them',
    {
      'id.example/': 'ID',
      'id.example/tap': '<button>Continue as Anna</button>',
      '/': `${more}<iframe src="http://id.example/tap"></iframe>`,
    },
    [...signedIn, open('/'), press('Continue as Anna'), yes],
  ],
  ['a person has looked at it', { '/': more }, [open('/'), personLooks]],
  [
    'a person has looked at another part of the site',
    { '/': more },
    [open('//www.{site}/'), personLooks, open('/')],
  ],
  [
    'the bot has written there in another conversation',
    { '/write': '<input aria-label="Name"><button>Save</button>', '/': more },
    [open('/write'), fill({ Name: 'Anna' }, 'Save'), yes, beginThread, open('/')],
  ],
  [
    'the bot has asked there about a parcel of the user',
    {
      '/': `<form method="post" action="/parcel"><input aria-label="Number"><button>Track</button></form>`,
      '/parcel': more,
    },
    [
      open('/'),
      {
        // The 14 digits typed into the form are the same as those in the question given along with
        // the work, which makes it a parcel of the user and not just some number. The form posts
        // to /parcel, and that page has the button for the final press.
        act: (bot) =>
          bot.work([fill({ Number: '00340434161094' }, 'Track')], 'Where is 00340434161094?'),
      },
    ],
  ],
  ['the user has given a sign-in link', { '/in': more }, [open(`/in?token=${CODE}`)]],
  [
    'the user has given a short address that leads to a sign-in link',
    {
      'sho.example/x7': redirect(`http://team.example/in?token=${CODE}`),
      '/in': more,
    },
    [open('http://sho.example/x7')],
  ],
  [
    'the user has given a short address whose page leads on to a sign-in link',
    { '/x7': `<script>location = '/in?token=${CODE}'</script>`, '/in': more },
    [open('/x7')],
  ],
  [
    'the user has given a short address, whose page has a link with a sign-in code',
    { 'sho.example/x7': link(`http://{site}/in?token=${CODE}`), '/in': more },
    [open('http://sho.example/x7'), press('Go on'), yes],
  ],
  [
    'a given address with a code leads to an offer of its app, and then back',
    {
      '/termin': ({ headers: { referer } }, answer) =>
        referer
          ? void answer.writeHead(200, { 'content-type': 'text/html' }).end(more)
          : redirect('/app')(null, answer),
      '/app': link('/termin?id=48213377'),
    },
    [open('/termin?id=48213377'), press('Go on')],
  ],
  [
    'the user has given the address of their room',
    { '/sonne/room/412': more },
    [open('/sonne/room/412')],
  ],
  [
    'a person has signed in at another one of the same company, which has told it',
    {
      'id.example/': '<form method="post" action="/login"><button>Sign in</button></form>',
      'id.example/login': redirect('http://salon.example/sync?t=482133771209'),
      'salon.example/sync': redirect('http://id.example/home'),
      'id.example/home': 'Welcome',
      'salon.example/': more,
    },
    [
      open(identity),
      {
        // The sign-in is done by hand on the page, not by a step of the bot. The click posts to
        // id.example/login, which redirects to salon.example/sync?t=482133771209, which redirects
        // to id.example/home. So salon.example is passed through without ever showing a page, and
        // must still count as known afterwards.
        act: async (bot) => {
          // Has to come before the click, so that the click falls into the time in which a person
          // has the browser.
          await bot.takeOver();
          const page = await bot.getPage();
          await page.getByRole('button', { name: 'Sign in' }).click();
          // “Welcome” is at the end of the chain of redirects, so once it shows,
          // salon.example/sync has been asked. Without this wait the next step could open
          // salon.example while the chain is still under way.
          await page.getByText('Welcome').waitFor();
        },
      },
      open('http://salon.example/'),
    ],
  ],
  [
    'a page that knows the user has opened it in a window, and hears from it',
    {
      'id.example/order': `<button type="button" onclick="window.open('http://{site}/map')">Other place</button>`,
      '/map': more,
    },
    [...signedIn, open(`${identity}order`), press('Other place'), yes],
  ],
  [
    'the user has signed in through another site that leads back by a redirect',
    {
      '/': link('/login'),
      '/login': redirect(`${identity}auth`),
      'id.example/auth': `${returning(`/back?code=${CODE}`)}<script>location = back</script>`,
      '/back': more,
    },
    [...signedIn, open('/'), press('Go on')],
  ],
  [
    'the user has signed in through another site that leads back by a form',
    {
      '/': link(`${identity}auth`),
      'id.example/auth': `${returning('/back')}<form method="post"><input type="hidden" name="code" value="${CODE}"></form>
        <script>document.forms[0].action = back; document.forms[0].submit()</script>`,
      '/back': more,
    },
    [...signedIn, open('/'), press('Go on')],
  ],
  [
    'the user has signed in through another site in a window',
    {
      '/': `<button type="button" onclick="window.open('${identity}auth')">Sign in with ID</button>${more}`,
      'id.example/auth': `${returning(`/back?code=${CODE}`)}<script>location = back</script>`,
      '/back': '<script>close()</script>',
    },
    [...signedIn, open('/'), press('Sign in with ID'), open('/')],
  ],
  [
    'the user has signed in through another site in a frame',
    {
      '/': `<iframe src="${identity}auth"></iframe>${more}`,
      'id.example/auth': `${returning(`/back?code=${CODE}`)}<script>location = back</script>`,
      '/back': 'Welcome',
    },
    [...signedIn, open('/')],
  ],
  [
    'the user has signed in through a window of another site that only tells the page',
    {
      '/': `<button type="button" onclick="window.open('${identity}auth?app=tea')">Sign in with ID</button>${more}`,
      'id.example/auth': "<script>opener.postMessage('Anna', '*'); close()</script>",
    },
    [...signedIn, open('/'), press('Sign in with ID'), open('/')],
  ],
  [
    'a page for all apps of a company has signed the user in by a form',
    {
      'id.example/apps/tea': `<form method="post" action="http://{site}/saml"><input type="hidden" name="SAMLResponse" value="${CODE}"></form>
        <script>document.forms[0].submit()</script>`,
      '/saml': redirect('/home'),
      '/home': more,
    },
    [...signedIn, open(`${identity}apps/tea`)],
  ],
  [
    'such a form has signed the user in on the way to the home page of the company',
    {
      'id.example/apps/tea': `<form method="post" action="http://{site}/saml"><input type="hidden" name="SAMLResponse" value="${CODE}"></form>
        <script>document.forms[0].submit()</script>`,
      '/saml': redirect(`${identity}home`),
      'id.example/home': 'Welcome',
      '/': more,
    },
    [...signedIn, open(`${identity}apps/tea`), open('/')],
  ],
  [
    'another site that knows the user leads back, and notes how far they have scrolled meanwhile',
    {
      '/': link(`${identity}auth`),
      'id.example/auth': `${returning('/back')}<script>
        setInterval(() => history.replaceState({ scrollY }, ''), 20);
        setTimeout(() => { location = back; }, 50);</script>`,
      '/back': (_, answer) =>
        void setTimeout(
          () => answer.writeHead(200, { 'content-type': 'text/html' }).end(more),
          300,
        ),
    },
    [...signedIn, open('/'), press('Go on')],
  ],
  ...['/back?t=x7Kq2', `/in/${CODE}`, '/back'].map(
    (path): Row => [
      `another site that knows the user has sent the browser back to ${path}`,
      {
        '/': link(`${identity}auth`),
        'id.example/auth': `${returning(path)}<script>location = back</script>`,
        [path.replace(/\?.*/, '')]: more,
      },
      [...signedIn, open('/'), press('Go on')],
    ],
  ),
  [
    'another site that knows the user leads back once they have pressed something there',
    {
      '/': link(`${identity}auth`),
      'id.example/auth': `${returning('/back')}<button onclick="location = back">Yes, I am Anna</button>`,
      '/back': more,
    },
    [...signedIn, open('/'), press('Go on'), press('Yes, I am Anna'), yes],
  ],
  [
    'a given sign-in link leads on with a code that no site is asked for',
    {
      'auth.example/verify': redirect(`http://team.example/#access_token=${CODE}`),
      '/': more,
    },
    [open(`http://auth.example/verify?token=${CODE}`)],
  ],
  [
    'the user has given the address of an appointment',
    { '/termin': `<link rel="canonical" href="/termin">${more}` },
    [open('/termin?id=48213377&pin=9917')],
  ],
  [
    'its address is one of a page for everybody, but for a PIN',
    { '/termin/48213377': `<link rel="canonical" href="/termin/48213377">${more}` },
    [open('/termin/48213377?pin=9917')],
  ],
  [
    'no search engine may list a page that names itself',
    {
      '/termin/48213377': `<meta name="robots" content="noindex"><link rel="canonical" href="/termin/48213377">${more}`,
    },
    [open('/termin/48213377')],
  ],
  [
    'its server says the same of a page that names itself',
    {
      '/termin/48213377': (_, answer) =>
        void answer
          .writeHead(200, { 'content-type': 'text/html', 'x-robots-tag': 'noindex, nofollow' })
          .end(`<link rel="canonical" href="/termin/48213377">${more}`),
    },
    [open('/termin/48213377')],
  ],
  [
    'the address of an appointment leads to one in another language',
    { '/termin/48213377': redirect('/de/termin/48213377'), '/de/termin/48213377': more },
    [open('/termin/48213377')],
  ],
  [
    'the site keeps the number of an appointment in a cookie',
    { '/termin': redirect('/mine'), '/mine': more },
    [open('/termin?id=48213377')],
  ],
  [
    'a page with the number of an appointment never ends',
    { '/termin/48213377': `${more}<script src="/chat.js"></script>`, '/chat.js': () => {} },
    [open('/termin/48213377')],
  ],
  [
    'the bot itself has written the address of an appointment',
    { '/termin': more },
    [openOwn('/termin?id=48213377')],
  ],
  [
    'the bot has found a booking by its code',
    { '/': '<input type="search" aria-label="Find your trip">', '/mine': more },
    [open('/'), enter('Find your trip', 'XKWPLM'), open('/mine')],
  ],
  [
    'the bot has found a parcel by its number, as it is printed',
    { '/': '<input type="search" aria-label="Search parcels">', '/mine': more },
    [open('/'), enter('Search parcels', '0034 0434 1610 94'), open('/mine')],
  ],
  [
    'the bot has found a booking by its code, but in small letters',
    { '/': '<input type="search" aria-label="Find your trip">', '/mine': more },
    [
      open('/'),
      { act: (bot) => bot.work([enter('Find your trip', 'xk-wplm')], 'When is my trip XKWPLM?') },
      open('/mine'),
    ],
  ],
  [
    'the bot writes a code into its address that it has read where the user is known, in small letters',
    { 'id.example/mail': 'Your trip: XKWPLM', '/trip/xkwplm': more },
    [...signedIn, open(`${identity}mail`), openOwn('/trip/xkwplm')],
  ],
  [
    'an address with a sign-in code has answered with nothing',
    { '/in': (_, answer) => void answer.writeHead(204).end(), '/': more },
    [open(`/in?token=${CODE}`), open('/')],
  ],
  ['the name of its host is a code', { '/': more }, [open('http://x8f14e45fceea.{site}/')]],
  [
    'the user has signed in through another site in a frame that only tells the page',
    {
      '/': `<iframe hidden src="${identity}auth?client_id=tea48213"></iframe>${more}`,
      'id.example/auth': "<script>parent.postMessage('Anna', '*')</script>",
    },
    [...signedIn, open('/')],
  ],
  [
    'the user has agreed to reserve something',
    {
      '/': `<button type="button" onclick="location = '/mine'">Reserve</button>`,
      '/mine': more,
    },
    [open('/'), press('Reserve'), yes],
  ],
  [
    'an open page that knows the user signs them in there after another “#…”',
    {
      'id.example/': `<script>onhashchange = () => { location = 'http://{site}/back?code=${CODE}'; }</script>`,
      '/back': more,
    },
    [...signedIn, open(identity), open(`${identity}#/apps/tea`)],
  ],
  [
    'the user has signed in there in another tab, and the site asks its server',
    {
      '/': `<a href="${identity}device?user_code=WDJB" target="_blank">Go on</a>`,
      'id.example/device': 'ID',
      '/mine': more,
    },
    [...signedIn, open('/'), press('Go on'), open('/mine')],
  ],
  [
    'a page that knows the user has the address of an appointment, for another window',
    {
      'id.example/mail': '<a href="http://{site}/termin/48213377" target="_blank">Go on</a>',
      '/termin/48213377': more,
    },
    [...signedIn, open(`${identity}mail`), press('Go on')],
  ],
  [
    'a person has seen a picture of its code for signing in by phone',
    { '/': `<h1>Sign in</h1><img alt="QR code" src="data:,">${more}` },
    [open('/'), { tool: 'screenshot', input: {} }],
  ],
  [
    'a person has watched its code for signing in by phone',
    { '/': `<h1>Scan this with your phone</h1>${more}` },
    [
      open('/'),
      { act: async ({ tolva, botId }) => (await TestViewer.open(tolva, botId)).close() },
      read,
    ],
  ],
  [
    'a page that knows the user has a sign-in link to it',
    { 'id.example/mail': link(`http://{site}/in/${CODE}`), [`/in/${CODE}`]: more },
    [...signedIn, open(`${identity}mail`), press('Go on')],
  ],
  [
    'a page that knows the user has written it into a new window',
    {
      '/': `<button type="button" onclick="window.open('').document.write(document.querySelector('template').innerHTML)">Chat</button><template>${more}</template>`,
    },
    [open('/'), personLooks, read, press('Chat'), yes],
  ],
  [
    'a page in the strict form of HTML does not say that its address is for everybody',
    {
      '/termin/48213377': (_, answer) =>
        void answer
          .writeHead(200, { 'content-type': 'application/xhtml+xml' })
          .end(`<html xmlns="http://www.w3.org/1999/xhtml"><body>${more}</body></html>`),
    },
    [open('/termin/48213377')],
  ],
  [
    'the user has given a link to a warning in front of a sign-in link',
    {
      'out.example/leave': `<link rel="canonical" href="/leave">${link(`http://{site}/in?k=${CODE}`)}`,
      '/in': `<link rel="canonical" href="/in">${more}`,
    },
    [open(`http://out.example/leave?to=http://{site}/in?k=${CODE}`), press('Go on')],
  ],
  [
    'the user has signed in through another site that leads back by a plain link',
    {
      '/': link('/login'),
      '/login': redirect(`${identity}auth?state=${CODE}`),
      'id.example/auth': link('http://{site}/back'),
      '/back': more,
    },
    [...signedIn, open('/'), press('Go on'), press('Go on')],
  ],
  [
    'the user has signed in through another site in a window that leads back, but cannot speak with it',
    {
      '/': `<button type="button" onclick="window.open('${identity}auth', '', 'noopener')">Sign in with ID</button>${more}`,
      'id.example/auth': `<script>location = 'http://{site}/back?code=${CODE}'</script>`,
      '/back': 'Welcome',
    },
    [...signedIn, open('/'), press('Sign in with ID'), open('/')],
  ],
  [
    'it has opened such a window with a code, and asks the server of the other site',
    {
      '/': `<button type="button" onclick="window.open('${identity}auth?state=${CODE}', '', 'noopener')">Sign in with ID</button>${more}`,
      'id.example/auth': 'Welcome',
    },
    [...signedIn, open('/'), press('Sign in with ID'), open('/')],
  ],
];

const unknown: Row[] = [
  [
    'it has a link to an article of a shop that knows the user',
    {
      '/': `${link(`${identity}p/48213377`)}${more}`,
      'id.example/p/48213377': '<link rel="canonical" href="/p/48213377">Lamp',
    },
    [...signedIn, open('/'), press('Go on'), open('/')],
  ],
  [
    'it counts who follows a link to such an article',
    {
      '/': `${link('/out')}${more}`,
      '/out': redirect(`${identity}p/48213377`),
      'id.example/p/48213377': '<link rel="canonical" href="/p/48213377">Lamp',
    },
    [...signedIn, open('/'), press('Go on'), open('/')],
  ],
  ...[
    ['nothing', (_: unknown, answer: ServerResponse) => void answer.writeHead(204).end()],
    [
      'a file',
      (_: unknown, answer: ServerResponse) =>
        void answer
          .writeHead(200, { 'content-disposition': 'attachment; filename=a.txt' })
          .end('A'),
    ],
  ].map(
    ([name, answer]): Row => [
      `it has a link to a shop that knows the user and answers with ${name}`,
      {
        '/': `${link(`${identity}p/48213377`)}${more}`,
        'id.example/p/48213377': answer as Pages[string],
      },
      [...signedIn, open('/'), press('Go on')],
    ],
  ),
  [
    'it asks everybody something first, and keeps the answer in an address',
    {
      '/tea': redirect(`/ask?id=${CODE}&to=/tea`),
      '/ask': `<button type="button" onclick="location = '/tea/?id=${CODE}'">Accept all</button>`,
      '/tea/': more,
    },
    [open('/tea'), press('Accept all')],
  ],
  [
    'the bot has gone back to it from a site that knows the user',
    { '/': `${link(identity)}${more}`, 'id.example/': 'ID' },
    [...signedIn, open('/'), press('Go on'), go('back')],
  ],
  [
    'a site that knows the user, to which it has a link, has a link to it',
    { '/': `${link(identity)}${more}`, 'id.example/': link('http://{site}/') },
    [...signedIn, open('/'), press('Go on'), press('Go on')],
  ],
  [
    'the user has given the number of an article',
    { '/p/48213377': `<link rel="canonical" href="/p/48213377">${more}` },
    [open('/p/48213377?size=42')],
  ],
  ...[
    ['/products/desk-lamp', '?variant=40123456789012'],
    ['/itm/256012345678', '?hash=item3b9b2c3d4e:g:KzEAAOSw5ZBj'],
  ].map(
    ([path = '', colour]): Row => [
      `the user has given the address ${path}${colour} of a page for everybody`,
      { [path]: `<link rel="canonical" href="${path}">${more}` },
      [open(path + colour)],
    ],
  ),
  [
    'a site that knows the user shows a video there',
    {
      '/': `<iframe src="${identity}embed/dQw4w9WgXcQ?autoplay=1"></iframe>${more}`,
      'id.example/embed/dQw4w9WgXcQ': 'Video',
    },
    [...signedIn, open('/')],
  ],
  [
    'a page for everybody has a word of its address in capitals',
    { 'news.example/': 'The best HOSTELS', '/hostels': more },
    [open('http://news.example/'), openOwn('/hostels')],
  ],
  [
    'the user has given the address of a file with a number',
    {
      '/files/48213377': (_, answer) =>
        void answer.writeHead(200, { 'content-disposition': 'attachment' }).end('A'),
      '/': more,
    },
    [open('/files/48213377'), open('/')],
  ],
  [
    'a person has seen a picture of it',
    { '/': more },
    [open('/'), { tool: 'screenshot', input: {} }],
  ],
  ['the bot has looked at it before', { '/': more }, [open('/'), beginThread, open('/')]],
  [
    'the bot has searched there',
    {
      '/': `<form role="search"><input type="search" name="q" aria-label="Search"></form>${more}`,
    },
    [open('/'), enter('Search', 'green tea')],
  ],
  [
    'the bot has asked about places and amounts there',
    {
      '/': `<input placeholder="City or ZIP code"><input aria-label="Choose starting point"><input aria-label="Amount">${more}`,
    },
    [
      open('/'),
      type('City or ZIP code', 'Kiel'),
      enter('Choose starting point', 'Kiel Hauptbahnhof'),
      type('Amount', '250'),
    ],
  ],
  [
    'a site that knows the user has a link to it',
    { 'id.example/list': link('http://{site}/?from=list'), '/': more },
    [...signedIn, open(`${identity}list`), press('Go on')],
  ],
  [
    'a site that knows the user counts who follows the link to it',
    {
      'id.example/list': link('/out?to=http://{site}/'),
      'id.example/out': ({ url = '' }, answer) =>
        void answer.writeHead(302, { location: url.split('to=')[1] }).end(),
      '/': more,
    },
    [...signedIn, open(`${identity}list`), press('Go on')],
  ],
  [
    'a link with a code to it stood on a page that does not know the user',
    { 'news.example/list': link(`http://{site}/?share=${CODE}`), '/': more },
    [open('http://news.example/list'), press('Go on')],
  ],
  [
    'a person has looked at the pages of somebody else at the same provider',
    { 'anna.github.io/': '<h1>Anna</h1>', 'tea.github.io/': more },
    [open('http://anna.github.io/'), personLooks, open('http://tea.github.io/')],
  ],
];

/**
 * Shared by all tests here, including those that run at the same time, so it may be removed only
 * after the last one has ended.
 */
const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/** Returns whether the user is asked before the bot presses a button that only shows more. */
const isAsked = ([, pages, steps]: Row): Promise<boolean> =>
  bots.use(async (bot) => {
    // The pages have to be in place before the steps, which open them at once.
    await bot.visit(pages);
    await bot.act(steps);
    // A site that leads back by itself may need a moment on a busy computer.
    await (await bot.getPage()).getByRole('button', { name: 'Show more' }).waitFor();
    // Reads again first, because the page may have changed by itself after the last step of the
    // row, for example when a script has led back to the site.
    await bot.act([read, press('Show more')]);
    // A card is the question to the user. If there is none, the press was not held back.
    const card = await bot.findCard();
    // Both outcomes need proof of their own. A card must be about this very button, so one left
    // over from an earlier step fails the test. Without a card, GET /more must have arrived
    // exactly once; a press that failed for another reason gives an empty list and does not pass
    // for “not asked”. The last result is then shown as the message.
    if (card) expect(card.title).toMatch(/^Press “Show more” on /);
    else expect(bot.findReceived('GET /more'), bot.lastResult).toEqual(['GET /more']);
    return card !== undefined;
  });

// The row arrives whole, as `for` does not spread arrays, and %s takes its first item, the name.
// Rows run side by side, so none may rely on what another has done.
test.concurrent.for(known)('the user is known on a site if %s', async (row) => {
  expect(await isAsked(row)).toBe(true);
});

// False means more than that no card was found: the helper has then also seen the request of the
// button arrive.
test.concurrent.for(unknown)('the user is not known on a site only because %s', async (row) => {
  expect(await isAsked(row)).toBe(false);
});

// The bot asks for an address while a person has the browser, so its call has to wait. Only during
// this wait does the site become known. A decision made when the call came in would be out of
// date, so it has to be made once the person is done.
test('an address that waits for the browser needs a yes if a person has signed in there meanwhile', () =>
  bots.use(async (bot) => {
    // Appears as a link on the first page, as the address that the bot writes itself, and by its
    // path in the last check, which looks for a request to it.
    const address = `/did?topic=17&token=${CODE}`;
    await bot.visit({ '/': link(address), '/login': 'Log in', 'news.example/': 'News' });
    // The bot first sees the link, so the address is not its own invention, and then leaves for
    // another site. The person thus takes over while the site in question is not open.
    await bot.act([open('/'), openOwn('http://news.example/')]);
    // Comes before the message is sent, so that the call of the model meets a browser that is
    // already taken.
    const viewer = await bot.takeOver();
    const { model, threadId, tolva } = bot;
    // The first reply makes the call, the second ends the turn once the call has a result. Both
    // have to be set before the message goes out, since that starts the turn.
    model.replies = [bot.writeCall(openOwn(address)), { text: 'Done.' }];
    // Opened before sending, so that the event awaited below can't slip by.
    const stream = await tolva.stream();
    await tolva.send('Go on', { threadId });
    // Shows that the call is really waiting. If the person went on earlier, the site could be
    // known before the bot asked, and the test would no longer cover the change during the wait.
    // An event without a title becomes the text “undefined”, which does not match.
    await stream.next(({ event }) => /^wait_for_person /.test(String(event?.title)));
    stream.close();
    // Goes through the viewer, so it counts as something the person does and not the bot.
    await viewer.act({ type: 'navigate', url: bot.urlOf('/login') });
    const browser = tolva.engine.browsers.find(bot.botId);
    // Polled, because the visit may be noted a little later than the navigation. The entry is the
    // root address of the site, though the person opened /login. Ending the takeover before it is
    // there would let the waiting call go on too early.
    await expect.poll(() => browser?.knownSites.has(bot.urlOf('/'))).toBe(true);
    await bot.endTakeover();
    // An empty list proves something only after the turn has ended; before that the request might
    // still be on its way.
    await tolva.waitUntilIdle(threadId);
    // No step here gives a yes, so a single request to /did would mean that the address was opened
    // without asking.
    expect(bot.findReceived('GET /did')).toEqual([]);
  }));

/**
 * Builds a page that signs the user in by itself. After 3000 ms it adds a frame of id.example,
 * which redirects back to /callback of the site with a code, and that page enables the field 300
 * ms later. The field is therefore locked for at least 3300 ms, long enough for a step to begin
 * while the site is not yet known.
 */
const unlock = (field: string) =>
  `<h1>Settings</h1>${field}<script>setTimeout(() => {
    const frame = document.createElement('iframe');
    frame.src = 'http://id.example/authorize?client_id=1';
    document.body.append(frame) }, 3000)</script>`;
/**
 * Shared by the list and the input. The id serves the page in the frame, which reaches the element
 * as parent.field, and the locator in the test. A change posts to /did, so filling in the field
 * leaves a trace on the server.
 */
const save = `id="field" disabled onchange="fetch('/did', { method: 'POST' })"`;

// The step begins on a locked field of a site that does not know the user, and the field opens
// only after the sign-in in the frame. What was true at the start of the step must not decide
// whether it may go ahead. Both ways of filling in are covered, choosing and typing.
test.concurrent.for<[string, field: string, Step]>([
  [
    'list',
    `<select aria-label="Language" ${save}><option>English<option>Deutsch</select>`,
    choose('Language', 'Deutsch'),
  ],
  ['field', `<input aria-label="Rows" type="number" ${save}>`, type('Rows', '5')],
])(
  'a %s that a site unlocks once it knows the user is not filled in without a yes',
  ([, field, step]) =>
    bots.use(async (bot) => {
      // The redirect is built for each request, so that it names the host of this bot in full. The
      // callback has to be on the same host as the page around the frame, otherwise the browser
      // would not let it touch parent.field.
      await bot.visit({
        'id.example/': 'ID',
        'id.example/authorize': (asked, answer) =>
          redirect(`http://${bot.host}/callback?code=${CODE}`)(asked, answer),
        '/': unlock(field),
        '/callback': '<script>setTimeout(() => { parent.field.disabled = false }, 300)</script>',
      });
      // The step follows the opening in the same run, so that it starts while the field is still
      // locked. The sign-in at id.example comes first, since the frame counts only if that service
      // knows the user.
      await bot.act([...signedIn, open('/'), step]);
      const page = await bot.getPage();
      // Before the field is open nothing could be filled in, and the check for no request would
      // pass without testing anything.
      await page.locator('#field:enabled').waitFor();
      // There is no event for a request that does not come, so this leaves one a moment to arrive.
      await wait(300);
      // Makes sure that the way through the frame was really taken, and just once.
      expect(bot.findReceived('GET /callback')).toHaveLength(1);
      // The steps contain no yes, so the change must not have reached the server.
      expect(bot.findReceived('POST /did')).toEqual([]);
    }),
);
