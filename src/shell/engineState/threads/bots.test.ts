/*
 * Checks how the bot list is split, searched and updated, using small bots from the test helpers.
 * The shared bots cover a plain one, the default one, an archived one and an archived one that
 * moved away. Most cases pass them to a pure function in different orders, because the fallback
 * depends on the default flag first and on list order second.
 */
import { expect, it } from 'vitest';
import { makeBot, makeMessage, makeThread } from '../testEngine';
import { chooseSelection, getBusyThreads, nextVisibleBot, splitArchivedBots } from './bots';
import { replaceBot } from './replaceBot';

const a = makeBot('a', { tasks: [makeThread('a-2')] });
const main = makeBot('main', { isDefault: true, mainThreadId: 'main-first' });
const gone = makeBot('gone', { hidden: true });
const moved = makeBot('moved', { hidden: true, movedAway: true });

it('separates archived bots from the others', () => {
  expect(splitArchivedBots([a, gone, main, moved])).toEqual({
    bots: [a, main],
    archivedBots: [gone],
  });
});

it.each([
  ['the current thread if it exists', [a, main], { botId: 'a', threadId: 'a-2' }, 'a-2'],
  [
    'a thread of the main bot if the current thread no longer exists',
    [a, main],
    { botId: 'a', threadId: 'a-9' },
    'main-first',
  ],
  [
    'a thread of another bot if the current bot is archived',
    [a, gone],
    { botId: 'gone', threadId: 'gone-main' },
    'a-main',
  ],
  ['a thread of an archived bot if there is no other', [gone, moved], null, 'gone-main'],
  ['none without any bot', [], { botId: 'a', threadId: 'a-2' }, undefined],
])('selects the thread to open: %s', (_, bots, current, threadId) => {
  // With main present its default flag decides, so main-first opens. With only a and gone, the
  // first bot that is not archived wins, which gives a-main.
  expect(chooseSelection(bots, current)?.threadId).toBe(threadId);
});

it('selects the default bot after the open bot was archived', () => {
  expect(nextVisibleBot([gone, a, main], 'gone')).toBe(main);
  // Main itself is leaving here, so the default flag no longer helps and the first remaining
  // visible bot is taken.
  expect(nextVisibleBot([gone, a, main], 'main')).toBe(a);
  expect(nextVisibleBot([gone], 'a')).toBeNull();
});

it('lists all busy threads', () => {
  const working = makeBot('w', { busy: true, tasks: [makeThread('w-2', { busy: true })] });
  // The bot's own flag marks x-main as busy. The idle task with the same id must not undo that,
  // since only busy entries are written.
  const idleTask = makeBot('x', { busy: true, tasks: [makeThread('x-main')] });
  expect(getBusyThreads([a, working, idleTask])).toEqual({
    'w-main': true,
    'w-2': true,
    'x-main': true,
  });
});

it('updates a changed bot, and keeps data that is missing in the stream event', () => {
  const messages = [makeMessage('m', 1)];
  const old = makeBot('a', { messages, hasMore: true, tasks: [makeThread('1'), makeThread('2')] });
  const updatedBot = makeBot('a', { name: 'New', tasks: [makeThread('1', { busy: true })] });
  const [partly] = replaceBot([old, main], updatedBot, true);
  expect(partly).toMatchObject({ name: 'New', messages, hasMore: true });
  // In a partial update, thread 2 is missing from the event and is kept, ahead of the received
  // thread 1.
  expect(partly?.tasks.map((task) => task.threadId)).toEqual(['2', '1']);
  expect(replaceBot([old], updatedBot, false)[0]?.tasks).toHaveLength(1);
  // A bot whose id is not in the list is appended.
  expect(replaceBot([main], updatedBot, true)).toEqual([main, updatedBot]);
});
