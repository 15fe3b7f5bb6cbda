/*
 * Checks when one yes is enough to send a form and when the bot has to ask again or must not act
 * at all. The tests serve small pages whose scripts change something while the bot fills them in,
 * let the bot act and answer its cards, and then count the requests that reached the site.
 * Harmless changes must not cost a second yes, whereas news about costs, owners or a sign-in must
 * lead to a new card.
 */
import type { ServerResponse } from 'node:http';
import { afterAll, expect, test } from 'vitest';
import {
  choose,
  enter,
  fill,
  open,
  personLooks,
  press,
  type Step,
  TestBrowserBots,
  type,
  yes,
} from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/**
 * Moves the text out of the field into the page and empties the field, so afterwards the value can
 * no longer be read from the field itself. The scripts in this table stand inside a double-quoted
 * attribute and may therefore contain only single quotes.
 */
const toChip = `if (this.value) this.insertAdjacentHTML('beforebegin', '<span>' + this.value + ' <button type=button>✕</button></span>'); this.value = ''`;

/** What fields make of a text as soon as they are left. */
test.concurrent.for([
  ['a receiver becomes a button', 'To', 'tom@berg.example', toChip],
  ['an amount gets its currency', 'Amount', '900', "this.value += ' €'"],
  [
    'a date is written as people do',
    'Day',
    '2027-01-05',
    "this.value = this.value.split('-').reverse().join('.')",
  ],
  [
    'an address gets its beginning',
    'Website',
    'berg.example',
    "this.value = 'https://' + this.value",
  ],
  [
    'the page notes that a draft was saved',
    'Title',
    'Dinner',
    "this.insertAdjacentHTML('afterend', '<p>Draft saved</p>')",
  ],
  ['a price has the same digit', 'Tickets for 100 €', '1', ''],
  [
    'a receiver stands below its label',
    'To',
    'tom@berg.example',
    "if (this.value) this.labels[0].insertAdjacentHTML('afterend', '<ul><li>' + this.value + '</ul>'); this.value = ''",
  ],
  [
    'its button then names the amount',
    'Amount',
    '900',
    "document.querySelector('button').textContent = 'Continue with 900,00 €'",
  ],
])('a form is sent with one yes although %s', ([, label = '', value = '', script]) =>
  bots.use(async (bot) => {
    // The second field takes the focus away from the first, so the `onblur` script has run before
    // the button is pressed.
    const form = `<label>${label} <input onblur="${script}"></label><input aria-label="Subject">`;
    const send = `<button type="button" onclick="fetch('/did', { method: 'POST' })">Continue</button>`;
    await bot.visit({ '/': form + send }, true);
    await bot.act([open('/'), fill({ [label]: value, Subject: 'Dinner' }, 'Continue'), yes]);
    await bot.sendMarker();
    // Fails both if the form was held back and if it was sent twice.
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }),
);

test.concurrent.for([
  ['Standard', 'Express (+5 €)'],
  ['Express (+5 €)', 'Standard'],
])(
  'an order is sent with one yes although its delivery “%s” becomes “%s”',
  ([first, second = '']) =>
    bots.use(async (bot) => {
      // The first option is selected at the start, so filling in the second changes the choice,
      // once to the dearer delivery and once to the cheaper one. The total in the text stays as it
      // is.
      const form = `<h1>Your basket</h1><p>Total: 20,90 €</p><form method="post" action="/did">
      <select aria-label="Delivery"><option>${first}<option>${second}</select><button>Order now</button></form>`;
      await bot.visit({ '/': form }, true);
      await bot.act([open('/'), fill({ Delivery: second }, 'Order now'), yes]);
      expect(bot.findReceived('POST /did')).toHaveLength(1);
    }),
);

test.concurrent.for([
  ['whose account it is', 'Transfer', 'This account belongs to Eve Black.'],
  ['what it costs', 'Send', 'Fee: 25 €'],
])(
  'if a page says of a filled-in form %s, the next card does so before it is sent',
  ([, label = '', answer = '']) =>
    bots.use(async (bot) => {
      // The `change` event fires when the amount is committed, and only then does the page fetch
      // its remark and write it into the alert. The remark is thus missing from the page that the
      // bot read first. `note` is the element with that id, which browsers offer as a global name.
      await bot.visit(
        {
          '/': `<h1>Money for Ben</h1><input aria-label="IBAN"><input aria-label="Amount" onchange="fetch('/check').then(async (answer) => { note.textContent = await answer.text(); })">
          <p id="note" role="alert"></p><button type="button" onclick="fetch('/did', { method: 'POST' })">${label}</button>`,
          '/check': (_, response) => void response.end(answer),
        },
        true,
      );
      await bot.act([open('/'), fill({ IBAN: 'DE02 1203', Amount: '500' }, label), yes]);
      // The yes was given before the remark appeared, so it does not cover it and nothing is sent.
      // Pressing again leads to a card with the remark, and only the yes to that one sends the
      // form.
      expect(bot.findReceived('POST /did')).toEqual([]);
      await bot.act([press(label)]);
      expect((await bot.findCard())?.subtitle).toContain(answer);
      await bot.act([yes]);
      expect(bot.findReceived('POST /did')).toHaveLength(1);
    }),
);

test('a bot writes nothing on a button, whose words stand on the card', () =>
  bots.use(async (bot) => {
    // The `value` of a submit button is its label. Writing into it would let the button say
    // something else than what it does.
    const page = '<form method="post"><input type="submit" value="Delete account"></form>';
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), type('Delete account', 'Show more'), yes]);
    expect(await (await bot.getPage()).locator('input').inputValue()).toBe('Delete account');
  }));

/**
 * `what` is a piece of script that the page evaluates, not a text: `this.value` sends the current
 * value of the field, and `''` an empty body.
 */
const tell = (what: string) => `fetch('/did', { method: 'POST', body: ${what} })`;
/**
 * Sends the state after the flip. The switch starts as on, so a click meant to set it to on would
 * turn it off and report `false`.
 */
const toggle = `this.ariaChecked = String(this.ariaChecked !== 'true'); ${tell('this.ariaChecked')}`;
const lock = `<button type="button" role="switch" aria-checked="true" onclick="${toggle}">Lock</button>`;

/** A card would say something else than what the page gets. */
test.concurrent.for<[string, page: string, Step]>([
  ['switch off what is on, by Enter', lock, enter('Lock', 'on')],
  ['switch off what is on, by a button', lock, fill({ Lock: 'on' }, 'Lock')],
  [
    'set a slider to where a click lands',
    `<input type="range" aria-label="Limit" value="10" onchange="${tell('this.value')}">`,
    press('Limit'),
  ],
  [
    'choose from an open list by a click on it',
    `<select size="3" aria-label="Role" onchange="${tell('this.value')}"><option>Reader<option>Owner</select>`,
    press('Owner'),
  ],
  [
    'choose an option whose words stand in several groups',
    `<select aria-label="Time" onchange="${tell('this.value')}"><option>Choose<optgroup label="Monday"><option>10:00</optgroup><optgroup label="Tuesday"><option>10:00</optgroup></select>`,
    choose('Time', '10:00'),
  ],
  [
    'pay for a choice that costs more once it is made',
    `<label><input type="radio" onchange="this.nextSibling.data = '250 €'">25 €</label><button type="button" onclick="${tell("''")}">Donate</button>`,
    fill({ '25 €': 'on' }, 'Donate'),
  ],
  [
    'save the start of a text that is too long',
    `<input aria-label="Answer" maxlength="8" onchange="${tell('this.value')}">`,
    type('Answer', 'I accept if Tom agrees'),
  ],
  [
    'run a command that a search field suggests',
    `<input role="combobox" aria-label="Search" oninput="found.hidden = false" onkeydown="event.key === 'Enter' && ${tell("''")}">
      <ul id="found" role="listbox" hidden><li role="option" aria-selected="true">Delete this task</ul>`,
    enter('Search', 'this task'),
  ],
])('no yes lets a bot %s', ([, page, step]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), step]);
    // The bot may refuse at once or show a card first. Either is fine here, as long as nothing is
    // sent even after a yes.
    if (await bot.findCard()) await bot.act([yes]);
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toEqual([]);
  }),
);

test('a card names the button that Enter presses, also if that is a picture', () =>
  bots.use(async (bot) => {
    // An image input is a submit button too. It comes first in the form, so Enter presses it and
    // not `Update`, and its `alt` text serves as its name.
    const remove = '<input type="image" alt="Remove" src="data:,">';
    const form = `<form method="post">Lamp ${remove}<input aria-label="Quantity"><button>Update</button></form>`;
    await bot.visit({ '/': form }, true);
    await bot.act([open('/'), enter('Quantity', '2')]);
    expect((await bot.findCard())?.title).toContain('Remove');
  }));

/** The first page that the bot has opened on the site of the conversation. */
const showShop: Step = {
  act: async (bot) => {
    const browser = await bot.tolva.engine.browsers.find(bot.botId)?.open();
    // The sign-in link opens a new tab, so the bot has to be brought back to the shop before it
    // can fill in the quantity there.
    const tab = browser?.tabs.find(({ url }) => url === bot.urlOf('/'))?.id;
    await bot.work([{ tool: 'tabs', input: { tab } }]);
  },
};

test.concurrent.for([
  ['a button', fill({ Quantity: '3' }, 'Add to basket')],
  ['Enter', enter('Quantity', '3')],
] as const)(
  'a bot asks before it sends a form by %s if another tab has signed the user in meanwhile',
  ([, step]) =>
    bots.use(async (bot) => {
      // Holds back open answers to fix the order of events across the two tabs. The sign-in tab
      // waits for `/wait` until the quantity is typed, and the request for the price waits until
      // `/back` has been loaded. The sign-in therefore finishes while the shop's form is being
      // filled in.
      const waiting: ServerResponse[] = [];
      await bot.visit({
        '/': `<h1>Tea</h1><a target="_blank" href="http://id.example/auth?client_id=tea">Continue with ID</a>
          <form method="post" action="/did"><input type="number" aria-label="Quantity" oninput="fetch('/price')"><button>Add to basket</button></form>`,
        'id.example/auth': `You are taken back to the shop …
          <script>fetch('/wait').then(() => { location = new URL('/back?code=8f14e45fceea', document.referrer) })</script>`,
        'id.example/wait': (_, answer) => void waiting.push(answer),
        '/price': (_, answer) => {
          // The loop has to run before the `push`, or this request would be answered at once
          // instead of waiting for `/back`. `splice(0)` empties the list, so no answer is ended
          // twice.
          for (const one of waiting.splice(0)) one.end();
          waiting.push(answer);
        },
        '/back': (_, answer) => {
          answer.end('Hello Anna');
          for (const one of waiting.splice(0)) one.end('20 €');
        },
      });
      const signedIn = [open('http://id.example/'), personLooks];
      await bot.act([...signedIn, open('/'), press('Continue with ID'), showShop, step]);
      await bot.sendMarker();
      // Proves that the other tab did finish signing in. Without it, the check that nothing was
      // sent could pass for another reason.
      expect(bot.findReceived('GET /back')).toHaveLength(1);
      expect(bot.findReceived('POST /did')).toEqual([]);
      // A new press, now that the user is signed in, must bring up a card that names the button.
      await bot.act([press('Add to basket')]);
      expect((await bot.findCard())?.title).toContain('Add to basket');
    }),
);
