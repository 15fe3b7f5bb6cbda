/*
 * Checks how toFileName replaces forbidden characters, reserved names and overlong names, with the
 * platform passed in so that both sets of rules run on any system.
 */
import { expect, test } from 'vitest';
import { toFileName } from './fileNames';

test.each([
  ['Why? "A|B" <1:2>*.txt', 'Why_ _A_B_ _1_2__.txt', 'Why? "A|B" <1:2>*.txt'],
  ['con.txt', '_con.txt', 'con.txt'],
  ['LPT1', '_LPT1', 'LPT1'],
  ['contract.txt', 'contract.txt', 'contract.txt'],
  ['and so on...', 'and so on.._', 'and so on...'],
  ['../../etc/a\\b\n', '.._.._etc_a_b_', '.._.._etc_a_b_'],
  ['..', '_', '_'],
  ['', '_', '_'],
])('%j becomes %j on Windows and %j elsewhere', (name, onWindows, elsewhere) => {
  expect(toFileName(name, 'win32')).toBe(onWindows);
  expect(toFileName(name, 'linux')).toBe(elsewhere);
});

test('a long name keeps its ending, and half a character does not break it', () => {
  // 120 characters of 3 bytes and the ending make 364 bytes. Characters go from the front until 83
  // remain, which gives 253.
  const name = toFileName(`${'報'.repeat(120)}.pdf`);
  expect(name).toMatch(/^報+\.pdf$/);
  expect(Buffer.byteLength(name)).toBeLessThanOrEqual(255);
  // The slice cuts the emoji's surrogate pair in half, and encodeURI would throw if that half
  // remained.
  expect(encodeURI(toFileName('plan 🌱'.slice(0, -1)))).toBe('plan%20%EF%BF%BD');
});
