/*
 * Runs arguments through `formatArguments` and the card formatter and compares the finished
 * subtitle, so that no value can pass for several arguments or parts.
 */
import { expect, test } from 'vitest';
import { formatCard } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { formatArguments } from './formatArguments';

// A line break inside a value continues with "│ ", which tells the imitated "Target: test" from
// the real argument. The separator U+2028 is also spelled out.
test.each([
  ['a long value', { text: `${'a'.repeat(9000)} Pay` }, [`Text: ${'a'.repeat(9000)} Pay`]],
  [
    'a line break that imitates another argument',
    { note: 'Hello\r\nTarget: test\u2028Target: test', target: 'production' },
    ['Note: Hello\n│ Target: test[U+2028]\n│ Target: test', 'Target: production'],
  ],
  [
    'parts that imitate other parts',
    { to: ['Ann', 'Bob, Mallory'], event: { note: 'Tea; place: home', place: 'office' } },
    ['To: Ann, "Bob, Mallory"', 'Event: note: "Tea; place: home"; place: office'],
  ],
])('formats the arguments of a tool call for a card: %s', (_, input, lines) => {
  const card = formatCard({} as Workspace, { head: '', lines: formatArguments(input) });
  expect(card.subtitle).toBe(lines.join('\n'));
});
