/*
 * Checks that shortcuts get Ctrl, Shift and Enter on Linux and keep their symbols on a Mac.
 */
import { expect, it } from 'vitest';
import { keysHere } from './keysHere';

it.each([
  ['⌘⇧K · start', 'Ctrl+Shift+K · start'],
  ['⇧⌘ K', 'Ctrl+Shift+K'],
  ['Send with ⌘↵', 'Send with Ctrl+Enter'],
])('names the keys of "%s" as they are on this computer', (text, here) => {
  expect(keysHere(text, 'Linux x86_64')).toBe(here);
  expect(keysHere(text, 'MacIntel')).toBe(text);
});
