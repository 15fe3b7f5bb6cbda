/*
 * Checks which threads count as running and which activity text they show. The table passes one
 * bot at a time without live activity and compares the thread ids in order, so it covers both the
 * choice of threads and their sequence. The second test passes two bots with live activity for one
 * of them and compares whole entries.
 */
import { expect, it } from 'vitest';
import { makeBot, makeThread } from '../testEngine';
import { listBusyThreads } from './listBusyThreads';

const busy = { busy: true };

it.each([
  ['the main thread of a busy bot without a thread list', makeBot('a', busy), ['a-main']],
  [
    'only the other thread if it is the busy one',
    makeBot('a', { ...busy, tasks: [makeThread('a-main'), makeThread('x', busy)] }),
    ['x'],
  ],
  [
    'the main thread if no listed thread is busy',
    makeBot('a', { ...busy, tasks: [makeThread('a-main'), makeThread('x')] }),
    ['a-main'],
  ],
  [
    'the main thread and another one',
    makeBot('a', { ...busy, tasks: [makeThread('x', busy), makeThread('a-main', busy)] }),
    ['a-main', 'x'],
  ],
  [
    'a thread of an idle bot, but no archived thread',
    makeBot('a', {
      tasks: [makeThread('old', { ...busy, archivedAt: 1 }), makeThread('x', busy)],
    }),
    ['x'],
  ],
  ['a main thread with its own ID', makeBot('a', { ...busy, mainThreadId: 'main' }), ['main']],
])('lists as busy: %s', (_case, bot, threads) => {
  // Order counts here: `a-main` is expected before `x` even where the bot's own list has `x`
  // first.
  expect(listBusyThreads([bot], {}).map((thread) => thread.threadId)).toEqual(threads);
});

it('shows the live activity of a thread, or else its stored activity', () => {
  const bots = [
    makeBot('a', {
      ...busy,
      name: 'Ada',
      activity: 'Thinking',
      tasks: [
        makeThread('a-main'),
        makeThread('x', { ...busy, title: 'Trip', activity: 'Reading' }),
      ],
    }),
    makeBot('b', busy),
  ];
  // `a` is busy through `x` alone, so its own text "Thinking" appears nowhere. `b-main` takes the
  // live text, and the bot's name serves as its title.
  expect(listBusyThreads(bots, { 'b-main': 'Writing' })).toEqual([
    { botId: 'a', botName: 'Ada', threadId: 'x', title: 'Trip', status: 'Reading' },
    { botId: 'b', botName: 'b', threadId: 'b-main', title: 'b', status: 'Writing' },
  ]);
  // With neither a live nor a stored text, the status is null, not undefined.
  expect(listBusyThreads([makeBot('c', busy)], {})[0]?.status).toBeNull();
});
