// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { makeBot, makeMessage, makeThread } from '../../engineState/testEngine';
import { lastMessageAt, listDrawerThreads } from './drawerThreads';

// The bot gets a main thread, an archived thread and an automation thread, so one case covers the
// order, the exclusion and both time sources.
it('lists the threads of a bot with the main thread first and without archived ones', () => {
  const tasks = [
    makeThread('a-main', { title: 'Main' }),
    makeThread('old', { archivedAt: 5 }),
    makeThread('run', { automation: true, createdAt: 3 }),
  ];
  // The second message is later (9), yet 7 is expected: only a message that lastTextMessage
  // accepts counts.
  const bot = makeBot('a', { tasks, messages: [makeMessage('m', 7), makeMessage('', 9)] });
  expect(lastMessageAt(bot)).toBe(7);
  expect(listDrawerThreads(bot)).toEqual([
    { threadId: 'a-main', title: 'Main chat', time: 7 },
    { threadId: 'run', title: 'run', time: 3 },
  ]);
});
