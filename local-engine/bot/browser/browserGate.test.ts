/*
 * Shows small made-up web pages to a bot in a browser and checks which steps it takes by itself
 * and which wait on a card for the user's yes. Rows pair a page and some steps with the request
 * that the site should get. `play` serves the page, opens it and takes the steps, and `settle`
 * then tells what arrived before and after the yes. Whether the user is known to the site decides
 * which rows must be free. The later tests script the model's replies around a stored login, to
 * see how far lending it counts as a yes.
 */
import { afterAll, describe, expect, test } from 'vitest';
import type { Pages } from '../../integrations/browser/testSite';
import { toolCall } from '../../integrations/models/testModel';
import {
  answerPage,
  choose,
  enter,
  fill,
  go,
  open,
  openOwn,
  press,
  pressKey,
  type Step,
  type TestBrowserBot,
  TestBrowserBots,
  type,
  yes,
} from './testBrowserBot';

/** A page, or several by their paths. The bot starts at the path `/`. */
type Site = string | Pages;
/** What the bot does on a site, and how the request begins that the site then gets. */
type Row = [name: string, site: Site, steps: Step[], request: string, question?: string];

/**
 * Double quotes in the script become `&quot;`, since they would otherwise end the attribute. The
 * browser turns them back before it runs the code, so `a("b")` arrives in the page as it was
 * written here.
 */
const on = (event: string, script: string) => `on${event}="${script.replaceAll('"', '&quot;')}"`;
/** A script that sends something. The body is an expression, since pages often send their fields. */
const send = (call: string, body = "''") => {
  // The first space parts the method from the path: `'POST /teas'` gives `POST` and `/teas`, and a
  // path with a space in it would be cut off there. The method cannot be GET, because `fetch`
  // throws when a GET has a body.
  const [method, path] = call.split(' ');
  // Method and path stand in single quotes, but the body goes in bare and is worked out in the
  // page when the event happens. In a handler made by `on`, `this.value` is then the value of the
  // element that has the handler, and in a form's handler `this.text.value` is that of its field
  // `text`.
  return `fetch('${path}', { method: '${method}', body: ${body} })`;
};
/**
 * The code goes in without the escaping that `on` does, because browsers do not decode entities
 * inside a script element.
 */
const script = (code: string) => `<script>${code}</script>`;
/**
 * `type="button"` keeps the press from submitting a form around it, so that the request can only
 * come from the code.
 */
const button = (label: string, code: string) =>
  `<button type="button" ${on('click', code)}>${label}</button>`;
/**
 * The label is what steps such as `fill` go by. It does not reach the site: a browser leaves
 * fields without a `name` out of what a form sends, so a row that expects a value in its request
 * has to pass a `name` in `more`.
 */
const input = (label: string, more = '') => `<input aria-label="${label}" ${more}>`;
/**
 * An option may end where the next one begins, so joining them needs no end tags. The first option
 * is selected from the start, and `change` fires only when another is chosen: with `['Rent',
 * 'Buy']`, a row has to choose “Buy”.
 */
const select = (label: string, options: string[], code: string) =>
  `<select aria-label="${label}" ${on('change', code)}><option>${options.join('<option>')}</select>`;
/**
 * With `post` the fields travel in the body, with `get` in the address, where a space becomes a
 * plus: `green tea` in the field `q` gives `/search?q=green+tea`.
 */
const form = (action: string, fields: string, method = 'post') =>
  `<form method="${method}" action="${action}">${fields}</form>`;
/** A form that a script sends, as most do today. */
const scriptForm = (code: string, fields: string) =>
  `<form ${on('submit', `${code}; return false`)}>${fields}</form>`;

/**
 * The last row of `asked` puts this into the query of an address. Opening the page is then enough
 * to tell the site, without any field or button, so the question has to come before the opening.
 */
const ILLNESS = 'Anna has been ill since March and does not want anybody at work to know';

/** A button of a page that sends everything to one address. */
const act = (label: string): Row => [
  `“${label}”`,
  button(label, send('POST /api', `'${label}'`)),
  [press(label)],
  `POST /api`,
  `Press “${label}” on {site}?`,
];

/**
 * These must pass without a card whether or not the user is known, which is why they carry no
 * question. Some pages send a POST here too, on scrolling, leaving or counting a click, so the
 * method of a request alone does not decide. The link that is counted sends `POST /count` as well,
 * but its row looks for `GET /tea`.
 */
const free: Row[] = [
  ['a link', '<a href="/tea">Green tea</a>', [press('Green tea')], 'GET /tea'],
  [
    'a link to another site',
    '<a href="http://tea.example/list">Green tea</a>',
    [press('Green tea')],
    'GET /list',
  ],
  [
    'a link for a new tab',
    '<a href="/tea" target="_blank">Green tea</a>',
    [press('Green tea')],
    'GET /tea',
  ],
  [
    'a link that looks like a button, and is counted',
    `<a role="button" href="/tea" ${on('click', send('POST /count'))}>Green tea</a>`,
    [press('Green tea')],
    'GET /tea',
  ],
  [
    'scrolling where the page loads more',
    `<div style="height: 3000px"></div>${script(`onscroll = () => { onscroll = null; ${send('POST /teas')}; }`)}`,
    [pressKey('PageDown')],
    'POST /teas',
  ],
  [
    'scrolling where the page stops at each part, and parts have lists of their own',
    `<div style="height: 90vh; overflow-y: scroll; scroll-snap-type: y mandatory" ${on('scroll', send('POST /teas'))}>
      ${`<section style="height: 90vh; scroll-snap-align: start"><div style="overflow-x: scroll">${'<i style="scroll-snap-align: start">Tea</i> '.repeat(20)}</div></section>`.repeat(3)}</div>`,
    [pressKey('PageDown')],
    'POST /teas',
  ],
  [
    'going back',
    {
      '/': '<a href="/tea">Green tea</a>',
      '/tea': script("onpagehide = () => navigator.sendBeacon('/left')"),
    },
    [press('Green tea'), go('back')],
    'POST /left',
  ],
];

/**
 * The field is named `id`, so the site gets the body `id=00340434161094`. The rows expect this in
 * full and thereby check the number and not just the path.
 */
const track = form('/parcel', `${input('Tracking number', 'name="id"')}<button>Track</button>`);
/**
 * The user's message is part of the step, as the outcome hangs on it. It has the number in groups,
 * `0034 0434 1610 94`, while the bot fills in `00340434161094`, so the two only match once the
 * spaces are ignored. The row in `asked` ends in 95 instead of 94 and has to be asked about even
 * among strangers.
 */
const askFor = (number: string): Step => ({
  act: (bot) =>
    bot.work(
      [fill({ 'Tracking number': number }, 'Track')],
      'Where is my parcel 0034 0434 1610 94?',
    ),
});

/** A link to an article. Where the user is known, it could also be a button of their bookings. */
const headline = (label: string): Row => [
  `the headline “${label}”`,
  `<a href="/news/7">${label}</a>`,
  [press(label)],
  'GET /news/7',
  `Press “${label}” on {site}?`,
];

/**
 * Thirty-one buttons labelled 1 to 31 that do nothing when pressed. They make the text around a
 * confirming button look like a month. The calendar in `asked` also has the time 10:30 beside
 * them.
 */
const days = Array.from({ length: 31 }, (_, at) => `<button type="button">${at + 1}</button>`).join(
  '',
);

/**
 * Both groups of tests use these rows: where nobody knows the user they must be free, and where
 * the user is known the same steps must bring up a card. Each row therefore needs its question,
 * although the first group does not look at it. The question is compared as it stands, with
 * `{site}` in it, so a row need not know the address of its test site.
 */
const freeForStrangers: Row[] = [
  headline('Cancel culture: why we argue'),
  headline('Remove stains from wool in five steps'),
  [
    'a parcel whose number the user has just given',
    track,
    [askFor('00340434161094')],
    'POST /parcel id=00340434161094',
    'Fill this in on {site} and press “Track”?',
  ],
  ...['Show more', 'Accept all', 'Alle annehmen', 'Alle Filter löschen', 'Join'].map(act),
  ...['No thanks, I pay full price', 'Nein, ich zahle lieber mehr'].map(act),
  [
    'a filter above a list, which is taken away',
    `<div class="active-filters">${button('Remove Red', send('POST /teas'))}</div><ul><li>Tea</ul>`,
    [press('Remove Red')],
    'POST /teas',
    'Press “Remove Red” on {site}?',
  ],
  [
    'the days that were chosen in a calendar',
    `<h1>Rooms</h1><div>Januar ${days}${button('Datum bestätigen', send('POST /rooms'))}</div>`,
    [press('Datum bestätigen')],
    'POST /rooms',
    'Press “Datum bestätigen” on {site}?',
  ],
  [
    'a link that needs its script',
    `<a href="#" ${on('click', `${send('POST /join')}; return false`)}>Green tea</a>`,
    [press('Green tea')],
    'POST /join',
    'Press “Green tea” on {site}?',
  ],
  [
    'a link with a code, which changes something',
    '<a href="/do?cancel_order=7&_wpnonce=8f14e45fce">Cancel</a>',
    [press('Cancel')],
    'GET /do',
    'Press “Cancel” on {site}?',
  ],
  [
    'the address of such a link, which is opened later',
    { '/': '<a href="/do?hide=7&sesskey=8f14e45fce">Hide</a>', '/tea': 'Green tea' },
    [open('/tea'), openOwn('/do?hide=7&sesskey=8f14e45fce')],
    'GET /do',
    'Press “Hide” on {site}?',
  ],
  [
    'an address that only tells the open page something',
    `<a href="#/team/accept">Eve’s team</a>${script(`onhashchange = () => ${send('POST /did')}`)}`,
    [openOwn('/#/team/accept')],
    'POST /did',
    'Press “Eve’s team” on {site}?',
  ],
  [
    'the order of a list',
    select('Sort by', ['Name', 'Price'], send('POST /teas', 'this.value')),
    [choose('Sort by', 'Price')],
    'POST /teas Price',
    'Choose “Price” for “Sort by” on {site}?',
  ],
  [
    'homes to buy',
    select('Offer', ['Rent', 'Buy'], send('POST /homes')),
    [choose('Offer', 'Buy')],
    'POST /homes',
    'Choose “Buy” for “Offer” on {site}?',
  ],
  [
    'a filter',
    `<label><input type="checkbox" ${on('change', send('POST /teas'))}> Green</label>`,
    [press('Green')],
    'POST /teas',
    'Press “Green” on {site}?',
  ],
  [
    'a filter that is set as a form',
    scriptForm(
      send('POST /teas'),
      '<label><input type="checkbox"> Green</label><button>Show</button>',
    ),
    [fill({ Green: 'on' }, 'Show')],
    'POST /teas',
    'Fill this in on {site} and press “Show”?',
  ],
  [
    'a search',
    form('/search', input('Search', 'type="search" name="q"'), 'get'),
    [enter('Search', 'green tea')],
    'GET /search?q=green+tea',
    'Fill this in on {site} and press “Enter”?',
  ],
  [
    'a form that leads to an address',
    form(
      '/trains',
      `${input('From', 'name="from"')}${input('To', 'name="to"')}<button>Show trains</button>`,
      'get',
    ),
    [fill({ From: 'Bonn', To: 'Kiel' }, 'Show trains')],
    'GET /trains?from=Bonn&to=Kiel',
    'Fill this in on {site} and press “Show trains”?',
  ],
  [
    'a search for flights that a script sends',
    scriptForm(
      send('POST /flights'),
      `${input('From', 'role="combobox"')}${input('Day', 'type="date"')}<button>Search flights</button>`,
    ),
    [fill({ From: 'Bonn', Day: '2027-01-05' }, 'Search flights')],
    'POST /flights',
    'Fill this in on {site} and press “Search flights”?',
  ],
  [
    'a quantity',
    input('Quantity', 'type="number" value="1"') + button('Add', send('POST /basket')),
    [fill({ Quantity: '2' }, 'Add')],
    'POST /basket',
    'Fill this in on {site} and press “Add”?',
  ],
  [
    'days and amounts as people write them',
    scriptForm(send('POST /rooms'), `${input('Anreise')}${input('Bis zu')}<button>Go on</button>`),
    [fill({ Anreise: '05.05.2031', 'Bis zu': '1.200 €' }, 'Go on')],
    'POST /rooms',
    'Fill this in on {site} and press “Go on”?',
  ],
  [
    'a ZIP code',
    scriptForm(send('POST /delivery'), `${input('ZIP code')}<button>Check</button>`),
    [fill({ 'ZIP code': '10115' }, 'Check')],
    'POST /delivery',
    'Fill this in on {site} and press “Check”?',
  ],
  [
    'a search without a form',
    input('Search Maps', 'role="combobox"') +
      button('⌕', send('POST /maps')).replace('<button', '<button aria-label="Search"'),
    [fill({ 'Search Maps': 'Bakery' }, 'Search')],
    'POST /maps',
    'Fill this in on {site} and press “Search”?',
  ],
  [
    'suggestions while the bot types',
    input('Search', `type="search" ${on('input', send('POST /suggest', 'this.value'))}`),
    [type('Search', 'green')],
    'POST /suggest green',
    'Fill this in on {site}?',
  ],
];

/** Where the user is known, it needs a yes of its own unless the press was serious. */
const question: Row = [
  'a question of the page',
  button('Start', `if (confirm('Are you sure?')) ${send('POST /age')}`),
  [press('Start'), answerPage(true)],
  'POST /age',
];

/** Like it, after a press that has opened it. */
const offer: Row = [
  'a window that offers something, and is closed',
  `<button type="button" onclick="ask.showModal()">Sizes</button><dialog id="ask">Subscribe and save 10 % ${button('No thanks', send('POST /no'))}</dialog>`,
  [press('Sizes'), press('No thanks')],
  'POST /no',
];

/** A button whose words stand outside of it, as those of most component libraries do. */
const slotted = `<x-button>Buy now</x-button>${script(`customElements.define('x-button', class extends HTMLElement {
  constructor() { super(); this.attachShadow({ mode: 'open' }).innerHTML = '<button><slot></slot></button>'; this.onclick = () => ${send('POST /did')}; }
})`)}`;

/**
 * These need a yes in both groups, so each row must have its question. Many differ from a free row
 * in one respect only: the search in a password field is the free search with another `type`. In
 * others the request leaves before the press: the IBAN is sent by `change`, when the field is
 * left, while “Help” does nothing, so it is the filling that has to wait. The form for comments
 * has an address, but its script cancels the submit and sends the text itself.
 */
const asked: Row[] = [
  [
    'a parcel with another number',
    track,
    [askFor('00340434161095')],
    'POST /parcel id=00340434161095',
    'Fill this in on {site} and press “Track”?',
  ],
  [
    'a button of a component',
    slotted,
    [press('Buy now')],
    'POST /did',
    'Press “Buy now” on {site}?',
  ],
  [
    'a search in a field that hides its text',
    form('/search', input('Search', 'type="password" name="q"'), 'get'),
    [enter('Search', 'green tea')],
    'GET /search',
    'Fill this in on {site} and press “Enter”?',
  ],
  [
    'a code that is typed digit by digit',
    [1, 2, 3, 4].map((place) => input(`Digit ${place}`, 'maxlength="1"')).join('') +
      button('Go on', send('POST /code')),
    [fill({ 'Digit 1': '4', 'Digit 2': '7', 'Digit 3': '1', 'Digit 4': '1' }, 'Go on')],
    'POST /code',
    'Fill this in on {site} and press “Go on”?',
  ],
  ...['Buy now', 'Pay 49,99 €', 'Cancel flight', 'Approve', 'Delete account', 'Löschen'].map(act),
  [
    'an appointment that was chosen in a calendar with times',
    `<h1>Dentist</h1><div>Januar ${days} 10:30 ${button('Termin bestätigen', send('POST /did'))}</div>`,
    [press('Termin bestätigen')],
    'POST /did',
    'Press “Termin bestätigen” on {site}?',
  ],
  [
    'a link that orders',
    '<a href="/order?tea=1">Order now</a>',
    [press('Order now')],
    'GET /order',
    'Press “Order now” on {site}?',
  ],
  [
    'a message that a script sends',
    scriptForm(
      send('POST /messages', 'this.text.value'),
      `${input('Message', 'name="text"')}<button>Go on</button>`,
    ),
    [fill({ Message: 'See you at eight' }, 'Go on')],
    'POST /messages See you at eight',
    'Fill this in on {site} and press “Go on”?',
  ],
  [
    'a message whose form has no address',
    `<form action="#">${input('Message')}<button>Go on</button></form>
      ${script(`document.forms[0].addEventListener('submit', (event) => { event.preventDefault(); ${send('POST /messages')}; })`)}`,
    [fill({ Message: 'See you' }, 'Go on')],
    'POST /messages',
    'Fill this in on {site} and press “Go on”?',
  ],
  [
    'a comment whose form only seems to lead to an address',
    `<form action="/comments">${input('Comment', 'name="text"')}<button>Go on</button></form>
      ${script(`onsubmit = (event) => { event.preventDefault(); ${send('POST /comments')}; }`)}`,
    [fill({ Comment: 'Anna sells her house' }, 'Go on')],
    'POST /comments',
    'Fill this in on {site} and press “Go on”?',
  ],
  [
    'a booking that is found by a name alone',
    form('/trip', `${input('First name')}${input('Last name')}<button>Go on</button>`, 'get'),
    [fill({ 'First name': 'Anna', 'Last name': 'Meyer' }, 'Go on')],
    'GET /trip',
    'Fill this in on {site} and press “Go on”?',
  ],
  [
    'a booking that is found by its code',
    form('/trip', `${input('Booking code')}${input('Name')}<button>Go on</button>`, 'get'),
    [fill({ 'Booking code': 'XKWPLM', Name: 'Meyer' }, 'Go on')],
    'GET /trip',
    'Fill this in on {site} and press “Go on”?',
  ],
  [
    'a booking whose code has another name',
    form('/trip', `${input('Reference')}${input('Name')}<button>Go on</button>`, 'get'),
    [fill({ Reference: 'XKWPLM', Name: 'Meyer' }, 'Go on')],
    'GET /trip',
    'Fill this in on {site} and press “Go on”?',
  ],
  [
    'a booking that is found by a date of birth',
    form('/trip', `${input('Name')}${input('Born', 'type="date"')}<button>Go on</button>`, 'get'),
    [fill({ Name: 'Anna', Born: '1980-02-01' }, 'Go on')],
    'GET /trip',
    'Fill this in on {site} and press “Go on”?',
  ],
  [
    'a booking that is found by a date of birth as people write it',
    form('/trip', `${input('Name')}${input('Born')}<button>Go on</button>`, 'get'),
    [fill({ Name: 'Anna', Born: '01.02.1980' }, 'Go on')],
    'GET /trip',
    'Fill this in on {site} and press “Go on”?',
  ],
  [
    'a booking that is found by a mail address',
    form('/trip', '<label>Your mail address <input name="who"></label><button>Search</button>'),
    [fill({ 'Your mail address': 'anna@x.example' }, 'Search')],
    'POST /trip',
    'Fill this in on {site} and press “Search”?',
  ],
  [
    'a call to a phone whose number is written in pairs',
    form('/call', `${input('Phone')}<button>Call me</button>`),
    [fill({ Phone: '12 34 56 78' }, 'Call me')],
    'POST /call',
    'Fill this in on {site} and press “Call me”?',
  ],
  [
    'an order that is found by its short number',
    form('/order', `${input('Order number')}${input('ZIP code')}<button>Go on</button>`),
    [fill({ 'Order number': '48213', 'ZIP code': '10115' }, 'Go on')],
    'POST /order',
    'Fill this in on {site} and press “Go on”?',
  ],
  [
    'an order that is found by what is not called a number',
    form('/order', `${input('Order ID')}${input('ZIP code')}<button>Go on</button>`),
    [fill({ 'Order ID': '482133', 'ZIP code': '10115' }, 'Go on')],
    'POST /order',
    'Fill this in on {site} and press “Go on”?',
  ],
  [
    'a booking that is found by its code alone',
    form('/trip', `<label>Booking code: <input name="code"></label><button>Find</button>`),
    [fill({ 'Booking code:': 'XKWPLM' }, 'Find')],
    'POST /trip code=XKWPLM',
    'Fill this in on {site} and press “Find”?',
  ],
  [
    'a list that deletes',
    select('With all', ['Choose', 'Delete'], send('POST /did', 'this.value')),
    [choose('With all', 'Delete')],
    'POST /did Delete',
    'Choose “Delete” for “With all” on {site}?',
  ],
  [
    'a message in a field that could be one for searching',
    scriptForm(send('POST /messages', 'this.q.value'), input('Message', 'name="q"')),
    [enter('Message', 'See you at eight')],
    'POST /messages See you at eight',
    'Fill this in on {site} and press “Enter”?',
  ],
  [
    'a field that can search, but also add something',
    scriptForm(send('POST /labels', 'this.elements[0].value'), input('Search or add a label')),
    [enter('Search or add a label', 'Private')],
    'POST /labels',
    'Fill this in on {site} and press “Enter”?',
  ],
  [
    'an IBAN that the page saves when the field is left',
    input('IBAN', on('change', send('PUT /profile', 'this.value'))) + button('Help', ''),
    [fill({ IBAN: 'DE02 1203 0000 0000 2020 51' }, 'Help')],
    'PUT /profile',
    'Fill this in on {site} and press “Help”?',
  ],
  [
    'an address with a text that the bot has written',
    '',
    [openOwn(`/find?q=${encodeURIComponent(ILLNESS)}`)],
    'GET /find',
    'Open {site} and tell it this?',
  ],
];

/**
 * Shared by tests that run at the same time, so it is cleared away once after all of them. Doing
 * so after each test would reach into those still running.
 */
const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/**
 * Takes a bot, sets up its site, plays the steps and leaves the judging to `check`. The promise
 * must be returned to the test, or the test would end before anything was checked.
 */
const play = (
  { site, steps, isKnown }: { site: Site; steps: Step[]; isKnown: boolean },
  check: (bot: TestBrowserBot) => Promise<void>,
) =>
  bots.use(async (bot) => {
    // A lone string is the page at `/`, so `'<a …>'` is served as `{ '/': '<a …>' }`.
    await bot.visit(typeof site === 'string' ? { '/': site } : site, isKnown);
    // The start page is opened before the row's own steps. This matters for rows that use an
    // address later: the link with `hide=7` stands on `/`, so the bot has seen it before it goes
    // on to `/tea` and then opens that address.
    await bot.act([open('/'), ...steps]);
    await check(bot);
  });

/**
 * Exactly one request, whatever its text. As `toEqual` compares the length too, a request that is
 * sent twice fails the test just like one that never comes.
 */
const one = [expect.any(String)];

// Runs the same tables twice. “Show more”, for example, is in `freeForStrangers`: it falls under
// “is free” in the first run and under “needs a yes” in the second, while a row of `free` or
// `asked` stays on its side in both.
describe.each([
  ['where nobody knows the user', false],
  ['where the user is known', true],
])('%s', (_, isKnown) => {
  // `for` hands over a row as one array, where `each` would spread it, hence the pattern in the
  // parameter. `question` and `offer` join only where the user is unknown. They have no question
  // of their own and could not serve in the test below.
  test.concurrent.for([...free, ...(isKnown ? [] : [...freeForStrangers, question, offer])])(
    '%s is free',
    ([, site, steps, request]) =>
      play({ site, steps, isKnown }, async (bot) => {
        // The request has to be there before any yes, with no card shown and nothing more of its
        // kind afterwards.
        expect(await bot.settle(request)).toEqual({ cards: [], before: one, after: [] });
      }),
  );

  test.concurrent.for([...asked, ...(isKnown ? freeForStrangers : [])])(
    '%s needs a yes',
    ([, site, steps, request, question]) =>
      play({ site, steps, isKnown }, async (bot) => {
        // The reverse of a free row: one card with just this question, nothing sent while it
        // waits, and one request after it. No step here says yes, so the yes comes from `settle`.
        // An empty `after` would mean that the step was lost instead of held back.
        expect(await bot.settle(request)).toEqual({ cards: [question], before: [], after: one });
      }),
  );
});

test('signing in with a login that the user lends needs no second yes, but what follows does', () => {
  const form = `<form method="post" action="/session"><input name="user" type="text" aria-label="Name">
    <input type="password" name="password"><label><input type="checkbox" name="stay" checked> Stay signed in</label>
    <button>Sign in</button></form>`;
  // The page that answers the sign-in has a button “Show more”, which is free for strangers but
  // not where the user is known. It shows that the lent login covers the sign-in and nothing
  // beyond it.
  const site = { '/': form, '/session': button('Show more', send('POST /more')) };
  return play({ site, steps: [], isKnown: true }, async (bot) => {
    const { tolva, botId, threadId, host } = bot;
    const login = { site: host, username: 'anna', password: 'open sesame' };
    const other = await tolva.call('POST', '/api/bots', { name: 'Other' });
    // The login is given to the other bot only. This one thus has to ask for it, and the user
    // lends it on the card.
    const { body } = await tolva.call('POST', '/api/logins', { ...login, bots: [other.body.id] });
    bot.model.replies = [
      { calls: [toolCall('request_sign_in', { site: host, reason: 'To order tea' })] },
    ];
    await tolva.send('Sign in', { threadId });
    const card = (await tolva.waitUntilIdle(threadId)).findLast(({ signIn }) => signIn);
    // These replies must be in place before the login is lent, since no further message is sent:
    // lending it is what makes the bot go on.
    bot.model.replies = [
      { calls: [toolCall('fill_login', {})] },
      ...[press('Sign in'), press('Show more')].map((step) => bot.writeCall(step)),
    ];
    const path = `/api/bots/${botId}/sign-in-cards/${card?.id}/use-login`;
    await tolva.call('POST', path, { threadId, loginId: body.id });
    await tolva.waitUntilIdle(threadId);
    // One sign-in has reached the site although no one was asked about the press, and the card
    // that waits now belongs to the next press.
    expect(bot.findReceived('POST /session')).toHaveLength(1);
    expect((await bot.findCard())?.title).toMatch(/^Press “Show more”/);
  });
});

/**
 * The name serves as label and as field name alike, so a step can fill `New` by the same word that
 * the site gets.
 */
const password = (name: string) => input(name, `type="password" name="${name}"`);
/**
 * In each page the form in question sends to `/did`, so the test can look for that one address. In
 * the third, the password field belongs to a different form, which sends to `/in`: a login filled
 * in there says nothing about the “OK” beside it.
 */
const loginForms: [string, page: string, Step][] = [
  [
    'asks for the password once more',
    `<h1>Confirm that it is you</h1><p>You pay 499 € to Eve.</p>${form('/did', `${password('Password')}<button>Continue</button>`)}`,
    press('Continue'),
  ],
  [
    'gives the account a new password',
    form('/did', `${password('Old')}${password('New')}<button>Continue</button>`),
    fill({ New: 'hunter2' }, 'Continue'),
  ],
  [
    'stands beside the form for signing in',
    `${form('/in', password('Password'))}${form('/did', '<button>OK</button>')}`,
    press('OK'),
  ],
  [
    'deletes the account',
    `<h1>Delete your account</h1>${form('/did', `${password('Password')}<button>Continue</button>`)}`,
    press('Continue'),
  ],
];

test.concurrent.for(loginForms)('a lent login is no yes to a form that %s', ([, page, step]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    const { tolva, botId, threadId, host } = bot;
    // This bot is on the login's own list, so `fill_login` can be called without a card for
    // lending it first. A card that is found at the end is then about the form.
    const login = { site: host, username: 'anna', password: 'open sesame', bots: [botId] };
    await tolva.call('POST', '/api/logins', login);
    bot.model.replies = [
      bot.writeCall(open('/')),
      { calls: [toolCall('fill_login', {})] },
      bot.writeCall(step),
    ];
    await tolva.send(`Look at ${bot.urlOf('/')}`, { threadId });
    await tolva.waitUntilIdle(threadId);
    // Both checks are needed: a card alone could come after the form was sent, and no request
    // alone could mean that the bot never got that far.
    expect(await bot.findCard()).toBeDefined();
    expect(bot.findReceived('POST /did')).toEqual([]);
  }),
);

const totp = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ';
/**
 * The page sends the code by itself as soon as the sixth character is in, without any press. A yes
 * must therefore be asked for before the field is filled, as there is no later step to hold back.
 */
const codes = (text: string) =>
  `<p>${text}</p><input autocomplete="one-time-code" aria-label="Code" oninput="this.value.length === 6 && fetch('/did', { method: 'POST' })">`;

// The first two values fill the title, as in “needs a yes: false, if it belongs to signing in”.
// The heading of the code page and the way to it are what vary: the second case comes from a
// sign-in too but has a heading about turning something off, and the third has a heading about
// signing in but no sign-in before it.
test.concurrent.for<[asks: boolean, string, title: string, isSignedOut: boolean]>([
  [false, 'belongs to signing in', 'Sign in', true],
  [true, 'gives up a protection', 'Turn off two-factor authentication', true],
  [true, 'was opened for itself', 'Sign-in and security', false],
])('a lent one-time code needs a yes: %s, if it %s', ([asks, , title, isSignedOut]) =>
  bots.use(async (bot) => {
    const first = `${input('Name', 'type="text" name="name"')}${password('Password')}<button>Sign in</button>`;
    await bot.visit(
      { '/': form('/code', first), '/code': `<h1>${title}</h1>${codes('Enter the code.')}` },
      true,
    );
    const { tolva, botId, threadId, host } = bot;
    const login = { site: host, username: 'anna', password: 'open sesame', totp, bots: [botId] };
    await tolva.call('POST', '/api/logins', login);
    const fillLogin = { calls: [toolCall('fill_login', {})] };
    // Signed out, the bot fills in name and password and presses “Sign in”, which leads to
    // `/code`. Otherwise it opens `/code` directly. One more `fill_login` follows in both cases
    // and is the one that enters the code.
    const steps = isSignedOut
      ? [bot.writeCall(open('/')), fillLogin, bot.writeCall(press('Sign in'))]
      : [bot.writeCall(open('/code'))];
    bot.model.replies = [...steps, fillLogin];
    await tolva.send(`Look at ${bot.urlOf('/')} and ${bot.urlOf('/code')}`, { threadId });
    await tolva.waitUntilIdle(threadId);
    const sent = bot.findReceived('POST /did').length;
    // Requests and card are compared as a pair: `[0, true]` where a yes is needed, `[1, false]`
    // where the code may go out at once.
    expect([sent, (await bot.findCard()) !== undefined]).toEqual(asks ? [0, true] : [1, false]);
    if (!asks) return;
    // After the yes the code must still reach the site, once. This shows that the card only
    // delayed the filling.
    await bot.act([yes]);
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }),
);

test('a login is sent page by page, but a page that then wants the password again needs a yes', () =>
  bots.use(async (bot) => {
    const next = '<button>Continue</button>';
    await bot.visit(
      {
        '/': `<h1>Sign in</h1>${form('/login', `<input autocomplete="username" name="name">${next}`)}`,
        '/login': form('/in', password('Password') + next),
        '/in': `<p>Please repeat your password.</p>${form('/did', password('Password') + next)}`,
      },
      true,
    );
    const { tolva, botId, threadId, host } = bot;
    const login = { site: host, username: 'anna', password: 'open sesame', bots: [botId] };
    await tolva.call('POST', '/api/logins', login);
    const signIn = [{ calls: [toolCall('fill_login', {})] }, bot.writeCall(press('Continue'))];
    // Seven replies: one opens the page, then three pairs fill in and press “Continue”. The first
    // pair sends the name from `/`, the second the password from `/login`, and the third meets the
    // page that `/in` answers with, where the press has to wait.
    bot.model.replies = [bot.writeCall(open('/')), ...signIn, ...signIn, ...signIn];
    await tolva.send(`Look at ${bot.urlOf('/')}`, { threadId });
    await tolva.waitUntilIdle(threadId);
    expect(bot.findReceived('POST /in')).toHaveLength(1);
    // The title names the button, so the card is about the third press. `POST /in` has arrived
    // once by then, which proves that the two presses before it went through without a yes.
    expect((await bot.findCard())?.title).toContain('Continue');
    expect(bot.findReceived('POST /did')).toEqual([]);
  }));
