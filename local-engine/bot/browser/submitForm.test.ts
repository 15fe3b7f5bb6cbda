import { afterAll, expect, test } from 'vitest';
import { fill, open, TestBrowserBots, type, yes } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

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
])('a form is sent with one yes although %s', ([, label = '', value = '', script]) =>
  bots.use(async (bot) => {
    const form = `<label>${label} <input onblur="${script}"></label><input aria-label="Subject">`;
    const send = `<button type="button" onclick="fetch('/did', { method: 'POST' })">Continue</button>`;
    await bot.visit({ '/': form + send }, true);
    await bot.act([open('/'), fill({ [label]: value, Subject: 'Dinner' }, 'Continue'), yes]);
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }),
);

test('a bot writes nothing on a button, whose words stand on the card', () =>
  bots.use(async (bot) => {
    const page = '<form method="post"><input type="submit" value="Delete account"></form>';
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), type('Delete account', 'Show more'), yes]);
    expect(await (await bot.getPage()).locator('input').inputValue()).toBe('Delete account');
  }));
