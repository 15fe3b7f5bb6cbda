/*
 * Checks which pages `extractPages` finds in the text of a message, by their names alone.
 */
import { expect, test } from 'vitest';
import type { MessageRecord } from '../../wire';
import { extractPages } from './extractPages';

const namesIn = (text: string, parts: Partial<MessageRecord> = {}) =>
  extractPages({ role: 'bot', text, ...parts } as MessageRecord).map(({ name }) => name);

/**
 * The head goes on a line of its own after the doctype, and the closing fence starts a line, as
 * the extraction requires.
 */
const page = (head: string) => `\`\`\`html\n<!doctype html>\n${head}\n\`\`\``;

test.each([
  [
    'each complete page with its title',
    `A\n${page('<title>One</title>')}\nB\n${page('<h1>Two</h1>')}`,
    ['One', 'Two'],
  ],
  ['a page without a title', page('<p>Hi</p>'), ['']],
  ['no page in an HTML fragment', '```html\n<b>bold</b>\n```', []],
  ['no page in an unfinished document', '```html\n<!doctype html><title>One</title>', []],
])('finds in a message of the bot %s', (_, text, names) => {
  expect(namesIn(text)).toEqual(names);
});

// The same text yields a page for a bot, so only the role can make the result empty.
test('ignores pages in messages of the user', () => {
  expect(namesIn(page('<title>One</title>'), { role: 'user' })).toEqual([]);
});
