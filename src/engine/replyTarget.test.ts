/*
 * Runs one listener through setting, clearing and unsubscribing.
 */
import { expect, it, vi } from 'vitest';
import { getReplyTo, replyToIdFor, setReplyTo, subscribeReplyTo } from './replyTarget';

it('stores one reply target for its thread and notifies listeners of changes', () => {
  const listener = vi.fn();
  const leave = subscribeReplyTo(listener);
  setReplyTo({ threadId: 'a', messageId: 'm', author: 'Tolva', text: 'Hi' });
  expect([replyToIdFor('a'), replyToIdFor('b')]).toEqual(['m', undefined]);
  setReplyTo(null);
  leave();
  setReplyTo(null);
  expect(getReplyTo()).toBeNull();
  // There were three calls of `setReplyTo`, but the last came after `leave`, so the listener must
  // have missed it.
  expect(listener).toHaveBeenCalledTimes(2);
});
