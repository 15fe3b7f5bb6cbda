/*
 * Checks how a secret row gets its name when a value is typed, and when a value counts as having
 * no name. Rows are written as name=value to keep the cases short.
 */
import { expect, it } from 'vitest';
import { isNameMissing, updateRow } from './formRows';

const row = (text: string) => {
  const [key = '', value = ''] = text.split('=');
  return { key, value };
};
const shown = ({ key, value }: { key: string; value: string }) => `${key}=${value}`;

// In the third case another row already has the key header, though in lower case, so the new value
// stays without a name. Environment variables never get a default name.
it.each<[string[], number, 'headers' | 'env', string]>([
  [['='], 0, 'headers', 'Authorization=sun'],
  [['X-Key='], 0, 'headers', 'X-Key=sun'],
  [['authorization=', '='], 1, 'headers', '=sun'],
  [['='], 0, 'env', '=sun'],
])(
  'chooses the name for a value typed into row %2$i of %1$j (%3$s)',
  (rows, index, kind, expected) => {
    const changed = updateRow(rows.map(row), index, { value: 'sun' }, kind);
    expect(changed.map(shown)[index]).toBe(expected);
  },
);

it('does not restore a name that the user has removed', () => {
  const rows = [row('Authorization=sun')];
  expect(updateRow(rows, 0, { key: '' }, 'headers').map(shown)).toEqual(['=sun']);
});

// Only a value without a name is reported; an empty row or a name alone is accepted.
it.each([
  ['=', false],
  ['=sun', true],
  ['X-Key=', false],
  ['X-Key=sun', false],
])('detects whether the row %j has a value without a name: %s', (text, isLost) => {
  expect(isNameMissing(row(text))).toBe(isLost);
});
