import { expect, it, vi } from 'vitest';
import { getReplyTo, replyToIdFor, setReplyTo, subscribeReplyTo } from './replyTarget';

it('holds one target, for its own thread only, and tells of every change', () => {
  const listener = vi.fn();
  const leave = subscribeReplyTo(listener);
  setReplyTo({ threadId: 'a', messageId: 'm', author: 'Tolva', text: 'Hi' });
  expect([replyToIdFor('a'), replyToIdFor('b')]).toEqual(['m', undefined]);
  setReplyTo(null);
  leave();
  setReplyTo(null);
  expect(getReplyTo()).toBeNull();
  expect(listener).toHaveBeenCalledTimes(2);
});
