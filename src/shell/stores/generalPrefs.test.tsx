/*
 * Exercises the preferences against real localStorage: what the setter refuses, how bad stored
 * text is read, and how the hook reacts to changes.
 */
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { readGeneralPref, setGeneralPref, useGeneralPref } from './generalPrefs';

beforeEach(() => window.localStorage.clear());
afterEach(cleanup);

it('rejects invalid settings, and reads invalid stored ones as the default', () => {
  expect(setGeneralPref('accent', 'purple' as 'bot')).toBe(false);
  // Written straight to storage, because the setter would refuse these values.
  window.localStorage.setItem('tolva.general.accent', 'purple');
  window.localStorage.setItem('tolva.general.send-mod-enter', 'yes');
  expect([readGeneralPref('accent'), readGeneralPref('sendWithModEnter')]).toEqual(['gold', false]);

  // One character over the limit of 512.
  expect(setGeneralPref('microphoneId', 'x'.repeat(513))).toBe(false);
  expect(setGeneralPref('microphoneId', 'a\u0007b')).toBe(false);
  expect(setGeneralPref('microphoneId', 'built-in')).toBe(true);
  expect(readGeneralPref('microphoneId')).toBe('built-in');
  expect(setGeneralPref('microphoneId', '')).toBe(true);
  // An empty id removes the key instead of storing an empty text.
  expect(window.localStorage.getItem('tolva.general.microphone')).toBeNull();
});

it('follows changes made in this tab and in other tabs', () => {
  const { result } = renderHook(() => useGeneralPref('sendWithModEnter'));
  act(() => void setGeneralPref('sendWithModEnter', true));
  expect(result.current).toBe(true);
  window.localStorage.clear();
  // A tab gets no storage event for its own changes, so the test sends one. A null key is what
  // browsers report for `clear()`.
  act(() => void window.dispatchEvent(new StorageEvent('storage', { key: null })));
  expect(result.current).toBe(false);
});
