import { expect, it } from 'vitest';
import { makeBot, makeThread } from '../testEngine';
import { listBusyThreads } from './listBusyThreads';

const busy = { busy: true };

it.each([
  ['a busy bot that names no threads', makeBot('a', busy), ['a-main']],
  [
    'a busy bot whose other thread does the work',
    makeBot('a', { ...busy, tasks: [makeThread('a-main'), makeThread('x', busy)] }),
    ['x'],
  ],
  [
    'a busy bot of which only the main thread is known',
    makeBot('a', { ...busy, tasks: [makeThread('a-main'), makeThread('x')] }),
    ['a-main'],
  ],
  [
    'both at work',
    makeBot('a', { ...busy, tasks: [makeThread('x', busy), makeThread('a-main', busy)] }),
    ['a-main', 'x'],
  ],
  [
    'an archived thread, and one of a bot that rests itself',
    makeBot('a', {
      tasks: [makeThread('old', { ...busy, archivedAt: 1 }), makeThread('x', busy)],
    }),
    ['x'],
  ],
  ['a main thread of its own', makeBot('a', { ...busy, mainThreadId: 'main' }), ['main']],
])('lists as busy: %s', (_case, bot, threads) => {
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
  expect(listBusyThreads(bots, { 'b-main': 'Writing' })).toEqual([
    { botId: 'a', botName: 'Ada', threadId: 'x', title: 'Trip', status: 'Reading' },
    { botId: 'b', botName: 'b', threadId: 'b-main', title: 'b', status: 'Writing' },
  ]);
  expect(listBusyThreads([makeBot('c', busy)], {})[0]?.status).toBeNull();
});
