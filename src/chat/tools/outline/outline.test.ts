/*
 * Checks the pure outline functions with small literal inputs: which messages become entries,
 * where the entries sit on the rail, and which entry counts as reached.
 */
import { expect, it } from 'vitest';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { activeOutlineItem, outlineItems, outlineMode, outlineProgress } from './outline';

it('lists only the questions of the user', () => {
  const user = { role: 'user' } as const;
  const messages = [
    makeMessage('a', 1, { ...user, text: 'First?' }),
    makeMessage('b', 2, { text: 'An answer' }),
    makeMessage('c', 3, { ...user, text: '![](x.png)' }),
    makeMessage('d', 4, { ...user, kind: 'activity', text: 'Stopped' }),
    makeMessage('e', 5, { ...user, text: 'Second?' }),
  ];
  // The image-only question drops out because its label is empty, and the activity because of its
  // kind. `index` still counts the skipped messages, hence 4 for the second entry.
  expect(outlineItems(messages)).toEqual([
    { id: 'a', label: 'First?', index: 0, at: 1 },
    { id: 'e', label: 'Second?', index: 4, at: 5 },
  ]);
});

it('spreads the entries over the rail, and uses a button on narrow screens', () => {
  expect([0, 1, 2, 3, 4].map((at) => outlineProgress(at, 5))).toEqual([0, 0.25, 0.5, 0.75, 1]);
  expect(outlineProgress(0, 1)).toBe(0.5);
  expect([1023, 1024].map(outlineMode)).toEqual(['button', 'rail']);
});

it('highlights the last question that starts above the end of the upper third', () => {
  const mounted = [
    { id: 'a', top: -900 },
    { id: 'b', top: 300 },
    { id: 'c', top: 301 },
  ];
  // The threshold is 100 + 600 / 3 = 300, and a top of exactly 300 counts as reached.
  expect(activeOutlineItem(mounted, 100, 600)).toBe('b');
  // Nothing has reached 300 here, so the first entry is used.
  expect(activeOutlineItem(mounted.slice(2), 100, 600)).toBe('c');
  expect(activeOutlineItem([], 100, 600)).toBeNull();
});
