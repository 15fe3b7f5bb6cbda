/*
 * Checks the facts that the sidebar derives from a bot's record: its preview text, last activity,
 * status and side threads. The bots are built in memory with small numbers as times, so the
 * expected results can be worked out by hand. Some cases compare object identity, as
 * withLatestMessages has to reuse its result.
 */
import { expect, it } from 'vitest';
import { makeBot, makeMessage, makeThread } from '../../engineState/testEngine';
import {
  botLastActivity,
  botPreviewText,
  botStatus,
  getSideThreads,
  withLatestMessages,
} from './botFacts';

/**
 * Builds a bot with one message per text, at the times 1, 2, 3 and so on.
 */
const says = (...texts: string[]) =>
  makeBot('a', { messages: texts.map((text, at) => makeMessage(`m${at}`, at + 1, { text })) });

// The lemon emoji takes two UTF-16 units. After 139 letters, a cut at 140 would fall between them,
// so the preview ends at 139. In the case with signs like HTML, neither "<b?" nor "<me@" has the
// form of a tag, so the words stay and only the last ">" is dropped.
it.each([
  ['the last message that is not blank', says('old', 'new', ' \n '), 'new'],
  ['nothing without a message', says('  '), ''],
  [
    'text without Markdown characters',
    says('> **Bold** `code`\n\n# [Title]~x~'),
    'Bold code Title x',
  ],
  [
    'the text of a table',
    says('Prices:\n\n| Bread | Price |\n| --- | ---: |\n| Rye | 3 € |'),
    'Prices: Bread · Price Rye · 3 €',
  ],
  ['the text of a page', says('```html\n<!doctype html>\n<h1 class="a">Rye</h1>'), 'Rye'],
  [
    'text with signs like those of HTML',
    says('Is 1 <b? Ask <me@a.example>'),
    'Is 1 <b? Ask <me@a.example',
  ],
  ['at most 140 characters', says('a'.repeat(200)), 'a'.repeat(140)],
  ['never half an emoji at the end', says(`${'a'.repeat(139)}🍋 pie`), 'a'.repeat(139)],
])('builds the preview text of a bot: %s', (_case, bot, preview) => {
  expect(botPreviewText(bot)).toBe(preview);
});

it('uses the latest message or thread change as the last activity, also if archived', () => {
  const bot = says('words');
  expect(botLastActivity(makeBot('a'))).toBe(0);
  expect(botLastActivity(bot)).toBe(1);
  // The candidates are 1 from the message, 9 from the old thread's update and 5 from the other
  // thread's creation. The 10 in archivedAt is not a candidate.
  const old = makeThread('old', { createdAt: 3, updatedAt: 9, archivedAt: 10 });
  expect(botLastActivity({ ...bot, tasks: [old, makeThread('x', { createdAt: 5 })] })).toBe(9);
});

it('previews the newest loaded message, and reuses the object if nothing has changed', () => {
  const bot = says('from the list');
  const threads = { 'a-main': [makeMessage('m9', 9, { text: 'just said' })], other: [] };
  const latest = withLatestMessages(bot, threads);
  expect(botPreviewText(latest)).toBe('just said');
  // The outer object is new, but the message array of this bot is the same one, so the cached bot
  // comes back.
  expect(withLatestMessages(bot, { ...threads, other: [makeMessage('x', 1)] })).toBe(latest);
  // Without an entry for its thread the bot keeps its own messages and is returned itself, not a
  // copy.
  expect(withLatestMessages(bot, {})).toBe(bot);
});

it('shows a waiting thread before a working one in the status of the bot', () => {
  const working = makeThread('w', { busy: true });
  const waiting = makeThread('q', { waiting: true });
  expect(botStatus(makeBot('a', { tasks: [makeThread('x')] }))).toBeNull();
  expect(botStatus(makeBot('a', { tasks: [working] }))).toBe('working');
  expect(botStatus(makeBot('a', { tasks: [working, waiting] }))).toBe('waiting');
  // An archived thread no longer counts as waiting, so the bot's own busy flag decides.
  const gone = { ...waiting, archivedAt: 1 };
  expect(botStatus(makeBot('a', { busy: true, tasks: [gone] }))).toBe('working');
});

it('lists the threads of a bot without the main and the archived ones', () => {
  // 'main' drops out by its id and 'old' by its archivedAt, which leaves 'x'.
  const tasks = [makeThread('main'), makeThread('x'), makeThread('old', { archivedAt: 1 })];
  const threads = getSideThreads(makeBot('a', { mainThreadId: 'main', tasks }));
  expect(threads.map((thread) => thread.threadId)).toEqual(['x']);
});
