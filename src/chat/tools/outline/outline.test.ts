import { expect, it } from 'vitest';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { activeOutlineItem, outlineItems, outlineMode, outlineProgress } from './outline';
import { plainSnippet } from './plainSnippet';

it.each([
  [
    'Please summarise the quarterly report and list the three biggest risks for next year',
    'Please summarise the quarterly report and list the…',
  ],
  [
    '## Plan\n- **Check** the `deploy` logs, see [runbook](https://example.com/r)',
    'Plan Check the deploy logs, see runbook',
  ],
  ['x'.repeat(90), `${'x'.repeat(54)}…`],
  [
    'To pack:\n- [ ] Passport\n- [x] Hat\n1. [X] Map, see [1]',
    'To pack: Passport Hat 1. Map, see [1]',
  ],
  ['What is in this?\n\n⟦📎 offer.txt⟧', 'What is in this? offer.txt'],
  ['```js\nconst a = 1;\n```', ''],
  ['![a cat](cat.png)', ''],
  [
    'Two days:\n\n| Day | Rolls |\n| --- | ---: |\n| Monday | 84 |',
    'Two days: Day · Rolls Monday · 84',
  ],
  [`${'word '.repeat(10)}—  ${'y'.repeat(30)}`, `${'word '.repeat(10).trim()}…`],
])('shortens "%s" to one line of plain text', (text, line) => {
  expect(plainSnippet(text)).toBe(line);
  expect(plainSnippet(text).length).toBeLessThanOrEqual(55);
});

it('lists only the questions of the user', () => {
  const user = { role: 'user' } as const;
  const messages = [
    makeMessage('a', 1, { ...user, text: 'First?' }),
    makeMessage('b', 2, { text: 'An answer' }),
    makeMessage('c', 3, { ...user, text: '![](x.png)' }),
    makeMessage('d', 4, { ...user, kind: 'activity', text: 'Stopped' }),
    makeMessage('e', 5, { ...user, text: 'Second?' }),
  ];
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
  expect(activeOutlineItem(mounted, 100, 600)).toBe('b');
  expect(activeOutlineItem(mounted.slice(2), 100, 600)).toBe('c');
  expect(activeOutlineItem([], 100, 600)).toBeNull();
});
