/*
 * Checks how versions and build numbers are read from loose input, and how the result is shown
 * when fields are missing or invalid.
 */
import { expect, it } from 'vitest';
import {
  parseBuildNumber,
  parseVersion,
  readVersionInfo,
  versionDetailsLine,
  versionFieldsOf,
  versionLine,
} from './version';

// The capitals in 'RC1' are accepted and kept because they follow a hyphen, while those in '2AB'
// are not.
it.each([
  ['Tolva 8.5.0', '8.5.0'],
  ['8.4.6-beta.2', '8.4.6-beta.2'],
  ['8.4.6-RC1', '8.4.6-RC1'],
  ['8.4.6-beta_2', null],
  ['V9', '9'],
  [9, '9'],
  ['2AB', null],
  ['<b>1</b>', null],
  [null, null],
])('reads the version %j as %j', (value, version) => {
  expect(parseVersion(value)).toBe(version);
});

// One billion is the first number above the range, and '-3' fails because a string may hold only
// digits after an optional "#".
it.each([
  ['#42', 42],
  ['0', null],
  ['-3', null],
  [1.5, null],
  [1_000_000_000, null],
  [31, 31],
])('reads the build %j as %j', (value, build) => {
  expect(parseBuildNumber(value)).toBe(build);
});

it('reads version fields from different places, and uses a fallback for missing ones', () => {
  const fields = versionFieldsOf({ build: { version: '9.1', number: '#50' }, engine: null });
  expect(fields).toEqual({ tolvaVersion: 'v9.1', buildNumber: 50, engineVersion: null });
  expect(versionLine(readVersionInfo(fields))).toBe('Tolva v9.1 · build #50');
  // The first field that exists is used, even if its value is invalid.
  expect(versionFieldsOf({ buildNumber: 'x', sequence: 7 }).buildNumber).toBeNull();
  expect(readVersionInfo()).toMatchObject({ source: 'fallback' });
  expect(versionDetailsLine({ engineVersion: '0.2' }, true)).toMatch(/· desktop · engine 0\.2\)$/);
});
