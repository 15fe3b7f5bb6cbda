/*
 * Compares the whole result of listPhoneThreads, including its order, for a bot with a main, an
 * ordinary, an archived and an incident thread.
 */
import { expect, it } from 'vitest';
import { makeBot, makeThread } from '../../../shell/engineState/testEngine';
import { listPhoneThreads } from './listPhoneThreads';

it('lists the main chat once, and no archived thread', () => {
  const bot = makeBot('ada', {
    mainThreadId: 'new-main',
    tasks: [
      makeThread('Notes', { createdAt: 5, busy: true }),
      makeThread('new-main', { updatedAt: 9, busy: true }),
      makeThread('Old', { archivedAt: 3 }),
      makeThread('x', { title: '⚠️ Team incidents', updatedAt: 7 }),
    ],
  });
  // The main row ignores its thread's time 9 and busy state. "Notes" was never updated, so its
  // creation time 5 is used.
  expect(listPhoneThreads(bot)).toEqual([
    { threadId: 'new-main', title: 'Main chat', at: 0, isBusy: false },
    { threadId: 'Notes', title: 'Notes', at: 5, isBusy: true },
    { threadId: 'x', title: 'Problems to look at', at: 7, isBusy: false },
  ]);
});
