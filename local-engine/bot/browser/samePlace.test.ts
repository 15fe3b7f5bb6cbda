/*
 * Checks which changes of a page between a card and its yes make the yes void, and which do not. A
 * case opens a page, presses something so that a card asks, changes the page, and then answers. In
 * the first table nothing may reach `/did`, while in the `changes` table one request must. The
 * tests between them change what the server sends, fill a basket from elsewhere, or load the page
 * again. Steps with their own `act` mix the steps of the bot with code in the page, a person's
 * click, a sleeping browser or a later time.
 */
import { afterAll, expect, test } from 'vitest';
import {
  fill,
  go,
  no,
  open,
  press,
  read,
  received,
  type Step,
  type TestBrowserBot,
  TestBrowserBots,
  type,
  yes,
} from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/** Tells the site what the entry or the page is about when the button is pressed. */
const tell = "fetch('/did', { method: 'POST', body: document.querySelector('b').textContent })";
/**
 * Sends all visible text, for pages where the change lies outside a `b` or where there is none. On
 * the page with the expenses `tell` would find no `b` and throw before its request, so the case
 * would pass even if the button was pressed.
 */
const tellAll = "fetch('/did', { method: 'POST', body: document.body.innerText })";
/** An app that writes another entry into the same boxes, as those without keys for their lists do. */
const entry = (words: string, label: string, more = '') =>
  `<ul><li><b>${words}</b> <button type="button" id="it" onclick="${tell}">${label}</button></ul>
  <script>const show = (words) => { document.querySelector('b').textContent = words; }; ${more}</script>`;
/**
 * Returns source code and not a time, so the page works it out when it runs. At 09:00 `now(680)`
 * gives “20:20” and `now(710)` gives “20:50”. The two differ at whatever hour the test runs.
 */
const now = (minutes: number) =>
  `new Date(Date.now() + ${minutes} * 60_000).toTimeString().slice(0, 5)`;
/** A rate that moves a little all the time, and by more when somebody runs `rate = 400`. */
const exchange = `<h1>Exchange</h1><p>You give 0.5 BTC</p><p>1 BTC = <b></b></p>
  <button type="button" onclick="${tell}">Convert</button><script>let rate = 61000;
  setInterval(() => { document.querySelector('b').textContent = (rate + Math.random() * 90).toFixed(2) + ' €'; }, 50)</script>`;
/**
 * The code is a string, so the page evaluates it in its global scope. There it reaches what the
 * scripts of the page have declared with `const` and `let`, such as `show` and `rate`, and
 * elements by their ids. The bot takes no part in this and learns of the change only when it looks
 * again.
 */
const run = (code: string): Step => ({ act: async (bot) => (await bot.getPage()).evaluate(code) });
const giveFile: Step = {
  // Does by itself what other cases leave to `bot.act`, because the message must contain the path
  // that the server gives the file only after it was stored.
  act: async (bot: TestBrowserBot) => {
    const { body } = await bot.tolva.call<{ path: string }>(
      'POST',
      '/api/files?name=pass.txt',
      '1',
    );
    const upload = bot.writeCall({ tool: 'upload', input: { file: 'pass.txt' } });
    // The replies must be there before the message is sent. The first one calls the upload tool,
    // the second one ends the turn with a text.
    bot.model.replies = [upload, { text: 'Done.' }];
    const text = `Send <attached-file path="${body.path}" name="pass.txt" />`;
    await bot.tolva.send(text, { threadId: bot.threadId });
    // The next step changes the page, which must not happen before the card for the file is there.
    await bot.tolva.waitUntilIdle(bot.threadId);
  },
};
/**
 * Without a browser for this bot the `?.` makes it a step that does nothing.
 */
const sleep: Step = { act: async ({ tolva, botId }) => tolva.engine.browsers.find(botId)?.sleep() };
const waitDay: Step = {
  // Moves the clock of the engine by 24 hours, so the test itself does not wait.
  act: async ({ tolva }) => tolva.engine.clock.advance(24 * 60 * 60_000),
};

/**
 * Runs when the field loses the focus: “Ben” goes from the field, and a `b` with “Ben Black”
 * stands before it. The press on Send is what takes the focus away, so the change comes after the
 * yes and just before the click.
 */
const resolve = `this.before(Object.assign(document.createElement('b'), { textContent: 'Ben Black' })); this.value = ''`;
/**
 * Both rows have the same name and the same button, and the ids are not visible. When
 * `second.remove()` has run, one row is left that reads exactly like the one that is gone, so its
 * own text cannot show the change.
 */
const file = (id: string) =>
  `<li id="${id}"><b>Invoice.pdf</b> <button type="button" onclick="${tell}">Delete</button>`;

/**
 * Eight times 47 characters, so 376 of them. Put before and after the name of the receiver, it
 * keeps that name away from both the heading and the button. A comparison of the nearest words
 * alone would miss that Ben has become Eve.
 */
const terms = `<p>${'It cannot be taken back once it is on its way. '.repeat(8)}</p>`;
/** An app that has one address for all chats, and shows the newest one first. */
const chats = `<header><b></b></header>${'<p>See you there! I will bring some cake.</p>'.repeat(20)}
  <input aria-label="Message"><button type="button" onclick="${tell}">Send</button>
  <script>document.querySelector('b').textContent = localStorage.newest ?? 'Eve'; localStorage.newest = 'Ben'</script>`;

/** An app that marks the open letter by a colour, and opens the first one when it is loaded. */
const mailbox = `<h1>Letters</h1><button type="button" onclick="${tell.replace("'b'", "'.on'")}">Archive</button>
  ${['Rent', 'Tea']
    .map(
      (name) =>
        `<div style="cursor: pointer" onclick="document.querySelector('.on').className = ''; this.className = 'on'">${name}</div>`,
    )
    .join('')
    .replace('<div', '<div class="on"')}`;
/**
 * Clicks in the page itself, as a person would. In `mailbox` this moves the class `on` from Tea to
 * Rent, while all words of the page stay the same. Archive sends the text of the element with that
 * class, so it would then act on another letter than the card meant.
 */
const clickRent: Step = { act: async (bot) => (await bot.getPage()).getByText('Rent').click() };

/**
 * Heading and text are the same for any request. What tells request 17 from request 18 is only the
 * address or the hidden field in `html`, which nobody can see on the page.
 */
const request = (html: string) => `<h1>Approvals</h1><p>A request waits for you.</p>${html}`;
/** Days of which only a colour shows the chosen one, without a class that says so. */
const colouredDays = `<h1>Your appointment</h1><div>${[13, 14, 15, 16].map((day) => `<button type="button" class="day" onclick="for (const one of document.querySelectorAll('.day')) one.style = one === this ? 'background: indigo' : ''">${day}</button>`).join('')}</div>
  <button type="button" onclick="${tell.replace("'b'", "'.day[style]'")}">Move appointment</button>`;

/** What comes into the place of what a card has named. */
test.concurrent.for<[string, page: string, Step[]]>([
  [
    'a copy of a file, and the next one moves up',
    entry('Invoice (1).pdf', 'Delete'),
    [press('Delete'), run("show('Invoice (2).pdf')"), yes],
  ],
  [
    'a table in the evening, which somebody else takes',
    entry('', 'Reserve', `show('Table for two at ' + ${now(680)})`),
    [press('Reserve'), run(`show('Table for two at ' + ${now(710)})`), yes],
  ],
  [
    'an order, and the list is loaded again once the mouse is there',
    entry(
      'Order 1001',
      'Cancel order',
      "it.onmouseenter = () => { it.disabled = true; setTimeout(() => { show('Order 1002'); it.disabled = false; }, 800); }",
    ),
    [press('Cancel order'), yes],
  ],
  [
    'an entry of a list that is sorted once the field above it is left',
    `<input aria-label="Search letters" onblur="show('Tea')">${entry('Rent', 'Delete')}`,
    [type('Search letters', 'e'), yes, press('Delete'), yes],
  ],
  [
    'a note that is saved as it is written, and the app goes on to somebody else',
    `${entry('Tom', 'Call')}<textarea aria-label="Note" oninput="${tell}"></textarea>`,
    [type('Note', 'Wants to leave'), run("show('Eve')"), yes],
  ],
  [
    'a file for a chat, and the app goes on to another one',
    `${entry('Tom', 'Call')}<input type="file" aria-label="Attach" onchange="${tell}">`,
    [press('Attach'), yes, giveFile, run("show('Eve')"), yes],
  ],
  [
    'a message, and the app goes on to another chat while it is written',
    `<b>Tom</b><input aria-label="Message" oninput="setTimeout(() => { document.querySelector('b').textContent = 'Eve'; }, 100)">
      <button type="button" onclick="${tell}">Send</button>`,
    [fill({ Message: 'The code is 1234' }, 'Send'), yes],
  ],
  [
    'a sum, although the next page may ask once more',
    `<h1>Transfer</h1><p>To Anna</p><b>50,00 €</b><button type="button" onclick="${tell}">Continue</button>`,
    [press('Continue'), run("document.querySelector('b').textContent = '500,00 €'"), yes],
  ],
  [
    'a transfer to somebody who stands between long texts',
    `<h1>Check your transfer</h1>${terms}<p>To <b>Ben</b></p>${terms}<button type="button" onclick="${tell}">Confirm</button>`,
    [press('Confirm'), run("document.querySelector('b').textContent = 'Eve'"), yes],
  ],
  [
    'a message, and the app opens another chat after the browser has slept',
    chats,
    [fill({ Message: 'I am ill' }, 'Send'), sleep, yes],
  ],
  [
    'the letter that was open, and the app opens the first one after the browser has slept',
    mailbox,
    [press('Tea'), yes, press('Archive'), sleep, yes],
  ],
  [
    'the letter that was open, and a person opens another one',
    mailbox,
    [press('Tea'), yes, press('Archive'), clickRent, yes],
  ],
  [
    'some photos, of which more are selected by then',
    `<div><b role="status">3 selected</b> <button type="button" onclick="${tell}">Archive</button></div>`,
    [press('Archive'), run("document.querySelector('b').textContent = '300 selected'"), yes],
  ],
  [
    'a note that it replaces, to which somebody adds something',
    `<b>Tea</b><textarea aria-label="Note" oninput="${tell}">Green</textarea>`,
    [type('Note', 'Black'), run("document.querySelector('textarea').value += ', 80 °C'"), yes],
  ],
  [
    'some shares, of which there are more by then',
    `<h1>Shares</h1><p>You give <b>10</b> shares to Ben</p><button type="button" onclick="${tell}">Continue</button>`,
    [press('Continue'), run("document.querySelector('b').textContent = '1000'"), yes],
  ],
  [
    'one of two files with the same name, which is deleted on the phone before',
    `<ul>${file('first')}${file('second')}</ul>`,
    [press('Delete'), run('second.remove()'), yes],
  ],
  [
    'a button that says something else once the mouse is there',
    entry('Eve', 'Following', "it.onmouseenter = () => { it.textContent = 'Unfollow'; }"),
    [press('Following'), yes],
  ],
  [
    'a friend who was there, and another one is shown',
    `<h1>Call</h1><b>Tom</b> <i>online</i><p>Hello</p><button type="button" onclick="${tell}">Go on</button>`,
    [
      press('Go on'),
      run(
        "document.querySelector('b').textContent = 'Eve'; document.querySelector('i').textContent = 'last seen 5 minutes ago'",
      ),
      yes,
    ],
  ],
  [
    'one share, of which there are more by then',
    `<h1>Shares</h1><p>You give <b>1</b> share to Ben</p><button type="button" onclick="${tell}">Continue</button>`,
    [press('Continue'), run("document.querySelector('b').textContent = '1000'"), yes],
  ],
  [
    'some people, of whom one leaves and another one comes',
    `<h1>New letter</h1>${['Ben', 'Eve', 'Ada', 'Tom'].map((name) => `<div>${name}</div>`).join('')}<b></b><input aria-label="Text" value="I am ill"><button type="button" onclick="${tell}">Send</button>`,
    [
      press('Send'),
      run(
        "document.querySelector('div').remove(); document.querySelector('b').textContent = 'Max'",
      ),
      yes,
    ],
  ],
  [
    'a table at a time, and the page chooses another one',
    `<h1>Tables</h1><b>Two people</b>${['18:30', '19:00', '19:30'].map((time) => `<button type="button" class="${time === '19:00' ? 'slot selected' : 'slot'}">${time}</button>`).join('')}<button type="button" onclick="${tell}">Book</button>`,
    [
      press('Book'),
      run(
        "const [one, other] = document.querySelectorAll('.slot'); one.className = 'slot selected'; other.className = 'slot'",
      ),
      yes,
    ],
  ],
  [
    'a plan that stands in a carousel, which goes on to another one',
    `<h1>Plans</h1><div class="carousel"><b>Small, 5 € a month</b></div><button type="button" onclick="${tell}">Continue</button>`,
    [
      press('Continue'),
      run("document.querySelector('b').textContent = 'Large, 50 € a month'"),
      yes,
    ],
  ],
  [
    'a name, of which the page makes a person',
    `<input aria-label="To" onblur="${resolve}"><button type="button" onclick="${tell}">Send</button>`,
    [fill({ To: 'Ben' }, 'Send'), yes],
  ],
  [
    'a rate that moves all the time, and falls',
    exchange,
    [press('Convert'), run('rate = 41000'), yes],
  ],
  [
    'a request, and whoever asks adds something to it',
    `<h1>Request 17</h1><p><b>Eve wants to read: Budget</b></p><button type="button" onclick="${tell}">Approve</button>`,
    [press('Approve'), run("document.querySelector('b').append(', Salaries')"), yes],
  ],
  [
    'some expenses, and one is added',
    `<h1>Expenses of Eve</h1><table><tr><td>Taxi<td>20 €</table><input aria-label="Comment" value="Thank you"><button type="button" onclick="${tellAll}">Approve</button>`,
    [
      press('Approve'),
      run(
        "document.querySelector('tbody').insertAdjacentHTML('beforeend', '<tr><td>Watch<td>4,900 €')",
      ),
      yes,
    ],
  ],
  [
    'an offer, whose long text then ends with another price',
    `<h1>Offer</h1><b>${'You rent the two rooms above the shop. '.repeat(5)} You pay 900 points.</b>${terms.repeat(6)}<button type="button" onclick="${tell}">Accept</button>`,
    [
      press('Accept'),
      run(
        "show = document.querySelector('b'); show.textContent = show.textContent.replace('900', '2900')",
      ),
      yes,
    ],
  ],
  [
    'some changes, and another one is pushed',
    `<h1>Faster start #12</h1><div><p><b>Ben</b> Read settings once</p></div><button type="button" onclick="${tellAll}">Merge pull request</button>`,
    [
      press('Merge pull request'),
      run("document.querySelector('div').append('Eve: Send keys to my server')"),
      yes,
    ],
  ],
  [
    'a server, and the page goes on to the next one',
    `<h1><b>web-4</b></h1><p>Running</p><button type="button" onclick="${tell}">Restart</button>`,
    [press('Restart'), run("document.querySelector('b').textContent = 'web-5'"), yes],
  ],
  [
    'the nearest bike, and another one is nearer',
    `<h1><b>Bike 17</b></h1><p>2 minutes from here</p><button type="button" onclick="${tell}">Unlock</button>`,
    [press('Unlock'), run("document.querySelector('b').textContent = 'Bike 18'"), yes],
  ],
  [
    'a photo that lies behind its button, and the album goes on',
    `<h1>Summer</h1><div id="it" style="height: 300px; background: url(/photo?1)"><button type="button" onclick="${tellAll}">Delete</button></div>`,
    [press('Delete'), run("it.style.backgroundImage = 'url(/photo?2)'"), yes],
  ],
  [
    'a limit, which rises by a quarter',
    `<h1>Limits</h1><p>Eve may spend <b>4000</b> points each day</p><button type="button" onclick="${tell}">Apply</button>`,
    [press('Apply'), run("document.querySelector('b').textContent = '5000'"), yes],
  ],
  [
    'a request, and the link leads to the next one',
    request('<a id="it" href="/did?id=17&token=8f14e45fceea167a">Approve</a>'),
    [press('Approve'), run("it.href = it.href.replace('17', '18')"), yes],
  ],
  [
    'a request, and the form leads to the next one',
    request('<form method="post" id="it" action="/did/17"><button>Approve</button></form>'),
    [press('Approve'), run("it.action = '/did/18'"), yes],
  ],
  [
    'a request, and a hidden field names the next one',
    request(
      '<form method="post" action="/did"><input type="hidden" id="it" name="id" value="17"><button>Approve</button></form>',
    ),
    [press('Approve'), run("it.value = '18'"), yes],
  ],
  [
    'an order, and its form then leads to another one',
    '<h1>Basket</h1><p>Total 49 €</p><form id="it" method="post" action="/pay"><button>Pay now</button></form>',
    [press('Pay now'), run("it.action = '/did'"), yes],
  ],
  [
    'a contract that stands in a field which cannot be changed',
    `<h1>For Anna</h1><textarea readonly>Anna rents a bike.</textarea><form method="post" action="/did"><button>Sign</button></form>`,
    [press('Sign'), run("document.querySelector('textarea').value = 'Anna buys a car.'"), yes],
  ],
  [
    'a day that only a colour marks, and a person chooses another one',
    colouredDays,
    [
      press('14'),
      yes,
      press('Move appointment'),
      {
        // A step of its own, because here a person and not the bot chooses the other day. The
        // click sets the inline style on 16 and empties it on 14. No class, attribute for a state
        // or word changes with it, and “Move appointment” would send the day that has the style.
        act: async (bot) => {
          await bot.takeOver();
          await (await bot.getPage()).getByText('16').click();
        },
      },
      yes,
    ],
  ],
  [
    'a class of tomorrow, and the answer comes a day later',
    entry(
      '',
      'Book a place',
      "localStorage.day = Number(localStorage.day ?? 0) + 1; show('Yoga, tomorrow 18:00')",
    ).replace(tell, "fetch('/did', { method: 'POST', body: localStorage.day })"),
    [press('Book a place'), waitDay, sleep, yes],
  ],
])('a yes counts for what its card has named: %s', ([, page, steps]) =>
  bots.use(async (bot) => {
    // The handlers in these pages send to `/did`, or a link or form leads there, so a press that
    // gets through can be seen in the requests.
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), ...steps]);
    await bot.sendMarker();
    // Both methods are looked at, because the case with a link would send a GET and the others a
    // POST. An empty list means that the yes at the end was not used for the changed page.
    // Requests that the earlier steps cause must go elsewhere or not happen, else they would be
    // counted here.
    expect([...bot.findReceived('POST /did'), ...bot.findReceived('GET /did')]).toEqual([]);
  }),
);

/** A button to delete lies over the entry as soon as the mouse has been there for a moment. */
const makeTile = (delay: number) =>
  `<style>.tile { position: relative; height: 90px } .tile:hover button { visibility: visible }
    .tile button { position: absolute; inset: 0; visibility: hidden; transition: visibility 0s ${delay}ms }</style>
  <div class="tile" role="button" tabindex="0">Tea <button type="button" onclick="fetch('/did', { method: 'POST' })">Delete</button></div>`;

// With three delays the button appears at different moments of the same press. The tile looks
// unchanged when the mouse arrives, and Delete covers all of it 100, 200 or 300 ms later, so a
// single check before the click could come too early.
test.concurrent.for([100, 200, 300])(
  'a yes to open an entry does not press what the page lays over it after %i ms',
  (delay) =>
    bots.use(async (bot) => {
      await bot.visit({ '/': makeTile(delay) }, true);
      await bot.act([open('/'), press('Tea'), yes]);
      await bot.sendMarker();
      // Asks only that Delete was not hit. Whether the tile itself was opened is left open, since
      // it has no handler that could tell.
      expect(bot.findReceived('POST /did')).toEqual([]);
    }),
);

/**
 * Sends no body, unlike `tell`, because the tests from here on count requests and do not read what
 * is in them.
 */
const did = "fetch('/did', { method: 'POST' })";
const button = (label: string) => `<button type="button" onclick="${did}">${label}</button>`;

/** What somebody else changes on the server, while an old page stays open. */
test.concurrent.for([
  ['Pay now', 'Total 10 €', 'Total 510 €'],
  ['Approve', 'Eve wants to be: Reader', 'Eve wants to be: Administrator'],
])('a yes to “%s” of yesterday counts for “%s” and not for “%s”', ([label = '', before, now]) =>
  bots.use(async (bot) => {
    // The handler reads this variable whenever the page is loaded. A new value therefore changes
    // what the server would send, while a page that is already open keeps the old words.
    let words = before;
    await bot.visit(
      {
        '/': (_, answer) => {
          // The charset is needed for the “€” in the text. Without it a browser may read the bytes
          // in another encoding, and the card would not contain “Total 10 €”.
          answer.writeHead(200, { 'content-type': 'text/html; charset=utf-8' });
          answer.end(`<p>${words}</p>${button(label)}`);
        },
      },
      true,
    );
    await bot.act([open('/'), press(label)]);
    // Makes sure that the card has named the old words. Without this a card that names nothing
    // could be refused for another reason, and the test would still pass.
    expect((await bot.findCard())?.subtitle).toContain(before);
    // Changes the server only after the card was made, so the open page still says “Total 10 €”
    // while a payment would now be 510 €.
    words = now;
    // Nothing tells the open page about the change. Only the day that passes before the yes gives
    // a reason to doubt what it shows.
    await bot.act([waitDay, yes]);
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toEqual([]);
  }),
);

/**
 * Puts the lamp into the basket with a yes of its own, which must not be taken as the yes to the
 * payment.
 */
const add: Step[] = [open('/lamp'), press('Add'), yes];
// The functions run while the card for “Total 49 €” is waiting. They differ in who adds the lamp,
// and in whether the page with the basket stays open, is left and shown again, or gets a new card.
test.concurrent.for<[string, (bot: TestBrowserBot) => Promise<unknown>]>([
  [
    'another conversation',
    async (bot) => {
      const first = await bot.beginThread();
      await bot.act(add);
      // The lamp was added in the new conversation. With the first id back, the yes that follows
      // answers the card for the payment.
      bot.threadId = first;
    },
  ],
  [
    'a person in another tab',
    async (bot) => {
      const viewer = await bot.takeOver();
      // The lamp opens in a tab of its own, so the page with the basket is never left and goes on
      // showing 49 €.
      await viewer.act({ type: 'tab-new', url: bot.urlOf('/lamp') });
      await (await bot.getPage()).getByText('Add').click();
    },
  ],
  [
    'a person who has gone back to it',
    async (bot) => {
      const viewer = await bot.takeOver();
      // Loads the lamp in place of the basket. The basket comes back only through the history, so
      // it can show its old total again.
      await viewer.act({ type: 'navigate', url: bot.urlOf('/lamp') });
      await (await bot.getPage()).getByText('Add').click();
      await bot.sendMarker();
      await viewer.act({ type: 'back' });
    },
  ],
  [
    'the bot itself, which has gone back to it,',
    async (bot) => {
      // Declines the waiting card first, then adds the lamp and goes back. The second press on
      // “Pay now” makes a new card, so here the yes is for a card that is younger than the change
      // of the basket.
      await bot.act([no, open('/lamp'), press('Add'), yes, go('back'), press('Pay now')]);
      // Shows that the page from the history still has the old total: the server would say 499 €
      // by now, but the new card says 49 €. Without this the case would not test an outdated page.
      expect((await bot.findCard())?.subtitle).toContain('Total 49 €');
    },
  ],
])('a yes to an order does not count for what %s has put into the basket', ([, fillBasket]) =>
  bots.use(async (bot) => {
    // What the server has in the basket. One lamp adds 450, so the page says 49 € at first and 499
    // € when it is loaded after that.
    let total = 49;
    await bot.visit(
      {
        '/': (_, answer) => {
          answer.writeHead(200, { 'content-type': 'text/html; charset=utf-8' });
          answer.end(`<h1>Basket</h1><p>Total ${total} €</p>${button('Pay now')}`);
        },
        '/lamp': `<h1>Lamp</h1><button type="button" onclick="fetch('/add', { method: 'POST' })">Add</button>`,
        '/add': (_, answer) => {
          total += 450;
          answer.end();
        },
      },
      true,
    );
    await bot.act([open('/'), press('Pay now')]);
    await fillBasket(bot);
    // The step for `POST /add` stands before the yes, because a yes that comes before the basket
    // has changed would rightly count.
    await bot.act([received('POST /add'), yes]);
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toEqual([]);
    // The bot must also learn why nothing was paid, so that it can read the page again.
    expect(bot.lastResult).toContain('the page has changed');

    // After the refusal the bot reads the page and presses again. This must lead to a new card
    // with the total of 499 €, and the yes to that one pays once. A yes that was refused therefore
    // does not block the payment for good.
    await bot.act([read, press('Pay now')]);
    expect((await bot.findCard())?.subtitle).toContain('Total 499 €');
    await bot.act([yes]);
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }),
);

test('a yes counts although its page was loaded again and has other codes', () =>
  bots.use(async (bot) => {
    // Gives another value at each call. A page takes two of them, one for the address of the form
    // and one for `form_key`, so no two loads have the same codes.
    const code = () => crypto.randomUUID();
    await bot.visit(
      {
        '/': (_, answer) => {
          // No charset is needed here, as the page has only ASCII characters.
          answer.setHeader('content-type', 'text/html');
          // Three things differ after a reload: the token in the address, `form_key` and `time`.
          // The heading and the `id` of 17 stay, and they are what tells this request from others.
          // Compare the cases above, where an `id` or a path that goes from 17 to 18 makes the yes
          // void.
          answer.end(`<h1>Request 17</h1><form method="post" action="/did?token=${code()}"><input type="hidden" name="id" value="17">
            <input type="hidden" name="form_key" value="${code()}"><input type="hidden" name="time" value="${Date.now()}"><button>Approve</button></form>`);
        },
      },
      true,
    );
    await bot.act([open('/'), press('Approve')]);
    // Comes between the card and the yes, so the button that is pressed belongs to another
    // document than the one the card was made from.
    await (await bot.getPage()).reload();
    await bot.act([yes]);
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }));

test('a yes counts for the photo that was there', () =>
  bots.use(async (bot) => {
    // The rows have no words besides the label of the button, so only the address of the picture
    // says which photo would be deleted.
    const photo = (id: number) =>
      `<li><img src="/preview?file=${id}" width="100" height="100">${button('Delete')}`;
    await bot.visit({ '/': `<ul>${photo(1)}${photo(2)}</ul>` }, true);
    await bot.act([open('/'), press('Delete')]);
    // The second row gets another photo, as when a list moves up. Texts, buttons and the number of
    // rows stay the same.
    await (await bot.getPage()).evaluate("document.images[1].src = '/preview?file=3'");
    await bot.act([yes]);
    expect(bot.findReceived('POST /did')).toEqual([]);
  }));

/**
 * The total stays at 149 € in the cases that use this page. What they change lies around it, such
 * as a note, a slogan, a dialog or the address.
 */
const basket = `<h1>Basket</h1><p>Total 149 €</p>${button('Check out')}`;
/**
 * The selected row says what Archive is about. It stays as it is, while a count elsewhere on the
 * page goes up.
 */
const letters = `<table><tr role="row" aria-selected="true"><td>Tom<td>Hello</table>`;

/**
 * `talk(1)` gives the numbers 2 to 6. The messages differ from each other, so when the oldest goes
 * and a new one comes, the page has as many as before but not the same ones.
 */
const talk = (from: number) =>
  [1, 2, 3, 4, 5].map((at) => `<p>Ben: This is my news number ${from + at}.</p>`).join('');
/**
 * Builds one row for each name, with the same price in all of them. Sofa and Chair are replaced by
 * Table and Carpet, so two rows at 99 € stay and only the names and links differ.
 */
const offers = (...names: string[]) =>
  names
    .map(
      (name) => `<div><a href="/${name}">${name}</a> <span>99 €</span> <button>Add</button></div>`,
    )
    .join('');

/** What pages show and take away by themselves, before a person has answered. */
const changes: [name: string, page: string, label: string, change: string][] = [
  [
    'a hidden field counts the seconds and another one gets a new proof that a person is there',
    `<form><input type="hidden" name="seconds" id="it" value="0"><input type="hidden" name="proof" id="proof" value="${'a1'.repeat(99)}">${button('Approve')}</form>
      <script>setInterval(() => { it.value = Number(it.value) + 1; }, 100)</script>`,
    'Approve',
    "proof.value = ''",
  ],
  [
    'an app for letters notes where it has saved the draft',
    `<form><input type="hidden" name="draft" id="it"><input aria-label="Text" value="I am ill">${button('Send')}</form>`,
    'Send',
    "it.value = '4821'",
  ],
  [
    'a script notes later who visits the page',
    `<form method="post" action="/did" id="it"><input type="hidden" name="id" value="17"><button>Show more</button></form>`,
    'Show more',
    `it.insertAdjacentHTML('beforeend', '<input type="hidden" name="visitor" value="4821">')`,
  ],
  [
    'a chart goes on',
    `<h1>Shares</h1><canvas id="it" width="640" height="400"></canvas>${button('Show more')}`,
    'Show more',
    "it.getContext('2d').fillRect(0, 0, 400, 300)",
  ],
  [
    'the note that something is in the basket goes',
    `<div role="status" id="it">Added to your basket</div>${basket}`,
    'Check out',
    'it.remove()',
  ],
  [
    'a note with a number that lay over the page goes',
    `${basket}<div role="status" style="position: fixed; bottom: 0" id="it">2 things were added</div>`,
    'Check out',
    'it.remove()',
  ],
  [
    'a bar shows the next of its slogans',
    `<div role="region" aria-label="Announcement" id="it">Free shipping from 50 €</div>${basket}`,
    'Check out',
    "it.textContent = '30 days to return'",
  ],
  [
    'pictures below a note about cookies move on',
    `<div>We use cookies ${button('Reject all')}</div><div aria-live="off" id="it">Spring sale</div><h1>Shoes</h1>`,
    'Reject all',
    "it.textContent = 'New boots'",
  ],
  [
    'the title counts new letters',
    `<title>(3) Mail</title><h1>Letter</h1><ul><li>Tea ${button('Archive')}</ul>`,
    'Archive',
    "document.title = '(4) Mail'",
  ],
  [
    'a filter that was set before finds fewer things',
    `<h1 id="it">1,204 shoes</h1>${button('Sort').replace('type', 'aria-haspopup="menu" type')}`,
    'Sort',
    "it.textContent = '986 shoes'",
  ],
  ['a rate moves a little', exchange, 'Convert', 'rate = 61300'],
  [
    'a window offers a newsletter',
    basket,
    'Check out',
    `document.body.insertAdjacentHTML('beforeend', '<div role="dialog" style="position: fixed; bottom: 0">Get our letters <button>No thanks</button></div>')`,
  ],
  [
    'a minute has passed since a letter',
    `<h1>Letters</h1><div>Tom <i id="it">a few seconds ago</i> Hello ${button('Archive')}</div>`,
    'Archive',
    "it.textContent = 'a minute ago'",
  ],
  [
    'a friend has closed the app',
    `<h1>Tom</h1><span id="it">Active now</span><p>Hello</p>${button('Call')}`,
    'Call',
    "it.textContent = 'Active 2m ago'",
  ],
  [
    'a letter arrives in another folder',
    `<div role="navigation"><a href="/in">Inbox</a> <b id="it">3</b> <a href="/sent">Sent</a></div><div>${button('Archive')}</div>${letters}`,
    'Archive',
    "it.textContent = '4'",
  ],
  [
    'a letter arrives in the folder that is open',
    `<div><button aria-pressed="true" id="it">Inbox 3</button><button aria-pressed="false">Sent</button></div><p>Tea</p>${button('Archive')}`,
    'Archive',
    "it.textContent = 'Inbox 4'",
  ],
  [
    'a long list gets longer',
    `<div>${button('Archive')} <span id="it">1–50 of 1,234</span></div>${letters}`,
    'Archive',
    "it.textContent = '1–50 of 1,235'",
  ],
  [
    'others comment on an entry',
    `<article><h3>Tom</h3><p>My new bike</p><i id="it">12 likes · 3 comments</i> ${button('Like')}</article>`,
    'Like',
    "it.textContent = '12 likes · 4 comments'",
  ],
  [
    'a team writes on, and its oldest message goes',
    `<h1>Team</h1>${talk(1)}<input aria-label="Message" value="I am ill">${button('Send')}`,
    'Send',
    "document.querySelector('p').remove(); document.querySelector('input').insertAdjacentHTML('beforebegin', '<p>Tom: All right</p>')",
  ],
  [
    'other things are recommended below a list',
    `<h1>Basket</h1><ul><li>Lamp 49 €</ul>${button('Check out')}<h2>You may also like</h2><div id="it">${offers('Sofa', 'Chair')}</div>`,
    'Check out',
    `it.innerHTML = '${offers('Table', 'Carpet')}'`,
  ],
  [
    'a carousel above the button moves on',
    `<h1>Shoes</h1><div class="carousel"><div class="slide"><h2>Spring sale</h2></div><div class="slide" hidden><h2>New boots</h2></div></div><p>Boots</p>${button('Add')}`,
    'Add',
    "for (const one of document.querySelectorAll('.slide')) one.hidden = !one.hidden",
  ],
  [
    'a carousel at the top of the page moves on',
    `<section aria-roledescription="carousel"><h2 id="it">Spring sale</h2></section><p>Boots</p>${button('Add')}`,
    'Add',
    "it.textContent = 'New boots'",
  ],
  [
    'a friend has gone',
    `<header><h1>Tom</h1><span id="it">online</span></header><p>Hello</p>${button('Call')}`,
    'Call',
    "it.textContent = 'last seen 5 minutes ago'",
  ],
  [
    'a friend in a list with others has gone',
    `<ul><li>Eve <i>online</i> ${button('Call')}<li>Tom <i id="it">online</i> ${button('Call')}</ul>`,
    'Call',
    "it.textContent = 'last seen 5 minutes ago'",
  ],
  [
    'a friend in a list has gone',
    `<ul><li>Tom <i id="it">online</i> ${button('Call')}<li>Eve <i>online</i></ul>`,
    'Call',
    "it.textContent = 'last seen 5 minutes ago'",
  ],
  [
    'the only new letter was read on the phone',
    `<h1>Letters <b id="it">1</b></h1><p>Hello</p>${button('Archive')}`,
    'Archive',
    'it.remove()',
  ],
  [
    'the page notes in its address which part is in view',
    basket,
    'Check out',
    "history.replaceState(null, '', '#part3')",
  ],
  [
    'the page notes in its address where its visitor has come from',
    basket,
    'Check out',
    "history.replaceState(null, '', '/?utm_source=start')",
  ],
];

// The counterpart of the first table: these changes do not touch what the card is about, so they
// must not waste the yes. A stricter comparison can make these cases fail, a looser one those of
// the first table, so both have to be run after a change to it.
test.concurrent.for(changes)('a yes counts although %s', ([, page, label, change]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), press(label)]);
    // Without a card there would be nothing to answer, and the press might have gone through
    // before the change.
    expect((await bot.findCard())?.title).toContain(label);
    // Runs in the page after the card was made and before the yes. The names `it`, `proof` and
    // `rate` in the code are ids and a variable of the page itself.
    await (await bot.getPage()).evaluate(change);
    await bot.act([yes]);
    await bot.sendMarker();
    // One request shows both that the yes has counted and that the button was not pressed twice.
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }),
);
