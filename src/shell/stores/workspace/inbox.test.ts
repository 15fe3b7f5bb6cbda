/*
 * Tests that `countUnread` leaves out answers already read and items of another kind.
 */
import { expect, it } from 'vitest';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { countUnread } from './inbox';

const answer = (threadId: string, values: Partial<InboxItem> = {}): InboxItem => ({
  id: threadId,
  kind: 'answer',
  title: '',
  text: '',
  at: 1,
  read: false,
  done: false,
  origin: { botId: 'ada', threadId },
  ...values,
});

it('counts the unread answers of each thread, and no other inbox items', () => {
  const seen = answer('main', { read: true });
  const question = answer('main', { kind: 'message' });
  // Four items belong to `main`, but one is read and one is a message, so 2 remain.
  const inbox = [answer('main'), answer('routine'), answer('main'), seen, question];
  expect(countUnread(inbox)).toEqual({ main: 2, routine: 1 });
});
