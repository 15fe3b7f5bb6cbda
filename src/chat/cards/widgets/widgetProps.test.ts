/*
 * Checks that default values are collected from the whole tree.
 */
import { expect, it } from 'vitest';
import { readWidget } from './testWidget';
import { readInitialValues } from './widgetProps';

it('reads the default values of all named inputs, also nested ones', () => {
  // `both` becomes false, because `defaultChecked` wins even when it is false. A `ref` does not
  // replace a missing name.
  const children = [
    { type: 'input', name: 'both', defaultValue: 'text', defaultChecked: false },
    { type: 'input', ref: 'unnamed', defaultValue: 'lost' },
    { type: 'row', children: [{ type: 'input', name: 'deep', defaultValue: 6 }] },
  ];
  expect(readInitialValues(readWidget({ type: 'root', children }).root)).toEqual({
    both: false,
    deep: 6,
  });
});
