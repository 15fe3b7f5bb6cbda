// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { draftStorage } from './deviceStorage';
import { findSentDraft } from './sentDrafts';

const HOUR = 3600_000;

// The delay moves the second message against the current time: at -HOUR the same text lies an hour
// back, so it must not count as the sent draft.
it.each([
  ['Plan', 'Plan', 0, true],
  ['Plan\n', 'Plan\n\nWork until it is done.', 0, true],
  ['Plan', 'Plan B', 0, false],
  [' ', '', 0, false],
  // The user has written the same before.
  ['Plan', 'Plan', -HOUR, false],
])('finds the draft %j in the message %j, sent %i ms later: %s', (draft, text, delay, isFound) => {
  // Text and delay make the key unique, so no row meets the draft of another.
  const key = `draft ${text} ${delay}`;
  localStorage.setItem(key, draft);
  draftStorage.read(key);
  const messages = [
    { text: 'Hello', at: Date.now() },
    { text, at: Date.now() + delay },
  ];
  expect(findSentDraft(key, draft, messages) !== undefined).toBe(isFound);
});
