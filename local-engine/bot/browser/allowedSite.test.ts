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

test.concurrent.for<[name: string, field: string, values: Record<string, string>]>([
  ['a tick', '<ul><li><label><input type="checkbox"> Green</label></ul>', { Green: 'on' }],
  ['a list', '<select aria-label="Sort"><option>Name<option>Price</select>', { Sort: 'Price' }],
  ['an amount', '<input type="number" aria-label="Up to">', { 'Up to': '60' }],
])('on an allowed site, a form with %s asks no more than a press', ([, field, values]) =>
  bots.use(async (bot) => {
    const send = "fetch('/did', { method: 'POST' })";
    const page = `<button type="button" onclick="${send}">More</button><form onsubmit="${send}; return false">${field}<button>Show</button></form>`;
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), press('More'), allowAlways, fill(values, 'Show')]);
    expect((await bot.findCard())?.title).toBeUndefined();
    expect(bot.findReceived('POST /did')).toHaveLength(2);
  }),
);

const send = `onclick="fetch('/did', { method: 'POST' })"`;

test.concurrent.for([
  [
    'letter',
    'Anna Lunch on Friday\\? 12:30',
    `<div style="cursor: pointer" ${send}><b>Anna</b> <span>Lunch on Friday?</span> <i>12:30</i></div>`,
  ],
  ['folder', 'Anna', `<div role="tree"><div role="treeitem" tabindex="0" ${send}>Anna</div></div>`],
  ['task', 'Anna', `<ul><li><label><input type="checkbox" ${send}> Anna</label></ul>`],
  ['day', 'Tuesday, 14 January', `<button type="button" ${send}>Tuesday, 14 January</button>`],
])('on an allowed site, a bot presses a %s without a question', ([, label = '', page]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': `<button type="button">Show more</button>${page}` }, true);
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

test.concurrent.for<[name: string, page: string, Step[]]>([
  ['no card has shown', letter, [type('Message', 'Anna is ill'), press('➤')]],
  [
    'no card has shown, after a restart',
    letter,
    [
      type('Message', 'Anna is ill'),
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
    await bot.visit({ '/': `<button type="button">Show more</button>${page}` }, true);
    await bot.act([open('/'), press('Show more'), allowAlways, ...steps]);
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toEqual([]);
    expect(JSON.stringify(await bot.findCard())).toContain('Anna is ill');
  }),
);

test('a lasting yes to a button of one entry covers it in the others', () =>
  bots.use(async (bot) => {
    const rows = ['Water plants', 'Call Ben'].map(
      (task) =>
        `<li>${task} <button type="button" aria-label="Mark as done: ${task}" ${send}>✓</button>`,
    );
    await bot.visit({ '/': `<ul>${rows.join('')}</ul>` }, true);
    const [first, second] = ['Mark as done: Water plants', 'Mark as done: Call Ben'];
    await bot.act([open('/'), press(first as string), allowAlways, press(second as string)]);
    expect(bot.findReceived('POST /did')).toHaveLength(2);
  }));
