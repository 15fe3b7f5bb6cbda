import { expect, test } from 'vitest';
import type { Workspace } from '../../context';
import { formatCard } from './translatableText';

test('no value on a card looks like another one, or reads in another order than it is sent', () => {
  const head = 'Write the file “a\nb”?';
  const lines = ['Plan my week.\nRuns: never', 'Runs: \u202Eyadnus'];
  expect(formatCard({} as Workspace, { head, lines })).toEqual({
    title: 'Write the file “a b”?',
    subtitle: 'Plan my week.\n│ Runs: never\nRuns: [U+202E]yadnus',
  });
  // Nor does a command look like the rest of a long comment above it.
  expect(formatCard({} as Workspace, { head, lines: ['# a\n    ls\r# b'] }).subtitle).toBe(
    '# a\n│     ls[U+000D]\n│ # b',
  );
});
