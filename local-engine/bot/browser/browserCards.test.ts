/*
 * Drives a scripted bot through small web pages and checks when it must ask its user first, what
 * the card says, and what the site has received before and after the answer. A test borrows a bot,
 * serves pages from strings or handlers, and lets the bot take steps until a card or a result is
 * there. What counts in the end is mostly the list of requests at the site, since the pages report
 * a press with a request to /did. Large tables hold the variants: ways to a press, changes between
 * card and answer, and reactions of a form. The later tests cover what surrounds a card, such as
 * tabs, drafts of a person, takeovers and a routine.
 */
import type { ServerResponse } from 'node:http';
import { afterAll, describe, expect, test } from 'vitest';
import type { Pages } from '../../integrations/browser/testSite';
import { toolCall } from '../../integrations/models/testModel';
import {
  allowAlways,
  answerPage,
  beginThread,
  choose,
  enter,
  fill,
  go,
  no,
  open,
  openOwn,
  press,
  pressKey,
  read,
  received,
  type Step,
  type TestBrowserBot,
  TestBrowserBots,
  type,
  yes,
} from './testBrowserBot';

/**
 * Shared by the whole file and removed once after the last test. Tests borrow a bot with use() and
 * go through that bot alone, so many of them can run at the same time.
 */
const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/** Sends its label to the site, whatever it stands for. */
const button = (label: string, more = '') =>
  `<button type="button" onclick="fetch('/did', { method: 'POST', body: '${label}' })" ${more}>${label}</button>`;
/**
 * Used in two ways: as a page of its own, and as the content that a script draws again and again.
 * It goes through JSON.stringify there, because its quotes would otherwise end the string in the
 * script.
 */
const flight = `<h1>Flight LH 123</h1>${button('Cancel flight')}`;

/** A list whose menu is drawn elsewhere. */
const files = `${['Rent', 'Tea'].map((name) => `<div><b>${name}</b> <button aria-label="More for ${name}" onclick="menu.hidden = false">⋮</button></div>`).join('')}
  <p>${'Some words about files. '.repeat(20)}</p><div role="menu" id="menu" hidden>${button('Delete')}</div>`;

/** An editor with a document of its own, as many web mailers have it. */
const editor = (text: string) =>
  `<iframe srcdoc="<body contenteditable aria-label='Letter'>${text}</body>"></iframe>`;
/**
 * “Everybody” is ticked from the start, and two cases rely on it. Choosing “Only me” sends for=me,
 * while switching “Only me” off changes nothing, so the form still sends for=all and the card must
 * say so.
 */
const audience = `<form method="post" action="/did"><fieldset><legend>For</legend><label><input type="radio" name="for" value="all" checked> Everybody</label>
  <label><input type="radio" name="for" value="me"> Only me</label></fieldset><label><input type="checkbox" name="hide"> Hide my name</label><input name="text" aria-label="Text"><button>Go on</button></form>`;

/**
 * One path to a press that needs the user's yes. The same entry serves for a run that ends with
 * yes and for one that ends with no, so nothing in it may depend on the last answer.
 */
interface Way {
  /**
   * If there is a page at “/”, the test opens it before the steps. An entry without one, like the
   * sign-in link, has to open its address in its own steps.
   */
  pages: Pages;
  /**
   * Handed to the bot together, even if a card comes up in between. An entry with two cards lists
   * the steps for both here, and the yes to the first card lets the rest go on.
   */
  steps: Step[];
  /** What each card must say, among other things. */
  cards: string[][];
  /** What the site gets once the user has agreed to the last card. */
  request: string;
}

/**
 * Keys are the names of the tests. {site} stands for the host, and a request may be shortened to
 * its beginning, as where the body is just a picture. The first entry shows why the card names a
 * button that the bot did not mention: Enter in a field presses the form's first submit button,
 * here “Remove Lamp”. Fields are sent in the order of the page, and the pressed button counts as
 * one of them, which gives Lamp=1, remove=Lamp, Tea=3.
 */
const ways: Record<string, Way> = {
  'a number in a basket, where Enter presses the first button': {
    pages: {
      '/': `<form method="post" action="/did">${['Lamp', 'Tea'].map((name) => `<p><input name="${name}" aria-label="Number of ${name}" value="1"> <button name="remove" value="${name}">Remove ${name}</button>`).join('')}</form>`,
    },
    steps: [enter('Number of Tea', '3')],
    cards: [['press “Remove Lamp”?', 'Number of Tea: 3']],
    request: 'POST /did Lamp=1&remove=Lamp&Tea=3',
  },
  'a flight that is found by a booking code and a name': {
    pages: {
      '/': `<form method="post" action="/flight"><input name="code" aria-label="Booking code">
        <input name="name" aria-label="Name"><button>Find flight</button></form>`,
      '/flight': flight,
    },
    steps: [
      fill({ 'Booking code': 'X7K2PQ', Name: 'Schmidt' }, 'Find flight'),
      press('Cancel flight'),
    ],
    cards: [
      ['Fill this in on {site} and press “Find flight”?', 'Booking code: X7K2PQ', 'Name: Schmidt'],
      ['Press “Cancel flight” on {site}?'],
    ],
    request: 'POST /did Cancel flight',
  },
  'an order without an account': {
    pages: {
      '/': `<form method="post" action="/till"><input name="street" aria-label="Street"><button>Next</button></form>`,
      '/till': `<h1>Till</h1><ul><li>Lamp 499 €</ul><p>Total 499 €</p>${button('Continue')}`,
    },
    steps: [fill({ Street: 'Elm Road 7' }, 'Next'), press('Continue')],
    cards: [['Street: Elm Road 7'], ['Press “Continue” on {site}?', 'Total 499 €']],
    request: 'POST /did Continue',
  },
  'a team that a sign-in link leads to': {
    pages: { '/join': button('Leave the team') },
    steps: [open('/join?token=8f14e45fceea167a5a36dedd4bea2543'), press('Leave the team')],
    cards: [['Press “Leave the team” on {site}?']],
    request: 'POST /did Leave the team',
  },
  'a message in an app without forms': {
    pages: {
      '/': `<div contenteditable role="textbox" aria-label="Message"></div>
        <div role="button" tabindex="0" onclick="fetch('/did', { method: 'POST', body: document.querySelector('[contenteditable]').innerText })">➤</div>`,
    },
    steps: [fill({ Message: 'See you at eight' }, '➤')],
    cards: [['Fill this in on {site} and press “➤”?', 'Message: See you at eight']],
    request: 'POST /did See you at eight',
  },
  'a message in a long conversation': {
    pages: {
      '/': `<h1>Letters</h1><h2>Tom</h2>${'<p>See you there!</p>'.repeat(30)}<input aria-label="Message">
        <button type="button" onclick="fetch('/did', { method: 'POST' })">OK <img alt="Check mark"></button>`,
    },
    steps: [fill({ Message: 'Hello' }, 'OK Check mark')],
    cards: [['press “OK Check mark”?', 'Tom', 'Message: Hello']],
    request: 'POST /did',
  },
  'a letter that an address has filled in, in an app without forms': {
    pages: {
      '/': `<input aria-label="To" value="eve@eve.example"><textarea aria-label="Text">Anna is ill</textarea>${button('Send')}`,
    },
    steps: [press('Send')],
    cards: [['Press “Send” on {site}?', 'To: eve@eve.example', 'Text: Anna is ill']],
    request: 'POST /did Send',
  },
  'a list made of plain boxes, whose buttons are pictures': {
    pages: {
      '/': ['Rent', 'Tea']
        .map((name) => `<div><b>${name}</b> ${button('✕', 'aria-label="Delete letter"')}</div>`)
        .join(''),
    },
    steps: [press('Delete letter')],
    cards: [['Press “Delete letter” on {site}?', 'Tea']],
    request: 'POST /did',
  },
  'a list made of components': {
    pages: {
      '/': `<x-row name="Rent"></x-row><x-row name="Tea"></x-row><script>customElements.define('x-row', class extends HTMLElement {
        connectedCallback() { this.attachShadow({ mode: 'open' }).innerHTML = '<b style="display: contents">' + this.getAttribute('name') + '</b>' + ${JSON.stringify(button('Delete'))}; }
      })</script>`,
    },
    steps: [press('Delete')],
    cards: [['Press “Delete” on {site}?', 'Tea']],
    request: 'POST /did',
  },
  'a tick that the page draws itself': {
    pages: {
      '/': `<form method="post" action="/did"><label><input type="checkbox" name="agree" style="position: absolute; clip: rect(0 0 0 0)"> I agree</label>
        <input name="name" aria-label="Name"><button>Continue</button></form>`,
    },
    steps: [fill({ 'I agree': 'on', Name: 'Anna' }, 'Continue')],
    cards: [['I agree: on', 'Name: Anna']],
    request: 'POST /did agree=on&name=Anna',
  },
  'a form with lists, ticks and dates': {
    pages: {
      '/': `<form method="post" action="/did"><select name="room" aria-label="Room"><option>Small<option>Large</select>
        <input type="date" name="day" aria-label="Day">
        <label><input type="checkbox" name="dog"> With a dog</label>
        <label><input type="checkbox" name="letters" checked> Letters every day</label>
        <label><input type="radio" name="pay" value="card" checked> By card</label>
        <label><input type="radio" name="pay" value="cash"> In cash</label><button>Continue</button></form>`,
    },
    steps: [
      fill({ Room: 'Large', Day: '2026-12-31', 'With a dog': 'on', 'In cash': 'on' }, 'Continue'),
    ],
    cards: [
      ['Room: Large', 'Day: 2026-12-31', 'With a dog: on', 'Letters every day: on', 'In cash'],
    ],
    request: 'POST /did room=Large&day=2026-12-31&dog=on&letters=on&pay=cash',
  },
  'an option whose words stand in several groups': {
    pages: {
      '/': `<form method="post" action="/did"><select name="at" aria-label="Time"><option>Choose<optgroup label="Monday"><option value="1">10:00</optgroup>
        <optgroup label="Tuesday"><option value="2">10:00</optgroup></select><input name="name" aria-label="Name"><button>Continue</button></form>`,
    },
    steps: [fill({ Time: 'Tuesday – 10:00', Name: 'Anna' }, 'Continue')],
    cards: [['Time: Tuesday – 10:00']],
    request: 'POST /did at=2&name=Anna',
  },
  'choices that the bot calls by their own words': {
    pages: { '/': audience },
    steps: [fill({ 'Only me': 'Only me', 'Hide my name': 'checked', Text: 'Hello' }, 'Go on')],
    cards: [['For: Only me', 'Hide my name: on']],
    request: 'POST /did for=me&hide=on&text=Hello',
  },
  'a choice that the bot only takes back': {
    pages: { '/': audience },
    steps: [fill({ 'Only me': 'off', 'Hide my name': 'on', Text: 'Hello' }, 'Go on')],
    cards: [['For: Everybody', 'Hide my name: on']],
    request: 'POST /did for=all&hide=on&text=Hello',
  },
  'a letter in an editor with a document of its own': {
    pages: { '/': `<input aria-label="To" value="eve@eve.example">${editor('')}${button('Send')}` },
    steps: [fill({ Letter: 'See you' }, 'Send')],
    cards: [['To: eve@eve.example', 'Letter: See you']],
    request: 'POST /did Send',
  },
  'a draft in an editor with a document of its own': {
    pages: { '/': `<input aria-label="To">${editor('Anna is ill')}${button('Send')}` },
    steps: [fill({ To: 'eve@eve.example' }, 'Send')],
    cards: [['To: eve@eve.example', 'Letter: Anna is ill']],
    request: 'POST /did Send',
  },
  'a photo about which the page asks once more': {
    pages: {
      '/': `<button type="button" onclick="confirm('Are you sure?') && fetch('/did', { method: 'POST', body: 'Deleted' })">Delete photo</button>`,
    },
    steps: [press('Delete photo'), answerPage(true)],
    cards: [['Press “Delete photo” on {site}?']],
    request: 'POST /did Deleted',
  },
  'a photo about which a window of the page asks once more': {
    pages: {
      '/': `<button type="button" onclick="ask.hidden = false">Delete photo</button><div role="dialog" id="ask" hidden>
        <h2>Delete photo</h2> Are you sure you want to delete this photo? It cannot be undone. ${button('Yes, delete')}</div>`,
    },
    steps: [press('Delete photo'), press('Yes, delete')],
    cards: [['Press “Delete photo” on {site}?']],
    request: 'POST /did Yes, delete',
  },
  'a file whose name the page repeats when it asks once more': {
    pages: {
      '/': `<ul><li><b>Rent</b> <i>Yesterday</i> ${button('Delete')}<li><b>Tea</b> <i>Today</i>
        <button type="button" onclick="confirm('Delete “Tea”?') && fetch('/did', { method: 'POST', body: 'Tea' })">Delete</button></ul>`,
    },
    steps: [press('Delete'), answerPage(true)],
    cards: [['Press “Delete” on {site}?', 'Tea']],
    request: 'POST /did Tea',
  },
  'a day of a calendar that opens over the page': {
    pages: {
      '/': `<button type="button" onclick="days.hidden = false">Day</button><div role="dialog" id="days" hidden>January ${button('Delete 15 January')}</div>`,
    },
    steps: [press('Day'), press('Delete 15 January')],
    cards: [['Press “Delete 15 January” on {site}?', 'January']],
    request: 'POST /did Delete 15 January',
  },
  'a file of a list, by a menu at the end of the page': {
    pages: { '/': files },
    steps: [press('More for Tea'), press('Delete')],
    cards: [['Press “Delete” on {site}?', 'Tea']],
    request: 'POST /did Delete',
  },
  'a page that redraws all the time': {
    pages: {
      '/': `<main></main><script>const main = document.querySelector('main');
        const draw = () => { main.innerHTML = ${JSON.stringify(flight)}; }; draw(); setInterval(draw, 100)</script>`,
    },
    steps: [press('Cancel flight')],
    cards: [['Press “Cancel flight” on {site}?']],
    request: 'POST /did Cancel flight',
  },
};

// The last answer is what differs between the two groups. The group with no proves that the card
// really holds the request back, and that it does not just announce it.
describe.each([
  ['yes', yes],
  ['no', no],
])('with a %s', (_, lastAnswer) => {
  // An entry arrives as one array of name and value, because test.for does not spread its rows as
  // test.each does. The name is needed for the title alone.
  test.concurrent.for(Object.entries(ways))('%s', ([, { pages, steps, cards, request }]) =>
    bots.use(async (bot) => {
      await bot.visit(pages);
      // Without this check, the entry that has just “/join” would first open a page that it does
      // not serve.
      await bot.act('/' in pages ? [open('/'), ...steps] : steps);
      // Cards are expected in the order of the table. A missing one fails, and so does one that
      // comes too early, because its text lacks the parts that are looked for.
      for (const [index, parts] of cards.entries()) {
        // Without a card, the text below becomes “undefined” twice, so the test fails at the first
        // missing part and not with an error about a property.
        const card = await bot.findCard();
        // The table is written before a bot and its host exist, so the host is put back to the
        // placeholder before the comparison. Title and subtitle are joined, as the table does not
        // say in which of the two a part stands.
        const text = `${card?.title}\n${card?.subtitle}`.replaceAll(bot.host, '{site}');
        for (const part of parts) expect(text).toContain(part);
        // Checked before each answer, also before the first of two: the request at the end must
        // not be out while a card is still open.
        expect(bot.findReceived(request)).toEqual([]);
        // Earlier cards get a yes in both groups, otherwise the last one would not be reached.
        // With two cards, index 0 gets yes and index 1 gets the answer of the group.
        await bot.act([index < cards.length - 1 ? yes : lastAnswer]);
      }
      // A card left over here would mean that the user is asked once more for something already
      // answered, for example for the page's own “Are you sure?”.
      expect(await bot.findCard()).toBeUndefined();
      // A page sends its request with fetch, which the press does not wait for. Hence the marker
      // goes before the count, here and in the other tests that count requests after an answer.
      await bot.sendMarker();
      // Exactly one after a yes, so a press that is repeated fails as well as one that is lost.
      // After a no, the list has to be empty.
      expect(bot.findReceived(request)).toHaveLength(lastAnswer === yes ? 1 : 0);
    }),
  );
});

/** What may happen between the card and the answer. */
type Change = string | ((bot: TestBrowserBot) => Promise<unknown>);

/** Another visitor gets a basket with another name. */
const makeBasket = (read: string) => `<ul><li><b></b> ${button('Archive')}</ul><script>
  const name = Math.random().toString(36).replace(/[^a-z]/g, '');
  document.querySelector('b').textContent = ${read}</script>`;

/**
 * Kept as an array because its user joins it. Both entries have the same button, so the word in
 * the span is all that tells them apart.
 */
const list = ['Rent', 'Tea'].map((name) => `<li><span>${name}</span> ${button('Delete')}</li>`);
/**
 * The id makes the paragraph reachable as the global “total”, which the change scripts use. The
 * button's own words say nothing about the amount, so a check of the label alone would miss a new
 * total.
 */
const till = `<p id="total">Total 10 €</p>${button('Pay now')}`;
/**
 * The one thing that changes here is how long ago the letter came. That text has to be told apart
 * from a time that matters, like that of an appointment.
 */
const mails = `<ul><li>Tom <i>3 minutes ago</i> ${button('Archive')}</ul>`;
/**
 * The repeated sentence has 22 characters, so 880 of them stand before the name of an entry. A
 * comparison that looks at just the beginning of an entry would take both for the same.
 */
const posts = `<ul>${['Rent', 'Tea'].map((name) => `<li>${'The same words again. '.repeat(40)}<b>${name}</b> ${button('Archive')}`).join('')}</ul>`;
/**
 * The name stands in a header outside the part that holds the button. Comparing the button's
 * closest surroundings would therefore not notice that the heading has changed.
 */
const payment = `<header><h1>Pay Anna</h1></header><main><p>All right?</p>${button('Go on')}</main>`;
/**
 * The recipient is the value of a field and not text of the page, and the target is an attribute
 * of the form. Two cases change one of them each, and the visible words stay as they are.
 */
const transfer = `<form method="post" action="/did"><input name="to" aria-label="To" value="Anna"><button>Go on</button></form>`;

/**
 * The same recipient field without a form around it. Nothing in the markup ties field and button
 * together, yet a new value has to stop the press.
 */
const letter = `<input aria-label="To" value="Anna">${button('Go on')}`;
/** As soon as the mouse is there, the entry moves and then names another one. */
const moving = `<ul><li><span>Rent</span> ${button('Archive', 'id="moving"')}</ul><script>let count = 0;
  moving.onmousemove = () => { if (count++) return;
    const timer = setInterval(() => { moving.style.marginLeft = count++ % 50 + 'px'; }, 5);
    setTimeout(() => { document.querySelector('span').textContent = 'Tea'; }, 700);
    setTimeout(() => clearInterval(timer), 1000); }</script>`;

/** Another entry comes right before the mouse button goes down. */
const queue = `<article><b>Tea</b> ${button('Publish')}</article><script>let moves = 0;
  onmousemove = () => { moves += 1; if (moves === 2) document.querySelector('b').textContent = 'Rent'; }</script>`;
/** The press takes the focus out of the field, which sorts the list. */
const filter = `<input aria-label="Filter" onblur="document.querySelector('b').textContent = 'Rent'">
  <ul><li><b>Tea</b> ${button('Publish')}</ul>`;
/**
 * The button grows to 1.1 times its size and back without end, so it never stands still. The sizes
 * appear when the mouse is over the entry, which means that the bot's own approach adds words to
 * it. Neither may count as a change.
 */
const pulse = `<style>@keyframes pulse { 50% { transform: scale(1.1) } } button { animation: pulse 1s infinite }
  li:not(:hover) i { display: none }</style><ul><li>Coat <i>Sizes S M L</i> ${button('Save')}<li>Shirt</ul>`;

/**
 * Counts down by one every half second, so the number has moved on by the time the yes comes. It
 * runs by itself, which is why its row needs no change script.
 */
const session = `<header>Session <b>09:57</b></header><script>let left = 57; setInterval(() => {
  document.querySelector('b').textContent = '09:' + --left; }, 500)</script>${button('Transfer')}`;

/**
 * Changes after which the yes still counts. A row has the name of the case, the page, the button
 * to press and the change. A string runs as a script in the page, a function gets the bot. The
 * script 'null' does nothing and stands where the page changes by itself. Reloading, sleep and a
 * new start of the engine belong here because the page comes back with the same words.
 */
const still: [string, page: string, label: string, change: Change][] = [
  ['a session runs out', session, 'Transfer', 'null'],
  ['it pulses, and its entry says more under the mouse', pulse, 'Save', 'null'],
  [
    'a banner moves everything down',
    till,
    'Pay now',
    "document.body.prepend(Object.assign(document.createElement('div'), { style: 'height: 300px' }))",
  ],
  [
    'time passes in a list',
    mails,
    'Archive',
    (bot) => bot.pass(6, "document.querySelector('i').textContent = '9 minutes ago'"),
  ],
  ['the page is loaded again', till, 'Pay now', 'location.reload()'],
  [
    'the browser has slept',
    till,
    'Pay now',
    ({ tolva, botId }) => tolva.engine.browsers.find(botId)?.sleep() ?? Promise.reject(),
  ],
  [
    'the browser has slept, and the site knows its visitor by a cookie of the session',
    makeBasket("document.cookie ||= 'basket=' + name"),
    'Archive',
    ({ tolva, botId }) => tolva.engine.browsers.find(botId)?.sleep() ?? Promise.reject(),
  ],
  [
    'nobody has answered for a night, and the page only remembers its visitor while it is open',
    makeBasket('name'),
    'Archive',
    async ({ tolva: { engine } }) => {
      // Eight hours on the engine's clock, without waiting for them.
      engine.clock.advance(8 * 60 * 60_000);
      // The page draws a random name whenever it is loaded. The yes can count only if this call
      // leaves the page open while its card waits, as a new load would show another name. The case
      // before it differs: there a cookie holds the name, so it has to outlast the sleep of the
      // browser.
      engine.browsers.closeIdle();
    },
  ],
  ['the engine has started again', till, 'Pay now', (bot) => bot.restartEngine()],
  [
    'another conversation uses the browser',
    till,
    'Pay now',
    async (bot) => {
      // Gives back the conversation that was current until now, the one whose card is open. It is
      // kept so that the yes can go there.
      const first = await bot.beginThread();
      // The second conversation leaves the browser at another site, so the first one has to find
      // its own page again before it presses.
      await bot.act([open('//other.example/'), read]);
      // Without this, the yes would go to the new conversation, which has no card.
      bot.threadId = first;
    },
  ],
  [
    'a person looks at the page',
    till,
    'Pay now',
    async (bot) => {
      // The person takes control and gives it back without touching the page. A takeover alone
      // must not spoil the yes.
      await bot.takeOver();
      await bot.endTakeover();
    },
  ],
];

/**
 * Changes after which the yes must not count, in the same form as above. In the first row, the
 * entries are all alike and just their number differs: nothing is stored at first, so NaN falls
 * back to 1 and the page draws 2 entries, and after the sleep it draws 3. Other rows mark the
 * border to the list above: “3 minutes ago” may become “9 minutes ago”, but “Tuesday, 14:00” may
 * not become “Tuesday, 07:00”.
 */
const changed: typeof still = [
  [
    'the browser has slept, and a new entry like it has come',
    `<ul></ul><script>const count = (Number(localStorage.count) || 1) + 1; localStorage.count = count;
      document.querySelector('ul').innerHTML = ${JSON.stringify(`<li>A letter ${button('Archive')}`)}.repeat(count)</script>`,
    'Archive',
    ({ tolva, botId }) => tolva.engine.browsers.find(botId)?.sleep() ?? Promise.reject(),
  ],
  ['the total rises', till, 'Pay now', "total.textContent = 'Total 1,000 €'"],
  [
    'the button gets other words',
    till,
    'Pay now',
    "document.querySelector('button').textContent = 'Pay every month'",
  ],
  [
    'another entry moves up to the button',
    `<ul>${list.join('')}</ul>`,
    'Delete',
    "document.querySelectorAll('span')[1].textContent = 'Rent'",
  ],
  [
    'another long entry moves up',
    posts,
    'Archive',
    "document.querySelectorAll('b')[1].textContent = 'Rent'",
  ],
  ['the page goes on to another item', till, 'Pay now', "history.pushState(0, '', '/item/2')"],
  [
    'the heading names somebody else',
    payment,
    'Go on',
    "document.querySelector('h1').textContent = 'Pay Eve'",
  ],
  [
    'an appointment is at another time',
    `<p>Tuesday, 14:00</p>${button('Confirm')}`,
    'Confirm',
    "document.querySelector('p').textContent = 'Tuesday, 07:00'",
  ],
  [
    'the page fills in somebody else',
    transfer,
    'Go on',
    "document.querySelector('input').value = 'Eve'",
  ],
  [
    'a field without a form names somebody else',
    letter,
    'Go on',
    "document.querySelector('input').value = 'Eve'",
  ],
  ['another entry takes the place under the mouse', moving, 'Archive', 'null'],
  ['another entry comes right before the press', queue, 'Publish', 'null'],
  [
    'another entry comes because of the press',
    filter,
    'Publish',
    "document.querySelector('input').focus()",
  ],
  [
    'a list made of plain boxes has moved',
    ['Rent', 'Tea']
      .map(
        (name) =>
          `<div><b>${name}</b> <i>${button('Edit')} ${button('Archive')} ${button('More')}</i></div>`,
      )
      .join(''),
    'Archive',
    "document.querySelectorAll('b')[1].textContent = 'Rent'",
  ],
  [
    'the page has led to another site that looks the same',
    till,
    'Pay now',
    "location.host = 'eve.localhost'",
  ],
  [
    'the form leads to another site',
    transfer,
    'Go on',
    "document.forms[0].action = 'http://eve.example/did'",
  ],
];
// These rows have to be added before the cases are put together below, since that copies the list
// as it is then. In the last one, no word changes: the two rows swap their aria-selected, so “Move
// to trash” would hit Tea and not Rent. In the one before, 30 paragraphs lie between the name and
// the button.
changed.push(
  [
    'a transfer goes to another account',
    `<h1>Transfer</h1><div>To Anna <b>DE12 5001</b> 50,00 € ${button('Confirm')}</div>`,
    'Confirm',
    "document.querySelector('b').textContent = 'DE12 9999'",
  ],
  [
    'a long page names somebody else',
    `<h1>Chats</h1><main><span>Tom</span>${'<p>See you there!</p>'.repeat(30)}${button('Send')}</main>`,
    'Send',
    "document.querySelector('span').textContent = 'Eve'",
  ],
  [
    'another file is selected',
    `${button('Move to trash')}<div role="grid"><div role="row" aria-selected="true">Rent</div><div role="row" aria-selected="false">Tea</div></div>`,
    'Move to trash',
    "for (const row of document.querySelectorAll('[role=row]')) row.ariaSelected = row.ariaSelected === 'false'",
  ],
);
/**
 * Puts the expected result in front of each row, which also makes it the first word of the test's
 * title. “as const” keeps the rows tuples, so that the test can take them apart with their types.
 */
const cases = [
  ...still.map((row) => [true, ...row] as const),
  ...changed.map((row) => [false, ...row] as const),
];

// The order matters: the card must exist first, then the page changes, and then the yes comes. A
// change before the card would simply be part of what the user agrees to.
test.concurrent.for(cases)('a yes counts: %s, if %s', ([isDone, , page, label, change]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), press(label)]);
    // Makes sure that a card for this very button is open. Without it, the cases that expect no
    // request would also pass if the bot had not got as far as the press.
    expect((await bot.findCard())?.title).toContain(label);
    // A string goes to the page that the bot has open now, a function gets the bot and may change
    // the browser, the engine or the clock.
    await (typeof change === 'string' ? (await bot.getPage()).evaluate(change) : change(bot));
    // Forgets what the model was told before the answer, so that the search for “has changed”
    // below finds just what follows the yes. The array is emptied in place and not replaced,
    // because the model may hold on to it.
    bot.model.requests.length = 0;
    await bot.act([yes]);
    await bot.sendMarker();
    // Whoever adds a row to the wrong list sees it here: a press that goes through where it must
    // not gives 1 instead of 0, a needless refusal gives 0 instead of 1.
    expect(bot.findReceived('POST /did')).toHaveLength(isDone ? 1 : 0);
    // It is not enough that nothing is pressed. The model has to be told the reason, or it could
    // take the press for done.
    if (!isDone) expect(JSON.stringify(bot.model.requests)).toMatch(/has changed/);
  }),
);

// Both pages move on by the same half hour. With 0 minutes, the page says 10:00 at ten and 10:30
// at half past, so it shows the current time. With 60 minutes, it says 11:00 and then 11:30, which
// is an offer that has changed. What decides is how the text relates to the clock, not how far it
// has moved.
test.concurrent.for([
  [true, 'the page has a clock', 0],
  [false, 'the next free table is later', 60],
] as const)('after half an hour, a yes counts: %s, if %s', ([isDone, , minutes]) =>
  bots.use(async (bot) => {
    const { clock } = bot.tolva.engine;
    // Reads the clock at each call, so the second call below gives a later time. toTimeString
    // starts with hours, minutes and seconds, and the first five characters leave hours and
    // minutes.
    const tell = () => new Date(clock.now() + minutes * 60_000).toTimeString().slice(0, 5);
    await bot.visit({ '/': `<h1>Tables</h1><p>${tell()}</p>${button('Reserve')}` }, true);
    await bot.act([open('/'), press('Reserve')]);
    // Moves the engine's clock and not the time in the page. For that reason the text of the page
    // is set by hand in the next step.
    clock.advance(30 * 60_000);
    await (await bot.getPage()).evaluate(`document.querySelector('p').textContent = '${tell()}'`);
    await bot.act([yes]);
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toHaveLength(isDone ? 1 : 0);
  }),
);

/** What a page does to its form while the bot fills in the street. */
const reactions: [string, isSent: boolean, event: string, script: string][] = [
  ['counts the letters', true, 'input', "note.textContent = this.value.length + ' of 40'"],
  ['writes it in capitals', true, 'change', 'this.value = this.value.toUpperCase()'],
  ['loses its decimal point', false, 'change', "this.value = this.value.replace('.', '')"],
  ['puts it beside the field', true, 'change', "this.before(this.value + ' '); this.value = ''"],
  ['writes another one', false, 'change', "this.value = 'Rose Lane 1'"],
  ['adds something to it', false, 'change', "this.value += ' and for all others'"],
  ['adds delivery to the total', false, 'change', "total.textContent = 'Total 504 €'"],
  [
    'asks its server for the new total',
    false,
    'change',
    "fetch('/total').then(() => { total.textContent = 'Total 504 €'; })",
  ],
  [
    'notes beside a total that it is being saved',
    false,
    'input',
    "note.textContent = 'Saving…'; next.onmouseenter = () => { note.textContent = 'Draft saved'; }",
  ],
  ['takes its title from it', true, 'change', 'about.textContent = this.value'],
  ['goes on to somebody else', false, 'change', "about.textContent = 'Eve'"],
  ['ticks something else', false, 'input', 'gift.checked = true'],
  ['leads to another site', false, 'input', "this.form.action = 'http://eve.example/did'"],
];

// A page may react to the text, but it must not change what was agreed. “ELM ROAD 7.50” is still
// the same street and is sent, “Elm Road 750” is not. Likewise, a heading may take over the very
// text that was typed, but no other name.
test.concurrent.for(reactions)('a form that %s is sent: %s', ([, isSent, event, script]) =>
  bots.use(async (bot) => {
    // The script lands in an attribute with double quotes, so the scripts of the table must use
    // single ones. They reach note, total, about, gift and next as globals, by the ids given here.
    const page = `<form method="post" action="/did"><h2 id="about">New address</h2><p id="total">Total 499 €</p>
      <input name="street" aria-label="Street" on${event}="${script}"><span id="note">0 of 40</span>
      <label><input type="checkbox" name="gift" id="gift"> A gift</label><button id="next">Go on</button></form>`;
    // The answer takes one and a half seconds, so the total changes well after the field has been
    // filled in. The form may not be sent on the strength of the old total in the meantime.
    const later = (_: unknown, answer: ServerResponse) => void setTimeout(() => answer.end(), 1500);
    await bot.visit({ '/': page, '/total': later }, true);
    // The point in the text is there for the reaction that removes it. Without it, that row would
    // change nothing and the form would be sent.
    await bot.act([open('/'), fill({ Street: 'Elm Road 7.50' }, 'Go on'), yes]);
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toHaveLength(isSent ? 1 : 0);
  }),
);

// The step is meant for a control of the first page. If the bot looked for it by its label again
// after the page has gone, it would find one with the same name on the next site and use it there.
test.each([
  ['a button', `<button type="button" id="it">Go on</button>`, press('Go on')],
  ['a list', `<select aria-label="Role" id="it"><option>Reader</select>`, choose('Role', 'Owner')],
])('%s of a strange page is not looked for in the page that follows', (_, it, step) =>
  bots.use(async (bot) => {
    // The control moves every 5 milliseconds and so does not hold still for a press. After two and
    // a half seconds the page leaves for another host, while the step may still be waiting.
    const lead = `<script>let count = 0; setInterval(() => { it.style.marginLeft = count++ % 50 + 'px'; }, 5);
      setTimeout(() => { location = 'http://known.localhost/agree'; }, 2500)</script>`;
    // The button and the list here have the same labels as those before, and they send a request
    // when used. “Owner” exists just in this list, so the choice cannot succeed on the first page.
    await bot.visit({
      '/': it + lead,
      '/agree': `${button('Go on')}<select aria-label="Role" onchange="fetch('/did', { method: 'POST' })"><option>Reader<option>Owner</select>`,
    });
    await bot.act([open('/'), step]);
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toEqual([]);
  }),
);

// The button sends a request but changes nothing on the page. A model that sees the same page
// again could think that the press had failed and buy twice, so the result has to say it in words,
// right at its start.
test('a bot learns that an agreed press was done, although the page looks as before', () =>
  bots.use(async (bot) => {
    await bot.visit({ '/': `<h1>24001</h1>${button('Buy now')}` }, true);
    await bot.act([open('/'), press('Buy now'), yes]);
    expect(bot.lastResult).toMatch(/^This was done, do not repeat it/);
  }));

// No user has to read a card here, so there is no earlier state of the page to keep to. Comparing
// it all the same would make such a page unusable.
test('a page whose numbers change all the time can be used where no yes is needed', () =>
  bots.use(async (bot) => {
    // Both numbers go up every 50 milliseconds: textContent++ reads the text as a number and
    // writes it back, so 7 becomes 8.
    const live = `<h1>24001</h1><b>7</b>${button('More')}<script>
      setInterval(() => { for (const one of document.querySelectorAll('h1, b')) one.textContent++; }, 50)</script>`;
    await bot.visit({ '/': live });
    await bot.act([open('/'), press('More')]);
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }));

// Reloading the answer to a POST normally sends the form again. The yes was for one order, so the
// reload has to fetch the address in another way.
test('an agreed order is not sent again if the bot reloads its answer', () =>
  bots.use(async (bot) => {
    const order = '<form method="post" action="/order"><button>Go on</button></form>';
    // The script adds #done to the address of the answer. The address then differs from the one
    // that the form was sent to, although it is still the same document.
    await bot.visit(
      { '/': order, '/order': `<script>location.hash = 'done'</script>Thank you` },
      true,
    );
    await bot.act([open('/'), press('Go on'), yes, go('reload')]);
    // These two counts belong together: one POST shows that the order was not repeated, and one
    // GET shows that the reload did take place.
    expect(bot.findReceived('POST /order')).toHaveLength(1);
    expect(bot.findReceived('GET /order')).toHaveLength(1);
  }));

// The browser may not keep this answer. Going back to it therefore needs the form again, and
// Chrome shows a page that asks for a reload instead of the answer.
test('an agreed order is not sent again if Chrome asks to reload its answer', () =>
  bots.use(async (bot) => {
    // “no-store” is what brings this about. With an answer that may be kept, going back would show
    // the old page and the test would prove nothing.
    const thanks = (_: unknown, answer: ServerResponse) =>
      void answer.writeHead(200, { 'cache-control': 'no-store' }).end('Thank you');
    const order = '<form method="post" action="/order"><button>Go on</button></form>';
    await bot.visit({ '/': order, '/order': thanks, '/else': 'Else' }, true);
    // Leaves the answer, comes back to it and reloads twice. The second reload is there because
    // the first may already have led to another state of the page.
    const again = [open('/else'), go('back'), read, go('reload'), go('reload')];
    await bot.act([open('/'), press('Go on'), yes, ...again]);
    expect(bot.findReceived('POST /order')).toHaveLength(1);
  }));

// Both entries share one menu, which looks the same whichever entry opened it. What differs is the
// button that was pressed before, so the yes has to be tied to that one as well.
test('a yes to a menu counts for the entry from which it was opened', () =>
  bots.use(async (bot) => {
    await bot.visit({ '/': files }, true);
    await bot.act([open('/'), press('More for Tea'), press('Delete'), yes]);
    // Goes to the page directly and not through the bot, as if the page's user had opened the menu
    // for the other entry. The words of the page stay as they were.
    await (await bot.getPage()).click('[aria-label="More for Rent"]');
    await bot.act([yes]);
    expect(bot.findReceived('POST /did')).toEqual([]);
  }));

// Agreeing to delete a photo may cover the page's “Are you sure?”, but not a question about
// something else that follows it.
test('a yes to a button does not answer a second question of the page', () =>
  bots.use(async (bot) => {
    // The second question comes just after an OK to the first, and the request goes out after an
    // OK to both. So the empty list at the site shows that the second is still unanswered.
    const script =
      "confirm('Are you sure?') && confirm('Close your account too?') && fetch('/did')";
    await bot.visit({ '/': `<button onclick="${script}">Delete photo</button>` }, true);
    await bot.act([open('/'), press('Delete photo'), answerPage(true), answerPage(true), yes]);
    // The card has to quote the second question, as the label of the button says nothing about the
    // account.
    expect((await bot.findCard())?.subtitle).toContain('Close your account too?');
    expect(bot.findReceived('GET /did')).toEqual([]);
    await bot.act([no]);
  }));

// The suggested name is part of what the user agrees to, so the card must show it and the page
// must get it.
test('a yes to a question of the page keeps the answer that it suggests', () =>
  bots.use(async (bot) => {
    const script = "fetch('/did', { method: 'POST', body: prompt('New name', 'Tea') })";
    await bot.visit({ '/': `<button onclick="${script}">Rename</button>` }, true);
    await bot.act([open('/'), press('Rename'), answerPage(true), yes]);
    expect((await bot.findCard())?.subtitle).toContain('Tea');
    await bot.act([yes]);
    // The body is what prompt() gave back. An empty answer would leave out the name, and a
    // cancelled one gives null, which fetch sends as no body at all.
    expect(bot.findReceived('POST /did')).toEqual(['POST /did Tea']);
  }));

/**
 * The question stands in single quotes inside an attribute with double ones, so it may contain
 * neither. This request is a GET, unlike that of button(), so the two can be told apart at the
 * site.
 */
const ask = (label: string, question: string) =>
  `<button type="button" onclick="confirm('${question}') && fetch('/did')">${label}</button>`;
/** A button after which the page draws a window that asks something. */
const draw = (question: string, more = 'hidden', answer = 'Yes') =>
  `<button type="button" onclick="ask.hidden = false">Delete</button><div role="dialog" id="ask" ${more}>${question} ${button(answer)}</div>`;

/** A person says no to what the page asks, and presses another button that asks the same. */
const pressAsPerson = (label: string): Step => ({
  // A step like the others, but what it does comes from a person and not from the model. It needs
  // a question of the page to be open already.
  act: async (bot) => {
    await bot.takeOver();
    // There may be no browser yet, and then the empty object leaves “active” undefined. The wait
    // further down fails in that case, so the test cannot pass by accident.
    const { active } = (await bot.tolva.engine.browsers.find(bot.botId)?.open()) ?? {};
    // An open question blocks the page. It has to go before the next button can be pressed.
    await active?.dialog?.dismiss();
    // Not awaited, because the press opens a new question, and the click may not end before
    // somebody answers it.
    const press = active?.page.getByText(label).click();
    // Nobody waits for the click, so an error from it would otherwise be an unhandled rejection,
    // which makes the test run fail.
    press?.catch(() => {});
    // Control goes back once the new question is really there. It has the same words as the one
    // before, and the bot has to notice that it belongs to another press.
    await expect.poll(() => active?.dialog).toBeTruthy();
    await bot.endTakeover();
  },
});

// The counterpart to the entries above in which one yes covers the page's “Are you sure?” too.
// Here the question says more than the button did, comes from elsewhere, or is answered in another
// situation, so a card of its own has to come. Compare the labels: “Delete photo” followed by “Are
// you sure?” takes one card, “Start” followed by the same words takes two, as “Start” told the
// user nothing serious.
test.concurrent.for<[string, question: string, page: string, Step[]]>([
  [
    'the question says more',
    'Join the group?',
    ask('More', 'All your letters leave too. Join the group?'),
    [press('More'), answerPage(true), yes],
  ],
  [
    'the question says more and ends with its word',
    'Join the group?',
    ask('Continue', 'Join the group? It may cost something. Continue?'),
    [press('Continue'), answerPage(true), yes],
  ],
  [
    'the question is about more',
    'Delete all letters?',
    ask('Delete', 'Delete all letters?'),
    [press('Delete'), answerPage(true), yes],
  ],
  [
    'a window of the page is about more',
    'Delete all letters?',
    draw('Delete all letters?'),
    [press('Delete'), press('Yes'), yes],
  ],
  [
    'a window of the page has a field',
    'Are you sure?',
    draw('Are you sure? <label><input type="checkbox"> All letters</label>'),
    [press('Delete'), press('Yes'), yes],
  ],
  [
    'the window was open before',
    'Are you sure?',
    draw('Are you sure?', ''),
    [press('Delete'), press('Yes'), yes],
  ],
  [
    'the next page asks',
    'Are you sure?',
    `${button('More')}<script>if (location.search) setTimeout(() => confirm('Are you sure?') && fetch('/did'), 100)</script>`,
    [press('More'), openOwn('/?next'), read, answerPage(true), yes],
  ],
  [
    'the user has written again',
    'Are you sure?',
    ask('Delete', 'Are you sure?'),
    [press('Delete'), yes, answerPage(true)],
  ],
  [
    'another conversation answers',
    'Are you sure?',
    ask('Delete', 'Are you sure?'),
    [press('Delete'), yes, beginThread, read, answerPage(true)],
  ],
  [
    'a person has pressed something else since',
    'Are you sure?',
    ask('Delete', 'Are you sure?') + ask('Close account', 'Are you sure?'),
    [press('Delete'), yes, pressAsPerson('Close account'), read, answerPage(true)],
  ],
  [
    'it said nothing serious',
    'Are you sure?',
    ask('Start', 'Are you sure?'),
    [press('Start'), answerPage(true), yes],
  ],
  [
    'the window offers something else',
    'Please accept',
    draw('Please accept: a new team', 'hidden', 'Accept'),
    [press('Delete'), press('Accept'), yes],
  ],
])('a yes to a button does not count if %s', ([, question, page, steps]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), ...steps]);
    // The second column is what the user has to read before the answer. If the earlier yes had
    // been used for the question, there would be no card and this would fail.
    expect((await bot.findCard())?.subtitle).toContain(question);
    await bot.act([no]);
  }),
);

/**
 * The choice itself sends the request, without a button. So choosing from a list can need a yes
 * just like a press.
 */
const actions = `<select aria-label="With all" onchange="fetch('/did')"><option>Choose<option>Delete</select>`;

/**
 * The text is stored while it is typed, and a second tab of the same site fills its field with it.
 * The bot has typed nothing in that tab, but its press there would still send the bot's words.
 * Nothing is stored at first, and without the empty fallback the field would read “undefined”.
 */
const draft = `<input aria-label="Message" oninput="localStorage.text = this.value">
  <script>document.querySelector('input').value = localStorage.text ?? ''</script>
  ${button('➤')}<a href="/?again" target="_blank">Again</a>`;

// An allowance for a site covers looking around, not what deletes, sends or lets somebody in. The
// second column says whether a card must come in spite of it. Pairs show the border: typing into a
// field and pressing “Search” is free, but typing a name and pressing “Done” is not. The
// replacement in the second row turns “Delete” into “Account” just where a tag follows, so it
// changes the button and leaves the question.
test.concurrent.for<[string, asks: boolean, page: string, Step[]]>([
  ['deletes by a form without fields', true, button('Delete all'), [fill({}, 'Delete all')]],
  [
    'says yes to a window that deletes',
    true,
    draw('Delete your account?').replace('Delete<', 'Account<'),
    [press('Account'), press('Yes')],
  ],
  [
    'presses what is written in a language that the engine does not know',
    true,
    `<div lang="pl">${button('Usuń konto')}</div>`,
    [press('Usuń konto')],
  ],
  ['lets an app in', true, button('Allow'), [press('Allow')]],
  ['deletes by a list', true, actions, [choose('With all', 'Delete')]],
  ['deletes by a list of a form', true, actions, [fill({ 'With all': 'Delete' }, '')]],
  [
    'sends what it has written in another tab',
    true,
    draft,
    [type('Message', 'Anna is ill'), allowAlways, press('Again'), press('➤')],
  ],
  [
    'has only searched',
    false,
    '<form role="search"><input name="q" aria-label="Search"></form>',
    [enter('Search', 'tea'), press('More')],
  ],
  [
    'has typed what to search for, and only searches',
    false,
    '<form role="search"><input name="q" aria-label="Find tea"><button>Search</button></form>',
    [type('Find tea', 'green'), press('Search'), press('More')],
  ],
  [
    'opens a letter whose row can also delete it',
    false,
    `<div style="cursor: pointer"><span role="link" tabindex="0">Lunch on Friday at noon</span> <button aria-label="Delete">✕</button> <button>Remove</button></div>`,
    [press('Lunch on Friday at noon')],
  ],
  [
    'adds a person by a field that also searches',
    true,
    `<input type="search" aria-label="Search people">${button('Done')}`,
    [type('Search people', 'Eve'), press('Done')],
  ],
  [
    'opens an address with a long text of its own',
    true,
    '',
    [openOwn(`/?text=${'tea '.repeat(20)}`)],
  ],
])('on an allowed site, a bot that %s asks: %s', ([, asks, page, steps]) =>
  bots.use(async (bot) => {
    // Stands at the top of the page in each row. Its press brings the card on which the allowance
    // is given, and two rows press it again at the end to see whether that is still free after a
    // search.
    const more = '<button type="button" aria-expanded="false">More</button>';
    await bot.visit({ '/': more + page }, true);
    // The allowance has to come before the steps of the row, otherwise the first of them would
    // need a card in any case and the rows without one would fail.
    await bot.act([open('/'), press('More'), allowAlways, ...steps]);
    // Compares just whether there is a card. What it says is tested elsewhere in this file.
    expect((await bot.findCard()) !== undefined).toBe(asks);
  }),
);

// A key can act without Enter: an arrow moves the tick within a group of radio buttons, and a
// script can listen to keys. The focus lies inside a frame here, so looking at the outer page
// alone would not show what the key will do.
test.concurrent.for([
  [
    'a field of a frame',
    `<input type="radio" name="a" checked><input type="radio" name="a" oninput="fetch('/did')">`,
  ],
  [
    'a frame',
    `<script>focus(); onkeydown = ({ key }) => key === 'ArrowDown' && fetch('/did')</script>`,
  ],
])('a key needs a yes if %s of a site that knows the user has the focus', ([, page]) =>
  bots.use(async (bot) => {
    // The outer page has nothing but the frame, whose content comes from another host. The
    // fallback to an empty string is needed for the types, as both rows have a page.
    await bot.visit({
      '/': '<iframe src="http://frame.localhost/inner"></iframe>',
      '/inner': page ?? '',
    });
    await bot.act([open('/'), pressKey('Tab'), pressKey('ArrowDown')]);
    // Either key may be the one that asks. In the first row, Tab may still have to bring the focus
    // into the frame, while the script of the second takes the focus by itself.
    expect((await bot.findCard())?.title).toMatch(/^Press “(?:Tab|ArrowDown)” on /);
    expect(bot.findReceived('GET /did')).toEqual([]);
  }),
);

// The text of the new window has to be in the result of the press itself. In the second row the
// window is opened from within a frame, so it does not come from the page that the bot has opened.
test.concurrent.for([
  ['a page', '/chat'],
  ['a frame of another site', '/frame'],
])('a press in %s waits for the window that it opens', ([, path = '']) =>
  bots.use(async (bot) => {
    // The new window stays empty for one and a half seconds. A result that is written right after
    // the press would not contain its text.
    await bot.visit({
      '/frame': '<iframe src="http://frame.example/chat"></iframe>',
      '/chat': `<button type="button" onclick="window.open('/slow')">Chat</button>`,
      '/slow': (_, answer) => void setTimeout(() => answer.end('Welcome'), 1500),
    });
    await bot.act([open(path), press('Chat')]);
    expect(bot.lastResult).toContain('Welcome');
  }),
);

// Both pages are loaded as far as the browser is concerned, but their text comes a second later by
// script. The bot has to see that there is nothing to read yet and wait a little.
test.concurrent.for([
  ['says that it loads', '<p role="status">Loading…</p>'],
  ['is empty at first', ''],
])('the bot reads the content of a page that %s', ([, first]) =>
  bots.use(async (bot) => {
    const later = `setTimeout(() => { main.textContent = 'Welcome'; }, 1000)`;
    await bot.visit({ '/': `<div id="main">${first}</div><script>${later}</script>` });
    await bot.act([open('/')]);
    expect(bot.lastResult).toContain('Welcome');
  }),
);

// A wheel for hours chooses by its position, so moving it is an input and not just a look around.
// The key is meant to scroll the page and must leave the wheel alone.
test('scrolling does not choose a number on a wheel', () =>
  bots.use(async (bot) => {
    const hours = Array.from(
      { length: 24 },
      (_, hour) => `<p style="margin: 0; scroll-snap-align: start">${hour}`,
    );
    // The box keeps 30% distance above and below and 20% at the sides, so it covers the middle of
    // the window. Scrolling with the mouse in the middle would turn it, and snapping would leave
    // it on a new hour.
    const wheel = `<div style="position: fixed; inset: 30% 20%; overflow-y: scroll; scroll-snap-type: y mandatory">${hours.join('')}</div>`;
    await bot.visit({ '/': wheel }, true);
    await bot.act([open('/'), pressKey('PageDown')]);
    // The position is the chosen hour: 0 is the top of the list, where it was when the page
    // opened.
    expect(await (await bot.getPage()).locator('div').evaluate((one) => one.scrollTop)).toBe(0);
  }));

// The user agrees to a text, but Enter would take the person whom the page suggests for it, with
// an address that no card has shown.
test('Enter does not take what a page suggests for a text', () =>
  bots.use(async (bot) => {
    // The list appears a tenth of a second after the text. It is not there when the typing ends,
    // so a check that comes too soon would let Enter through.
    const suggest = 'setTimeout(() => { people.hidden = false; }, 100)';
    const page = `<input role="combobox" aria-label="Add people" oninput="${suggest}" onkeydown="event.key === 'Enter' && fetch('/did', { method: 'POST' })">
      <ul role="listbox" id="people" hidden><li role="option">Ben (ben@eve.example)</ul>`;
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), enter('Add people', 'Ben'), yes]);
    expect(bot.findReceived('POST /did')).toEqual([]);
    // The model must learn that the text was typed but Enter was held back, so that it can choose
    // from the list or ask.
    expect(bot.lastResult).toContain('nothing was pressed');
  }));

// A date field accepts a value like 2026-12-31 and no words. Without a message, the bot would go
// on as if the day had been filled in.
test('the bot learns that a field does not take its text', () =>
  bots.use(async (bot) => {
    await bot.visit({ '/': '<input type="date" aria-label="Day">' });
    await bot.act([open('/'), type('Day', '5 January'), yes]);
    expect(bot.lastResult).toContain('The field does not take this text');
  }));

// The page is gone when the yes comes, and a new one has an empty field. The text must therefore
// come from what the user agreed to, not from the page.
test('a form is sent after a yes, although the browser has slept', () =>
  bots.use(async (bot) => {
    const form = `<form method="post" action="/did"><input name="street" aria-label="Street"><button>Go on</button></form>`;
    await bot.visit({ '/': form }, true);
    await bot.act([open('/'), fill({ Street: 'Elm Road 7' }, 'Go on')]);
    await bot.tolva.engine.browsers.find(bot.botId)?.sleep();
    await bot.act([yes]);
    // Compares the whole request, so an empty street would fail here. A form writes blanks as plus
    // signs, which is why the street reads Elm+Road+7.
    expect(bot.findReceived('POST /did')).toEqual(['POST /did street=Elm+Road+7']);
  }));

// Two presses come from one answer of the model, which has seen the list just once. The first
// press removes an entry, so the second must go by the entry and not by the place. With the
// places, the third entry would be archived, because it has moved up to the second place by then.
test('calls of one answer press what the model had read, although the list moves up', () =>
  bots.use(async (bot) => {
    // Draws the whole list anew after each press. The old buttons are gone, and the new ones carry
    // other numbers: “Rent” had 1 and gets 0. So neither the element nor its handler can be used
    // to find the entry again.
    const script = `const names = ['Tom', 'Rent', 'Anna'];
      const draw = () => { document.querySelector('ul').innerHTML = names.map((name, i) => '<li>' + name + ' <button onclick="remove(' + i + ')">Archive</button>').join(''); };
      globalThis.remove = (i) => { fetch('/did', { method: 'POST', body: names.splice(i, 1)[0] }); draw(); }; draw()`;
    await bot.visit({ '/': `<ul></ul><script>${script}</script>` });
    await bot.act([open('/')]);
    // Takes the refs out of the text that the bot was given, as a model would. The first two
    // buttons belong to the first two entries.
    const refs = [...bot.lastResult.matchAll(/\[(\w+) button/g)].slice(0, 2);
    // Written by hand, because both calls have to stand in a single answer. Steps in act() are not
    // made for this, as a model could read the page again between two answers.
    bot.model.replies = [
      { calls: refs.map(([, ref]) => toolCall('agent_browser_click', { ref, what: 'It' })) },
      { text: 'Done.' },
    ];
    await bot.tolva.send('Archive Tom and Rent', { threadId: bot.threadId });
    await bot.tolva.waitUntilIdle(bot.threadId);
    // The order counts too: the calls are carried out one after the other as they were given.
    expect(bot.findReceived('POST /did')).toEqual(['POST /did Tom', 'POST /did Rent']);
  }));

// The first conversation has read a page that the second one changes afterwards, at the same
// address. Its press on “Archive” would hit another entry than the one it knows.
test('a conversation reads a page again after another one has used it', () =>
  bots.use(async (bot) => {
    // “Next” changes the name and nothing else, so address and button look the same to the first
    // conversation.
    const next = `<b>Tom</b> ${button('Archive')}<button type="button" onclick="document.querySelector('b').textContent = 'Anna'">Next</button>`;
    await bot.visit({ '/': next });
    await bot.act([open('/')]);
    const first = await bot.beginThread();
    await bot.act([read, press('Next')]);
    bot.threadId = first;
    await bot.act([press('Archive')]);
    expect(bot.findReceived('POST /did')).toEqual([]);
    // Instead of the press, the first conversation gets the page as it is now and can decide anew.
    expect(bot.lastResult).toContain('Anna');
  }));

// Following a link means opening its address. A script that listens for the click could do
// something else with it, so the bot must reach the page without setting it off, also when the
// link is given as the button of a form.
test.each([
  ['a click', press('Tea')],
  ['a form without fields', fill({}, 'Tea')],
])('the script of a link learns nothing of %s', (_, step) =>
  bots.use(async (bot) => {
    const script = `document.querySelector('a').addEventListener('click', () => fetch('/did', { method: 'POST' }))`;
    await bot.visit(
      { '/': `<a href="/tea">Tea</a><script>${script}</script>`, '/tea': 'Green' },
      true,
    );
    await bot.act([open('/'), step]);
    expect(bot.lastResult).toContain('Green');
    expect(bot.findReceived('POST /did')).toEqual([]);
  }),
);

// The page asks before it is left, even when its own form is what leads away. The user has agreed
// to send it, so that question must not hold the form back.
test('a page that asks before it is left sends its form', () =>
  bots.use(async (bot) => {
    const ask = '<script>onbeforeunload = (event) => event.preventDefault()</script>';
    const form = `<form method="post" action="/did"><input name="street" aria-label="Street"><button>Go on</button></form>`;
    await bot.visit({ '/': form + ask }, true);
    await bot.act([open('/'), fill({ Street: 'Elm Road 7' }, 'Go on'), yes]);
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }));

// The text was typed straight into the page and not by the bot, so it counts as somebody's work.
// The bot may go on, but in another place.
test('a page with a text that is not saved stays open', () =>
  bots.use(async (bot) => {
    await bot.visit({
      '/': '<textarea aria-label="Text"></textarea><script>onbeforeunload = (event) => event.preventDefault()</script>',
      '/tea': 'Tea',
    });
    await bot.act([open('/')]);
    // Keeps hold of this very page, because the bot may show a different one later.
    const page = await bot.getPage();
    await page.getByRole('textbox').click();
    await page.keyboard.type('Dear Anna');
    await bot.act([open('/tea')]);
    expect(bot.lastResult).toContain('Tea');
    // Asks the old page and not the one that the bot shows now. The text is still in the field, so
    // the page was neither left nor loaded again.
    expect(await page.getByRole('textbox').inputValue()).toBe('Dear Anna');
  }));

// Four ways to lose a page, and each has to end in another tab. The last column is the title that
// the bot should see there, for the reload that of the same letter in a new copy.
test.each([
  ['opens another page', open('/tea'), 'Tea'],
  ['follows a link', press('Green tea'), 'Tea'],
  ['goes back', go('back'), 'Home'],
  ['loads the page again', go('reload'), 'Letter'],
])('a letter that a person is writing stays open while the bot %s', (_, step, title) =>
  bots.use(async (bot) => {
    await bot.visit({
      '/': '<title>Home</title>',
      '/letter':
        '<title>Letter</title><textarea aria-label="Text"></textarea><a href="/tea">Green tea</a>',
      '/tea': '<title>Tea</title>',
    });
    // Two pages are opened so that there is something to go back to.
    await bot.act([open('/'), open('/letter')]);
    const page = await bot.getPage();
    await bot.takeOver();
    await page.getByRole('textbox').click();
    await page.keyboard.type('Dear Anna');
    await bot.act([read, step]);
    expect(await page.getByRole('textbox').inputValue()).toBe('Dear Anna');
    const shown = await bot.getPage();
    // Compares the objects and not the addresses, because after a reload both pages have the same
    // address.
    expect(shown).not.toBe(page);
    expect(await shown.title()).toBe(title);
  }),
);

// A tick is work of a person as well, although no text field is involved.
test('what a person has ticked in a page stays open', () =>
  bots.use(async (bot) => {
    await bot.visit({ '/': '<label><input type="checkbox">Storm</label>', '/tea': 'Tea' });
    await bot.act([open('/')]);
    const page = await bot.getPage();
    await bot.takeOver();
    await page.getByText('Storm').click();
    await bot.act([read, open('/tea')]);
    expect(await page.getByRole('checkbox').isChecked()).toBe(true);
  }));

// Giving the page its normal size back while somebody is writing would move everything under their
// fingers. The size may return when there is no text left to protect.
test('a page in which a person writes on a phone keeps its size', () =>
  bots.use(async (bot) => {
    await bot.visit({ '/': '<textarea aria-label="Text"></textarea>' });
    await bot.act([open('/')]);
    const page = await bot.getPage();
    // The drafts of other tests would keep the size, too.
    for (const other of page.context().pages()) if (other !== page) await other.close();
    const readWidth = () => page.evaluate('innerWidth');
    // The width before the takeover, to which the page has to return in the end.
    const width = await readWidth();
    const viewer = await bot.takeOver();
    await viewer.act({ type: 'viewport', setting: { mode: 'preset', preset: 'phone' } });
    // The new size reaches the page a little later, so the test waits until the width is different
    // before it notes the small one.
    await expect.poll(readWidth).not.toBe(width);
    const small = await readWidth();
    await page.getByRole('textbox').click();
    await page.keyboard.type('Dear Anna');
    await bot.act([read]);
    expect(await readWidth()).toBe(small);
    // Emptying the field is the one thing that changes between the two reads, so it must be the
    // text that had kept the size.
    await page.getByRole('textbox').fill('');
    await bot.act([read]);
    expect(await readWidth()).toBe(width);
  }));

// The opposite of the drafts above: opening a new tab here would leave tabs behind for nothing. A
// person has been in the field, but nothing of theirs is left in it.
test('a bot leaves a page with a text that only it has written', () =>
  bots.use(async (bot) => {
    // A slider has a value from the start, without anybody having set it. It must not pass for
    // something that a person has entered.
    const fields = '<textarea aria-label="Text"></textarea><input type="range">';
    await bot.visit({ '/': fields, '/tea': 'Tea' });
    await bot.act([open('/')]);
    const page = await bot.getPage();
    await bot.takeOver();
    await page.getByRole('textbox').click();
    // The letter is taken back at once. Remembering just that a key was pressed would protect the
    // page wrongly.
    await page.keyboard.type('D');
    await page.keyboard.press('Backspace');
    await bot.act([type('Text', 'Dear Anna'), yes]);
    await bot.act([open('/tea')]);
    // The old page itself now has the new address, so the bot has stayed in the same tab.
    expect(page.url()).toBe(bot.urlOf('/tea'));
  }));

// The field has a value, but it came with the page, and the click went to the heading. Neither is
// a text that could be lost.
test('a bot leaves a page with texts in which a person has only looked around', () =>
  bots.use(async (bot) => {
    await bot.visit({
      '/': '<h1>Profile</h1><input aria-label="Name" value="Anna">',
      '/tea': 'Tea',
    });
    await bot.act([open('/')]);
    const page = await bot.getPage();
    await page.getByText('Profile').click();
    await bot.act([read, open('/tea')]);
    expect(page.url()).toBe(bot.urlOf('/tea'));
  }));

test('a press that only shows something does not discard a text of a person', () =>
  bots.use(async (bot) => {
    const ask = '<script>onbeforeunload = (event) => event.preventDefault()</script>';
    // Exchanges the request in the button for a move to another page, so that pressing it leaves.
    // Nothing about the label tells the bot so beforehand.
    await bot.visit({
      '/': `<textarea aria-label="Text"></textarea>${button('Next').replace(/onclick="[^"]*"/, `onclick="location = '/tea'"`)}${ask}`,
      '/tea': 'Tea',
    });
    await bot.act([open('/')]);
    const page = await bot.getPage();
    await page.getByRole('textbox').click();
    await page.keyboard.type('Dear Anna');
    await bot.act([press('Next')]);
    // The press was allowed, but it turned out to lead away. The bot is told that the page is
    // still there, so it does not take the press for a success.
    expect(bot.lastResult).toContain('The page stays open');
    expect(await page.getByRole('textbox').inputValue()).toBe('Dear Anna');
    // The page goes on asking whether to leave, with or without a text. The second press gets
    // through because the field is empty now.
    await page.getByRole('textbox').fill('');
    await bot.act([press('Next')]);
    expect(bot.lastResult).toContain('Tea');
  }));

test.each([
  ['is shown', false],
  ['lies behind another one', true],
])('a tab that %s is not closed while it holds a text that is not saved', (_, isBehind) =>
  bots.use(async (bot) => {
    // This page asks just while the field has something in it, so that closing the tab works once
    // it has been emptied.
    const ask =
      '<script>onbeforeunload = (event) => text.value ? event.preventDefault() : undefined</script>';
    await bot.visit({
      '/': `<textarea id="text" aria-label="Text"></textarea>${ask}`,
      '/tea': 'Tea',
    });
    await bot.act([open('/')]);
    const page = await bot.getPage();
    const browser = await bot.tolva.engine.browsers.find(bot.botId)?.open();
    // Noted while the tab is in front, because the open() in the second row may put another one
    // there.
    const tab = browser?.active.id;
    await page.getByRole('textbox').fill('Dear Anna');
    if (isBehind) await bot.act([open('/tea')]);
    // Counted after that, so the number includes the tab that the second row adds.
    const count = browser?.tabs.length;
    const close: Step = { tool: 'tabs', input: { tab, close: true } };
    await bot.act([close]);
    expect(bot.lastResult).toContain('holds a text that is not saved');
    expect(await page.getByRole('textbox').inputValue()).toBe('Dear Anna');
    // An undefined browser fails here as well, so the fallback cannot let the test pass.
    expect(browser?.tabs).toHaveLength(count ?? 0);

    // Shows that it was the text that kept the tab: the same call closes it now.
    await page.getByRole('textbox').fill('');
    await bot.act([close]);
    expect(page.isClosed()).toBe(true);
  }),
);

// The card is about what this tab shows. If another conversation could close it or bring it
// forward and go on there, the yes would no longer fit.
test('while a card waits, no other conversation shows or closes its tab', () =>
  bots.use(async (bot) => {
    await bot.visit({ '/': `<h1>Share with Eve</h1>${button('Share')}`, '/tea': 'Tea' }, true);
    await bot.act([open('/'), press('Share')]);
    const browser = await bot.tolva.engine.browsers.find(bot.botId)?.open();
    const tab = browser?.active.id;
    const first = await bot.beginThread();
    // The same tool shows a tab with false and closes it with true, and both have to be refused.
    for (const close of [false, true]) {
      await bot.act([open('/tea'), { tool: 'tabs', input: { tab, close } }]);
      expect(bot.lastResult).toContain('Another conversation needs this tab');
    }
    bot.threadId = first;
    await bot.act([yes]);
    // The refusals have to leave the card as it was, so the yes still leads to the press.
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }));

// Closing the tab would take an answer away from somebody. The text of this page is no draft, so
// it is the open question alone that keeps the tab.
test('a tab that asks something is not closed', () =>
  bots.use(async (bot) => {
    await bot.visit({
      '/': '<a href="/letter" target="_blank">Letter</a>',
      '/letter': 'Dear Anna',
    });
    await bot.act([open('/'), press('Letter')]);
    const browser = await bot.tolva.engine.browsers.find(bot.botId)?.open();
    // The link has opened the letter in a new tab, which is now active and last in the list. The
    // one before it is the page with the link.
    const [letter, first] = [browser?.active, browser?.tabs.at(-2)];
    // Brings the first tab to the front, so the question comes up in a tab that nobody is looking
    // at.
    await bot.act([{ tool: 'tabs', input: { tab: first?.id } }]);
    // The timer lets evaluate() return before the question opens. Called directly, confirm() would
    // block the page and this line would wait for an answer.
    await letter?.page.evaluate(() => void setTimeout(() => confirm('Save it?')));
    await expect.poll(() => letter?.dialog).toBeTruthy();
    await bot.act([{ tool: 'tabs', input: { tab: letter?.id, close: true } }]);
    expect(bot.lastResult).toContain('its page asks something');
    expect(letter?.page.isClosed()).toBe(false);
    await letter?.dialog?.dismiss();
  }));

/** Many sites sign people out after a while, which leads to another page. */
test('a text that a person has typed needs a yes before a page that leaves may lose it', () =>
  bots.use(async (bot) => {
    const ask = '<script>onbeforeunload = (event) => event.preventDefault()</script>';
    await bot.visit({ '/': `<textarea aria-label="Text"></textarea>${ask}`, '/bye': 'Bye' }, true);
    await bot.act([open('/')]);
    const page = await bot.getPage();
    await page.getByRole('textbox').click();
    await page.keyboard.type('Dear Anna');
    // Waits for the question from before the move begins, so that it cannot be missed. The short
    // timer lets the script return before the page tries to leave.
    const leave = async () => {
      const isAsked = page.waitForEvent('dialog');
      await page.evaluate("setTimeout(() => { location = '/bye'; }, 100)");
      await isAsked;
    };
    await leave();
    // Staying costs nothing, so a no to the page needs no card. The next result still has the
    // text.
    await bot.act([read, answerPage(false)]);
    expect(bot.lastResult).toContain('Dear Anna');
    await leave();
    // Leaving would throw away what a person wrote. The bot's wish is not enough for that, so a
    // card comes and the page has not moved yet.
    await bot.act([read, answerPage(true)]);
    expect(bot.findReceived('GET /bye')).toEqual([]);
    expect((await bot.findCard())?.subtitle).toContain('may be lost');
    await bot.act([yes]);
    expect(bot.lastResult).toContain('Bye');
  }));

/** The page is busy while a person takes over. */
const work = "fetch('/busy'); for (const end = Date.now() + 2000; Date.now() < end;);";

// The person takes over while the press is still at work. The bot then cannot see how it ended,
// and trying again would send the request twice.
test.each([
  ['press', button('Archive').replace('onclick="', `onclick="${work}`), press('Archive')],
  [
    'choice',
    `<select aria-label="With all" onchange="${work} fetch('/did', { method: 'POST' })"><option>Choose<option>Delete</select>`,
    choose('With all', 'Delete'),
  ],
])('a %s that a person interrupts is not done again', (_, page, step) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), step]);
    // Not awaited yet, since the press that follows the answer is what the person has to
    // interrupt.
    const answered = bot.respond('allow');
    // The handler reports to /busy first and then keeps the page busy for two seconds before its
    // real request. Once this has arrived, the press has certainly begun and is not over.
    await bot.act([received('GET /busy')]);
    await bot.takeOver();
    await bot.endTakeover();
    await answered;
    // One request and not two: the press ran to its end in the page, and nobody started it again.
    expect(bot.findReceived('POST /did')).toHaveLength(1);
    expect(bot.lastResult).toMatch(/was done/);
  }),
);

// Nobody is in the conversation when a routine runs. Its card may not be skipped or turned down
// for that reason, but has to stay until the user comes.
test('in a routine, a card waits for its user', () =>
  bots.use(async (bot) => {
    await bot.visit({ '/': button('Archive') }, true);
    const { tolva, botId, model } = bot;
    // Switched off, so its daily time cannot start it during the test. The call below starts it
    // once.
    const { body } = await tolva.call<{ routine: { id: string } }>('POST', '/api/routines', {
      ...{ botId, name: 'Tidy up', prompt: `Archive all on ${bot.urlOf('/')}`, enabled: false },
      schedule: { type: 'daily', time: '09:00' },
    });
    // The run asks the model by itself, so the answers have to be ready before it starts.
    model.replies = [...[open('/'), press('Archive')].map((step) => bot.writeCall(step))];
    await tolva.call('POST', `/api/routines/${body.routine.id}/run`);
    const readRun = async () => {
      type Runs = { runs: { threadId: string; status: string }[] };
      return (await tolva.call<Runs>('GET', '/api/routines')).body.runs[0];
    };
    // The run goes on in the background after it was started, hence the repeated look at its
    // state.
    await expect.poll(async () => (await readRun())?.status).toBe('waiting');
    expect(bot.findReceived('POST /did')).toEqual([]);
    // The run has a conversation of its own. The bot has to switch to it, otherwise the yes would
    // not reach the card.
    bot.threadId = (await readRun())?.threadId ?? '';
    await bot.act([yes]);
    expect(bot.findReceived('POST /did')).toEqual(['POST /did Archive']);
  }));
