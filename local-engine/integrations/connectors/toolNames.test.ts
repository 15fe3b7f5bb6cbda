/*
 * Checks that a simple pair keeps its readable name, and that pairs which could collide get
 * distinct names of at most 64 allowed characters.
 */
import { expect, test } from 'vitest';
import { getModelToolName } from './toolNames';

test('every tool gets a unique name that is valid for models', () => {
  // Joined plainly, `notes__add` with `note` and `notes` with `add__note` would be the same name.
  // The long names differ only at their end, which shortening cuts off.
  const pairs = [
    ['notes', 'add_note'],
    ['notes', 'add.note'],
    ['notes', 'add note'],
    ['notes', 'заметка'],
    ['notes', 'записка'],
    ['notes', '_add'],
    ['notes_', 'add'],
    ['notes__add', 'note'],
    ['notes', 'add__note'],
    ['notes', `${'a-very-long-name-'.repeat(5)}one`],
    ['notes', `${'a-very-long-name-'.repeat(5)}two`],
    ['a-service-with-a-name-of-sixty-four-letters-that-goes-on-and-on', 'add'],
    ['a-service-with-a-name-of-sixty-four-letters-that-goes-on-and-off', 'add'],
  ] as const;
  const names = pairs.map(([server, tool]) => getModelToolName(server, tool));
  expect(names[0]).toBe('mcp__notes__add_note');
  expect(new Set(names).size).toBe(pairs.length);
  for (const name of names) expect(name).toMatch(/^[A-Za-z0-9_-]{1,64}$/);
});
