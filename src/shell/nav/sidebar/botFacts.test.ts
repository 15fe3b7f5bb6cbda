import { expect, it } from 'vitest';
import { makeBot, makeMessage, makeThread } from '../../engineState/testEngine';
import {
  botLastActivity,
  botPreviewText,
  botStatus,
  getSideThreads,
  withLatestMessages,
} from './botFacts';

const says = (...texts: string[]) =>
  makeBot('a', { messages: texts.map((text, at) => makeMessage(`m${at}`, at + 1, { text })) });

it.each([
  ['the last words, not an empty row after them', says('old', 'new', ' \n '), 'new'],
  ['nothing of a bot that never spoke', says('  '), ''],
  ['words without their marks', says('> **Bold** `code`\n\n# [Title]~x~'), 'Bold code Title x'],
  ['at most 140 characters', says('a'.repeat(200)), 'a'.repeat(140)],
  ['no half of an emoji', says(`${'a'.repeat(139)}🍋 pie`), 'a'.repeat(139)],
])('previews %s', (_case, bot, preview) => {
  expect(botPreviewText(bot)).toBe(preview);
});

it('takes the latest of words and threads as the last activity, archived threads included', () => {
  const bot = says('words');
  expect(botLastActivity(makeBot('a'))).toBe(0);
  expect(botLastActivity(bot)).toBe(1);
  const old = makeThread('old', { createdAt: 3, updatedAt: 9, archivedAt: 10 });
  expect(botLastActivity({ ...bot, tasks: [old, makeThread('x', { createdAt: 5 })] })).toBe(9);
});

it('previews what the thread holds now, in an object that lasts until something changes', () => {
  const bot = says('from the list');
  const threads = { 'a-main': [makeMessage('m9', 9, { text: 'just said' })], other: [] };
  const latest = withLatestMessages(bot, threads);
  expect(botPreviewText(latest)).toBe('just said');
  expect(withLatestMessages(bot, { ...threads, other: [makeMessage('x', 1)] })).toBe(latest);
  expect(withLatestMessages(bot, {})).toBe(bot);
});

it('puts a thread that waits for the user above one that works', () => {
  const working = makeThread('w', { busy: true });
  const waiting = makeThread('q', { waiting: true });
  expect(botStatus(makeBot('a', { tasks: [makeThread('x')] }))).toBeNull();
  expect(botStatus(makeBot('a', { tasks: [working] }))).toBe('working');
  expect(botStatus(makeBot('a', { tasks: [working, waiting] }))).toBe('waiting');
  const gone = { ...waiting, archivedAt: 1 };
  expect(botStatus(makeBot('a', { busy: true, tasks: [gone] }))).toBe('working');
});

it('lists the threads beside the main one', () => {
  const tasks = [makeThread('main'), makeThread('x'), makeThread('old', { archivedAt: 1 })];
  const threads = getSideThreads(makeBot('a', { mainThreadId: 'main', tasks }));
  expect(threads.map((thread) => thread.threadId)).toEqual(['x']);
});
