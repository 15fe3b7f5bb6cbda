import { afterAll, expect, test } from 'vitest';
import { fill, open, press, type Step, TestBrowserBots, type, yes } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

const button = (label: string) => `<button type="button">${label}</button>`;
const form = (field: string) =>
  `<form method="post" action="/did">${field}${button('Next')}</form>`;

const items = ['Desk lamp Nora</b> 49,99 €', 'Red sofa</b> 899,00 €'].map(
  (item) => `<li><b>${item} <a href="/remove">Delete</a>`,
);
const colours = ['Red', 'Blue'].map(
  (name) =>
    `<input type="radio" name="c" id="${name}" value="17" checked><label for="${name}"><img alt="${name}"></label>`,
);
const day = '<button type="button" aria-label="Start date">Tuesday, 5 January</button>';

test.concurrent.for<[name: string, page: string, Step, words: string[]]>([
  [
    'what is bought, also if each line can still be changed',
    `<h1>Review your order</h1><ul>${items.join('')}</ul><div><p>Order total: 948,99 €</p>${button('Place your order')}</div>`,
    press('Place your order'),
    ['948,99 €', 'Desk lamp Nora', 'Red sofa'],
  ],
  [
    'the day that was chosen for an event',
    `<div role="dialog"><input aria-label="Title">${day}${button('Save')}</div>`,
    fill({ Title: 'Dinner' }, 'Save'),
    ['Tuesday, 5 January'],
  ],
  [
    'the colour that was chosen by its picture',
    form(`<fieldset><legend>Colour</legend>${colours.join('')}</fieldset>`),
    press('Next'),
    ['Colour: Blue'],
  ],
  [
    'that something is ticked, whatever the page sends for it',
    form('<label><input type="checkbox" value="1" checked> Letters every day</label>'),
    press('Next'),
    ['Letters every day: on'],
  ],
  [
    'the question that stands above a field',
    form('<div id="question">Who comes?</div><input name="entry.1" aria-labelledby="question">'),
    fill({ 'Who comes\\?': 'Anna Meyer' }, 'Next'),
    ['Who comes?: Anna Meyer'],
  ],
  [
    'the tooltip of a field without another name',
    form('<input name="entry.1" title="Who comes?">'),
    fill({ 'Who comes\\?': 'Anna Meyer' }, 'Next'),
    ['Who comes?: Anna Meyer'],
  ],
])('a card says %s', ([, page, step, words]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), step]);
    const card = await bot.findCard();
    for (const one of words) expect(card?.subtitle).toContain(one);
  }),
);

const days = Array.from({ length: 31 }, (_, at) => `<td>${button(String(at + 1))}`);

test('a card says what is chosen in a dialog, and not what its other buttons do', () =>
  bots.use(async (bot) => {
    const chosen = `${day}<button type="button" aria-haspopup="menu">public</button>`;
    const calendar = `<div>January 2027 ${button('Next month')}</div><table><tr>${days.join('')}</table>`;
    const others = `<div role="toolbar">${button('Bold')}</div><div>${button('Cancel')}${button('Save')}</div>`;
    await bot.visit({ '/': `<div role="dialog">${chosen}${calendar}${others}</div>` }, true);
    await bot.act([open('/'), press('Save')]);
    const words = 'Tuesday, 5 January public\n│ January 2027';
    expect((await bot.findCard())?.subtitle?.split(/\n(?!│)/)).toContain(words);
  }));

/** What an editor holds has more line breaks than what was typed. */
test('a card says a letter once that was written before', () =>
  bots.use(async (bot) => {
    const editor = '<div contenteditable role="textbox" aria-label="Letter"></div>';
    await bot.visit({ '/': editor + button('Send') }, true);
    await bot.act([open('/'), type('Letter', 'Dear Tom,\n\nsee you'), yes, press('Send')]);
    expect((await bot.findCard())?.subtitle?.match(/see you/g)).toHaveLength(1);
  }));

const picture = '<svg width="20" height="20"><path d="M0 0h9v9"/></svg>';

test.each([
  ['has only a picture', picture, 'Press a button without words on '],
  [
    'marks a shortcut as left-to-right',
    'Send \u202A(Ctrl-Enter)\u202C',
    'Press “Send (Ctrl-Enter)” on ',
  ],
])('a card is readable if the button %s', (_, label, title) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': `<ul><li>Tea ${button(label)}</ul>` }, true);
    await bot.act([open('/')]);
    const [, ref = ''] = /\[(\w+) button/.exec(bot.lastResult) ?? [];
    await bot.act([press(ref)]);
    expect((await bot.findCard())?.title).toContain(title);
  }),
);
