/*
 * Checks holdsText with what a field shows, what was to be written, and whether they agree. The
 * order matters: “2027-01-05” is a clear date as the second value, but “5/1/2027” is not, so it
 * only matches numbers in its own order.
 */
import { expect, test } from 'vitest';
import { holdsText } from './holdsText';

test.each([
  ['DE89 3704 0044 0532 0130 00', 'DE89370400440532013000', true],
  ['50,00 €', '50', true],
  ['49,90', '49.9', true],
  ['1,250', '1250', true],
  ['05.01.2027', '5.1.2027', true],
  ['5.1.2027', '2027-01-05', true],
  ['https://berg.example', 'berg.example', true],
  ['ELM ROAD 7', 'Elm Road 7', true],
  ['+49 151 23456789', '151 23456789', true],
  ['05/01/2027', '5/1/2027', true],
  ['2027-05-01', '5/1/2027', false],
  ['2027-01-31', '31.1.2027', true],
  ['6.1.2027', '2027-01-05', false],
  ['150', '1.50', false],
  ['4990', '49:90', false],
  ['09:05', '9:05', true],
  ['123456', '12-34-56', true],
  ['1125', '1.125', false],
  ['5', '-5', false],
  ['Elm Road 7 and more', 'Elm Road 7', false],
])('a field with “%s” holds “%s”: %s', (value, text, holds) => {
  expect(holdsText(value, text)).toBe(holds);
});
