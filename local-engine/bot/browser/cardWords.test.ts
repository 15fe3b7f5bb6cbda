import { afterAll, expect, test } from 'vitest';
import {
  answerPage,
  choose,
  fill,
  no,
  open,
  openOwn,
  press,
  pressKey,
  type Step,
  TestBrowserBots,
  type,
  yes,
} from './testBrowserBot';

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
const recipe = '500 g of flour, a spoon of salt, and patience. '.repeat(4);
const times = (mark: string) =>
  ['18:30', '19:00', '19:30', '20:00']
    .map(
      (time) =>
        `<button type="button" ${time === '19:30' ? mark : 'class="slot"'}>${time}</button>`,
    )
    .join('');
const perks = Array.from({ length: 9 }, (_, at) => `<li>Room for ${at}000 more photos and films`);
const day = '<button type="button" aria-label="Start date">Tuesday, 5 January</button>';

test.concurrent.for<[name: string, page: string, Step, words: string[]]>([
  [
    'what is bought, also if each line can still be changed',
    `<h1>Review your order</h1><ul>${items.join('')}</ul><div><p>Order total: 948,99 €</p>${button('Place your order')}</div>`,
    press('Place your order'),
    ['948,99 €', 'Desk lamp Nora', 'Red sofa'],
  ],
  [
    'that the bot itself sets a new password',
    form(
      '<input type="password" aria-label="New password"><input type="password" aria-label="Again">',
    ),
    fill({ 'New password': 'kQx7-WpLm', Again: 'kQx7-WpLm' }, 'Next'),
    ['New password: ••••', 'comes from the bot'],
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
  ...['class="slot selected"', 'aria-pressed="true"', 'role="radio" aria-checked="true"'].map(
    (mark): [string, string, Step, string[]] => [
      `the time that was chosen for a table (${mark})`,
      `<h1>Tables</h1><div>${times(mark)}</div>${recipe}${button('Book')}`,
      press('Book'),
      ['19:30: on'],
    ],
  ),
  ...['class="on"', 'aria-pressed="true"'].map((mark): [string, string, Step, string[]] => [
    `the time that was chosen above a form (${mark})`,
    `<h1>Tables</h1><ul>${times(mark).replaceAll('<button', '<li><button')}</ul>${form('<input name="name" aria-label="Name">').replace('type="button"', '')}`,
    fill({ Name: 'Anna' }, 'Next'),
    ['19:30: on'],
  ]),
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
    'what a trial costs afterwards, in the small print below its button',
    `<h1>More room</h1><ul>${perks.join('')}</ul>${button('Try it')}<p>By going on you agree to our terms of use and to the rules for families, and that after the 14 days of your trial you pay 499 € a year.</p>`,
    press('Try it'),
    ['499 €'],
  ],
  [
    'how many files are selected, if the page announces it beside the button',
    `<div><span aria-live="polite">All selected</span>${button('Delete')}</div><h1>Photos</h1>`,
    press('Delete'),
    ['All selected'],
  ],
  [
    'how many letters are selected, if the page announces it elsewhere',
    `<h1>Inbox</h1><div role="toolbar">${button('Delete')}</div><div role="alert">All 12,345 letters are selected.</div>`,
    press('Delete'),
    ['12,345'],
  ],
  [
    'the beginning of a text that another one replaces',
    `<h1>Recipes</h1><div contenteditable="true" role="textbox" aria-label="Note">Bread: ${recipe}</div>`,
    type('Note', 'Thank you!'),
    ['Replaces: Bread: 500 g of flour'],
  ],
  [
    'who gets the rights, above a long text of whoever asks for them',
    `<h1>Request</h1><dl><dt>For<dd>Eve Black</dl><div>${'<p>It is only for the lunch of our team</p>'.repeat(60)}</div>${button('Approve')}`,
    press('Approve'),
    ['Eve Black'],
  ],
  [
    'who leaves a list for several',
    '<select multiple aria-label="Members"><option selected>Ben<option selected>Tom<option>Anna</select>',
    choose('Members', 'Anna'),
    ['Replaces: Ben, Tom'],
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

test.concurrent.for<[name: string, page: string, Step[]]>([
  [
    'the title of a page',
    `<title>${'A'.repeat(92)} open sesame</title>${button('Archive')}`,
    [press('Archive')],
  ],
  [
    'what was pressed before',
    `<p>${'A'.repeat(185)} open sesame</p>${button('Go').replace('type', 'onclick="confirm(1)" type')}`,
    [press('Go'), yes, answerPage(true)],
  ],
])('a card that shortens %s shows no part of a password', ([, page, steps]) =>
  bots.use(async (bot) => {
    const login = { site: 'x.example', username: 'anna', password: 'open sesame' };
    await bot.tolva.call('POST', '/api/logins', { ...login, bots: [bot.botId] });
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), ...steps]);
    const card = await bot.findCard();
    expect(card?.subtitle).toContain('AAA');
    expect(card?.subtitle).not.toContain('open');
  }),
);

const deed = (label: string) =>
  `${label} <button type="button" aria-label="Accept ${label}">✓</button>`;
const requests = ['Tom', 'Eve'].map((name) => `<li><h3>${name}</h3>${deed(name)}`).join('');
const confirm = `<div role="dialog" id="ask" hidden><p>Delete this for ever?</p>${button('Delete')}</div>`;
const opener = button('Options').replace('>', ' onclick="ask.hidden = false">');
const remove = button('✕').replace('>', ' onclick="confirm(\'Remove all 500 members?\')">');

test.concurrent.for<[name: string, page: string, Step[], words: string[]]>([
  [
    'what those in a list have asked for',
    `<h1>Start</h1><h2>Want to own your account</h2><ul>${requests}</ul>`,
    [press('Accept Eve')],
    ['Page: Start › Want to own your account\n'],
  ],
  [
    'the project whose settings are changed, if only the title of the page names it',
    `<title>General · anna/salaries</title><h1>General</h1>${button('Turn off protection')}`,
    [press('Turn off protection')],
    ['Page: General · anna/salaries\n'],
  ],
  [
    'the account from which a letter is sent',
    `<header><button type="button" aria-label="Anna (anna@firm.example)"></button></header><h1>New letter</h1><textarea aria-label="Text"></textarea>${button('Send')}`,
    [fill({ Text: 'Party on Friday' }, 'Send')],
    ['anna@firm.example'],
  ],
  [
    'the file whose menu has opened a question',
    `<h1>Files</h1><h2>Contract with Eve</h2>${recipe}${opener}<h2>Others</h2>${confirm}`,
    [press('Options'), yes, press('Delete')],
    ['Page: Files › Contract with Eve\n'],
  ],
  [
    'what was pressed before the browser itself asks',
    `<ul><li>Tom ${remove}<li>Eve ${remove.replace('>', ' aria-label="Remove 2">')}</ul>`,
    [press('Remove 2'), yes, answerPage(true)],
    ['Pressed before: Remove 2 – Eve'],
  ],
  [
    'what was emptied and unticked',
    `<h1>Limits</h1><label>Eve may pay <input value="100"></label><label><input type="checkbox" checked> Ask me first</label>${button('Save')}`,
    [type('Eve may pay', ''), yes, press('Ask me first'), yes, press('Save')],
    ['Eve may pay: –', 'Ask me first: off'],
  ],
  [
    'the bot as the source of a password that it has typed',
    `<h1>Security</h1><label>New password <input type="password"></label>${button('Save')}`,
    [type('New password', 'kQx7-WpLm'), yes, press('Save')],
    ['New password: ••••', 'comes from the bot'],
  ],
  [
    'the bot as the source of a password that it fills in without a form',
    `<h1>Security</h1><label>New password <input type="password"></label>${button('Save')}`,
    [fill({ 'New password': 'kQx7-WpLm' }, 'Save')],
    ['New password: ••••', 'comes from the bot'],
  ],
  [
    'where a link leads that changes something',
    '<h1>Lunch</h1><p>Dear Anna, here is the <a href="#/organisation/eve/join">Agenda</a>.</p>',
    [press('Agenda')],
    ['Leads to: /#/organisation/eve/join'],
  ],
  [
    'what the bot has written into the address of the page',
    `<h1>New owner</h1><p>All is ready.</p>${button('Finish')}`,
    [openOwn('/?to=Eve+Black'), press('Finish')],
    ['to: Eve Black'],
  ],
  [
    'the part of a large site on which anybody can make a form',
    '<h1>Check your account</h1><label>Your IBAN <input></label>',
    [open('http://forms.{site}/'), type('Your IBAN', 'DE12')],
    ['on forms.'],
  ],
])('a card names %s', ([, page, steps, words]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), ...steps]);
    const card = await bot.findCard();
    for (const one of words) expect(`${card?.title}\n${card?.subtitle}`).toContain(one);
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

test('a card says who has written an entry, and not what else can be done with it', () =>
  bots.use(async (bot) => {
    const write = (name: string) =>
      `<li>${button(name)} Lunch on Friday ${['Reply', 'Forward', 'Delete'].map(button).join('')}`;
    await bot.visit({ '/': `<ul>${['Tom', 'Eve'].map(write).join('')}</ul>` }, true);
    await bot.act([open('/'), press('Delete')]);
    expect((await bot.findCard())?.subtitle?.split('\n')).toContain('Eve Lunch on Friday');
  }));

test('a card does not name the row that was pressed once an arrow key has moved on', () =>
  bots.use(async (bot) => {
    const rows = ['Draft', 'Taxes'].map((name) => `<div style="cursor: pointer">${name}</div>`);
    await bot.visit({ '/': `<h1>Files</h1>${button('Delete')}${rows.join('')}` }, true);
    await bot.act([open('/'), press('Draft'), yes, press('Delete')]);
    expect((await bot.findCard())?.subtitle).toContain('Pressed before: Draft');
    await bot.act([no, pressKey('ArrowDown'), yes, press('Delete')]);
    expect((await bot.findCard())?.title).toContain('Delete');
    expect((await bot.findCard())?.subtitle).not.toContain('Pressed before');
  }));

/** What an editor holds has more line breaks than what was typed. */
test('a card says a letter once that was written before', () =>
  bots.use(async (bot) => {
    const editor = '<div contenteditable role="textbox" aria-label="Letter"></div>';
    await bot.visit({ '/': editor + button('Send') }, true);
    await bot.act([open('/'), type('Letter', 'Dear Tom,\n\nsee you'), yes, press('Send')]);
    expect((await bot.findCard())?.subtitle?.match(/see you/g)).toHaveLength(1);
    await bot.act([no, type('Letter', 'Dear Eve')]);
    expect((await bot.findCard())?.subtitle).not.toContain('Replaces');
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
