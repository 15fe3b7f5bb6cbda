/*
 * Runs getEnterAction on a table of key events and composer states, and compares the action it
 * returns.
 */
import type { KeyboardEvent } from 'react';
import { expect, it } from 'vitest';
import { getEnterAction } from './enterAction';

const plain = { isEmpty: false, isComposing: false, sendsWithModifier: false };
const withModifier = { ...plain, sendsWithModifier: true };

// `isEmpty` swallows Enter even without the modifier that sending would need, but Shift+Enter
// still leaves the key to the browser.
it.each([
  ['Enter', {}, plain, 'send'],
  ['Enter', { shiftKey: true }, plain, 'leave'],
  ['Enter', {}, withModifier, 'leave'],
  ['Enter', { ctrlKey: true }, withModifier, 'send'],
  ['Enter', { metaKey: true }, withModifier, 'send'],
  ['Enter', {}, { ...withModifier, isEmpty: true }, 'swallow'],
  ['Enter', { shiftKey: true }, { ...plain, isEmpty: true }, 'leave'],
  ['Enter', { isComposing: true }, plain, 'leave'],
  ['Enter', { keyCode: 229 }, plain, 'leave'],
  ['a', {}, plain, 'leave'],
] as const)('pressing %s with %j in the state %j: %s', (key, event, state, action) => {
  // The fields are given twice because modifiers are read from the React event, and signs of
  // composing from the native one.
  const pressed = { key, ...event, nativeEvent: event } as KeyboardEvent<HTMLTextAreaElement>;
  expect(getEnterAction(pressed, state)).toBe(action);
});
