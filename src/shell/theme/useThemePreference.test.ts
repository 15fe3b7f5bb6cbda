// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { useThemePreference } from './useThemePreference';

/**
 * What the fake system reports, and the listener that was registered last. A test changes the
 * first and then calls the second, as a browser does when the system theme changes.
 */
let isSystemDark = false;
let notifySystemChange = () => {};

beforeEach(() => {
  localStorage.clear();
  isSystemDark = false;
  // Gives applyTheme() an element to colour, without a colour left from an earlier test.
  document.head.innerHTML = '<meta name="theme-color">';
  vi.stubGlobal('matchMedia', () => ({
    matches: isSystemDark,
    addEventListener: (_: string, listener: () => void) => {
      notifySystemChange = listener;
    },
    // Must exist, because the hook removes its listener when it unmounts.
    removeEventListener() {},
  }));
});

// In the first three cases the fake system is light, so "dark" can only come from the default and
// "light" only from the system. The second and third differ just in the mark that records a
// choice.
it.each([
  ['dark by default, also if the system is light', {}, 'dark'],
  [
    'dark if "system" is stored but was not chosen by the user',
    { 'tolva-2a-ui-theme': 'system' },
    'dark',
  ],
  [
    'the theme of the system if the user has chosen it',
    { 'tolva-2a-ui-theme': 'system', 'tolva-2a-ui-theme-chosen-r18d': '1' },
    'light',
  ],
  ['light if it is stored', { 'tolva-2a-ui-theme': 'light' }, 'light'],
])('selects the theme: %s', (_, stored, expected) => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  expect(renderHook(useThemePreference).result.current.resolved).toBe(expected);
  // The attribute on the root element is what applyTheme() sets, so this also checks that the
  // layout effect has run.
  expect(document.documentElement.dataset.theme).toBe(expected);
});

it('follows live changes of the system theme, and colours the browser bars', () => {
  const { result } = renderHook(useThemePreference);
  const color = () => document.querySelector('meta')?.getAttribute('content');
  expect(color()).toBe('#000000');
  act(() => result.current.setPreference('system'));
  expect([result.current.resolved, color()]).toEqual(['light', '#F6F4EF']);
  // The value has to change before the listener runs, because the hook reads the media query again
  // when it is notified.
  isSystemDark = true;
  act(() => notifySystemChange());
  expect(result.current.resolved).toBe('dark');
  expect(localStorage.getItem('tolva-2a-ui-theme')).toBe('system');
});

it('applies a theme that was selected in another window', () => {
  const { result } = renderHook(useThemePreference);
  localStorage.setItem('tolva-2a-ui-theme', 'light');
  // Browsers send this event only to other windows, so the test sends it itself. The hook reads
  // the storage and not the event, so the value must be stored first.
  act(() => window.dispatchEvent(new StorageEvent('storage', { key: 'tolva-2a-ui-theme' })));
  expect(result.current.resolved).toBe('light');
});
