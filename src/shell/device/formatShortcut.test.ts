/*
 * Checks that Mac key symbols become key names on Linux, while a Mac gets the same text back
 * unchanged.
 */
import { expect, it } from 'vitest';
import { formatShortcut } from './formatShortcut';

it.each([
  ['⌘⇧K · start', 'Ctrl+Shift+K · start'],
  ['⇧⌘ K', 'Ctrl+Shift+K'],
  ['Send with ⌘↵', 'Send with Ctrl+Enter'],
])('shows the shortcut "%s" with the key names of the operating system', (text, shown) => {
  expect(formatShortcut(text, 'Linux x86_64')).toBe(shown);
  expect(formatShortcut(text, 'MacIntel')).toBe(text);
});
