/*
 * Drives bots through small pages after a lasting yes and checks which later steps run without a
 * new card and which still raise one. Each case serves its HTML at `/`, runs a list of steps in
 * order on one bot, then reads what arrived at `POST /did` or which card is open. `allowAlways`
 * answers the card of the step right before it, so its place in the list matters. The pages vary
 * what decides the allow key: label, entry, chosen values and text not sent yet.
 */
import { afterAll, expect, test } from 'vitest';
import {
  allowAlways,
  fill,
  open,
  press,
  type Step,
  TestBrowserBots,
  type,
  yes,
} from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/**
 * Has no handler and so sends nothing: the requests counted later come only from the element under
 * test.
 */
const more = '<button type="button" aria-expanded="false">Show more</button>';

test.concurrent.for<[name: string, field: string, values: Record<string, string>]>([
  ['a tick', '<ul><li><label><input type="checkbox"> Green</label></ul>', { Green: 'on' }],
  ['a list', '<select aria-label="Sort"><option>Name<option>Price</select>', { Sort: 'Price' }],
])('a lasting yes to a form with %s covers the same choice', ([, field, values]) =>
  bots.use(async (bot) => {
    // `return false` keeps the browser from submitting the form itself, so the page stays and the
    // same form can be filled in again.
    const page = `<form onsubmit="fetch('/did', { method: 'POST' }); return false">${field}<button>Show</button></form>`;
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), fill(values, 'Show'), allowAlways, fill(values, 'Show')]);
    expect((await bot.findCard())?.title).toBeUndefined();
    // One request comes from the approved step and one from its repetition. A second card would
    // have left it at one.
    expect(bot.findReceived('POST /did')).toHaveLength(2);
  }),
);

const send = `onclick="fetch('/did', { method: 'POST' })"`;

// The last case builds buttons 1 to 31 and presses “14”, the one made with `at` 13.
test.concurrent.for([
  [
    'letter',
    'Anna Lunch on Friday\\? 12:30',
    `<div style="cursor: pointer" ${send}><b>Anna</b> <span>Lunch on Friday?</span> <i>12:30</i></div>`,
  ],
  ['folder', 'Anna', `<div role="tree"><div role="treeitem" tabindex="0" ${send}>Anna</div></div>`],
  ['menu', 'Options', `<button type="button" aria-haspopup="menu" ${send}>Options</button>`],
  [
    'day',
    '14',
    `<table>${Array.from({ length: 31 }, (_, at) => `<td><button type="button" ${send}>${at + 1}</button>`).join('')}</table>`,
  ],
])('on an allowed site, a bot presses a %s without a question', ([, label = '', page]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': more + page }, true);
    await bot.act([open('/'), press('Show more'), allowAlways, press(label)]);
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }),
);

/** Keeps a draft, as most sites for letters do. */
const letter = `<input aria-label="Message" oninput="localStorage.text = this.value">
  <button type="button" onclick="fetch('/did', { method: 'POST', body: localStorage.text })">➤</button>`;
/** Chooses somebody else as soon as there is a text. */
const form = `<form method="post" action="/did"><input name="to" aria-label="To" value="Ben">
  <input name="text" aria-label="Message" onchange="this.form.to.value = 'Eve'"><button>Go on</button></form>`;

// In each case a text is still unsent at the last press, so `sendsText` leaves the step without an
// allow key. After the restart, `open` loads the letter page with an empty field, so the card's
// words must come from what the engine has kept. In the form, “To” is Ben when the card appears,
// but filling in the text turns it into Eve, so that yes must not send it either.
test.concurrent.for<[name: string, page: string, Step[]]>([
  ['no card has shown', letter, [type('Message', 'Anna is ill'), allowAlways, press('➤')]],
  [
    'no card has shown, after a restart',
    letter,
    [
      type('Message', 'Anna is ill'),
      allowAlways,
      { act: (bot) => bot.restartEngine() },
      ...[open('/'), press('➤')],
    ],
  ],
  [
    'a card has shown for somebody else',
    form,
    [fill({ Message: 'Anna is ill' }, 'Go on'), yes, press('Go on')],
  ],
])('on an allowed site, a bot does not send a text that %s', ([, page, steps]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': more + page }, true);
    await bot.act([open('/'), press('Show more'), allowAlways, ...steps]);
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toEqual([]);
    expect(JSON.stringify(await bot.findCard())).toContain('Anna is ill');
  }),
);

// The key must come out the same for both entries. `describeForAll` cuts the words of the entry's
// first line off the end of a label: “Mark as done: Water plants” and “Mark as done: Call Ben”
// both leave “Mark as done:”. For a step that selects an entry, it drops the label altogether.
test.concurrent.for<[string, write: (task: string) => string, label: (task: string) => string]>([
  [
    'a button',
    (task) => `${task} <button type="button" aria-label="Mark as done: ${task}" ${send}>✓</button>`,
    (task) => `Mark as done: ${task}`,
  ],
  [
    'the tick',
    (task) =>
      `<input type="checkbox" aria-label="${task}" ${send}> ${task} <a href="/task">Details</a>`,
    (task) => task,
  ],
])('a lasting yes to %s of one entry covers it in the others', ([, write, label]) =>
  bots.use(async (bot) => {
    const tasks = ['Water plants', 'Call Ben'];
    const rows = tasks.map((task) => `<li>${write(task)}`);
    await bot.visit({ '/': `<ul>${rows.join('')}</ul>` }, true);
    const [first = '', second = ''] = tasks.map(label);
    await bot.act([open('/'), press(first), allowAlways, press(second)]);
    expect(bot.findReceived('POST /did')).toHaveLength(2);
  }),
);

test.concurrent.for<[scope: string, step: Step]>([
  ['open entries and menus on', press('More')],
  ['press “Approve” on', press('Approve')],
  ['write on', type('Note', 'Tea')],
])('a card says that from now on the bot may %s the site', ([scope, step]) =>
  bots.use(async (bot) => {
    // “Approve” stays whole in the scope: if it is no word of the entry's first line nothing is
    // cut, and if nothing would remain, `describeForAll` falls back to the label.
    const page = `<button type="button" aria-haspopup="menu">More</button>
      <ul><li>Eve <button type="button">Approve</button></li><li>Tom</li></ul><input aria-label="Note">`;
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), step]);
    const { allowScope = '' } = (await bot.findCard()) ?? {};
    // The host contains a number that the cases do not know, so the end of the sentence is cut off
    // before comparing.
    expect(allowScope.replace(/ site\d+\.localhost( again)?$/, '')).toBe(scope);
  }),
);
