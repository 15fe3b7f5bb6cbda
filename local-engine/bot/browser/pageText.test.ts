/*
 * Checks what text a bot gets from a page, such as the content of an editor or a shortened list of
 * options. The last test presses an option that is only a `div` with a role.
 */
import { afterAll, expect, test } from 'vitest';
import { open, press, TestBrowserBots } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

const editor = (letter: string) =>
  `<div role="textbox" aria-label="Letter" contenteditable="true">${letter}</div>`;
/**
 * The quarter hours of a day, without padding: index 5 gives “1:15” and index 4 gives “1:0”. The
 * pattern below expects 36 of the 96 to be left out, so 60 are listed.
 */
const times = Array.from({ length: 96 }, (_, index) => `${index >> 2}:${15 * (index % 4)}`);

test.each([
  [
    'a letter of one line',
    editor('Dear Anna, see you on Friday'),
    /= Dear Anna, see you on Friday/,
  ],
  [
    'a letter of paragraphs',
    editor('<p>Dear Anna,</p><p>see you on <b>Friday</b></p>'),
    /= Dear Anna, see you on Friday/,
  ],
  [
    'that a list has more options',
    `<select aria-label="Time"><option>${times.join('<option>')}</select>`,
    / and 36 more\]/,
  ],
])('a bot reads %s', (_, page, expected) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page });
    await bot.act([open('/')]);
    expect(bot.lastResult).toMatch(expected);
  }),
);

test('a bot can press an option that a page has drawn', () =>
  bots.use(async (bot) => {
    const option = `<div role="option" onclick="fetch('/austria', { method: 'POST' })">Austria</div>`;
    await bot.visit({ '/': `<div role="listbox" style="cursor: default">${option}</div>` });
    await bot.act([open('/'), press('Austria')]);
    expect(bot.findReceived('POST /austria')).toHaveLength(1);
  }));
