/*
 * Checks how a quota error is found in the messages or the send error, and how the filter ties it
 * to a model and a dismissal. The filter remembers earlier calls, so the order of the calls within
 * a test matters.
 */
import { expect, it } from 'vitest';
import { makeMessage } from '../../shell/engineState/testEngine';
import { createQuotaNoticeFilter, findQuotaNotice } from './quotaNotice';

const quota = 'Error: usage limit reached, try again in 5 minutes';

it('finds the latest quota error since the last question', () => {
  const user = makeMessage('u', 1, { role: 'user', text: 'Hi' });
  const notice = makeMessage('n', 2, { text: quota });
  const step = makeMessage('s', 3, { kind: 'activity', activity: { name: quota, failed: true } });
  const keyOf = (...args: Parameters<typeof findQuotaNotice>) => findQuotaNotice(...args)?.key;
  expect(keyOf([user, notice], null)).toBe('msg:n');
  expect(keyOf([user, notice, step], null)).toBe('msg:s');
  // The user's message has index 1, so the search starts at 2 and finds nothing.
  expect(keyOf([notice, user], null)).toBeUndefined();
  // In a text message the prefix has to stand at the start; here it follows other words.
  expect(keyOf([user, makeMessage('t', 2, { text: `On limits: ${quota}` })], null)).toBeUndefined();
  const isFine = { tool: { name: 'read_file', ok: true } };
  expect(keyOf([user, { ...step, ...isFine }], null)).toBeUndefined();
  expect(keyOf([user, { ...notice, turnTerminal: true }], null)).toBeUndefined();
  expect(keyOf([], quota)).toBe(`send:${quota}`);
  expect(keyOf([], 'Error: you are signed out')).toBeUndefined();
});

it('shows a quota notice only for its model, and never again after it was dismissed', () => {
  const memory = createQuotaNoticeFilter();
  const isShown = (key: string, model: string) =>
    memory.filter({ key, text: quota }, model) !== null;
  // The first call ties the notice to claude/opus. Another model hides it without changing that
  // tie, so it comes back with its own model.
  expect(isShown('a', 'claude/opus')).toBe(true);
  expect(isShown('a', 'codex/gpt')).toBe(false);
  expect(isShown('a', 'claude/opus')).toBe(true);
  memory.dismiss('a');
  expect(isShown('b', 'claude/opus')).toBe(true);
  memory.dismiss('b');
  expect([isShown('a', 'claude/opus'), isShown('b', 'claude/opus')]).toEqual([false, false]);
});

it('shows a dismissed quota error again when another message is refused', () => {
  const memory = createQuotaNoticeFilter();
  const refusal = { key: `send:${quota}`, text: quota };
  memory.filter(refusal, 'claude/opus');
  memory.dismiss(refusal.key);
  expect(memory.filter(refusal, 'claude/opus')).toBeNull();
  // A call without a notice tells the filter that the send error has gone. It then forgets both
  // the model and the dismissal, so the same key counts as new for codex/gpt.
  memory.filter(null, 'claude/opus');
  expect(memory.filter(refusal, 'codex/gpt')).toBe(refusal);
});
