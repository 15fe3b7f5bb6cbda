/*
 * Checks how paths given by guests are completed, compared with shared folders and recognized as
 * other computers. Each case passes `win32` or `posix` explicitly, so the rules of both systems
 * are tested wherever the tests run.
 */
import { posix, win32 } from 'node:path';
import { expect, test } from 'vitest';
import { isInside } from '../base/isInside';
import { toPath } from './findPaths';
import { isForeignAddress, toFullPath } from './lentFolders';

const home = 'C:\\Users\\Ann';

// With `win32`, `~\plans` loses its `~\` and is joined to the home folder. With `posix` a
// backslash is an ordinary character, so the same text stays a file name inside the home folder.
// The home `.` is the one used for servers.
test.each([
  [win32, home, '~\\plans', 'C:\\Users\\Ann\\plans'],
  [win32, home, '~/plans/May', 'C:\\Users\\Ann\\plans\\May'],
  [win32, home, 'plans', 'C:\\Users\\Ann\\plans'],
  [win32, home, 'D:\\plans', 'D:\\plans'],
  [posix, '/home/ann', '~/plans', '/home/ann/plans'],
  [posix, '/home/ann', '~\\plans', '/home/ann/~\\plans'],
  [posix, '.', '~', '.'],
])('%#: finds a folder from its owner’s home', (paths, folder, path, fullPath) => {
  expect(toFullPath(path, folder, paths)).toBe(fullPath);
});

// A plain comparison of prefixes would fail here: `C:\plans of Eve` begins with `C:\plans` but is
// its neighbor, and `..May.txt` is a name, not a step to the parent folder.
test.each([
  [win32, 'C:\\plans\\May.txt', 'C:\\plans', true],
  [win32, 'C:\\plans', 'C:\\plans', true],
  [win32, 'C:\\plans\\May.txt', 'C:\\', true],
  [win32, 'C:\\plans of Eve\\May.txt', 'C:\\plans', false],
  [win32, 'D:\\plans\\May.txt', 'C:\\plans', false],
  [posix, '/plans/May.txt', '/', true],
  [posix, '/plans\\May.txt', '/plans', false],
  [posix, '/plans/..May.txt', '/plans', true],
])('%#: a guest can open only what is in the folder', (paths, path, folder, isOpen) => {
  expect(isInside(path, folder, paths)).toBe(isOpen);
});

test.each([
  [win32, '/c/Users/Ann/.ssh', 'c:\\Users\\Ann\\.ssh'],
  [win32, '/mnt/d/plans', 'd:\\plans'],
  [win32, '\\\\evil.test\\a', null],
  [posix, '/c/Users/Ann', '/c/Users/Ann'],
])('%#: reads a path as programs do', (paths, word, path) => {
  expect(toPath(word, paths)).toBe(path);
});

test('a guest cannot make Windows sign in to another computer', () => {
  const shared = ['C:\\plans', '\\\\nas\\ann'];
  const isForeign = (path: string) => isForeignAddress(path, shared, win32);
  expect(
    ['\\\\evil.test\\a\\b', '//evil.test/a', '\\\\?\\UNC\\evil.test\\a'].map(isForeign),
  ).toEqual([true, true, true]);
  // The first path lies in a shared network folder, the second has a drive letter, and the third
  // has a space after its two slashes.
  const others = ['\\\\nas\\ann\\May.txt', 'C:\\Users', '// Colors'];
  expect(others.map(isForeign)).toEqual([false, false, false]);
  expect(isForeignAddress('//tmp/a', [], posix)).toBe(false);
});
