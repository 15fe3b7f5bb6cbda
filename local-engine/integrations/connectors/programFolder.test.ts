/*
 * Checks how `resolvePaths` tells relative paths from plain words. A table stands in for the disk,
 * and the path rules of Linux and Windows are passed in, so the results do not depend on the
 * computer that runs the tests.
 */
import { posix, win32 } from 'node:path';
import { expect, test } from 'vitest';
import { resolvePaths } from './programFolder';

const kinds: Record<string, 'file' | 'other'> = {
  '/home/ann/server.py': 'file',
  '/home/ann/notes': 'file',
  '/home/ann/mcp/index.js': 'file',
  '/home/ann/docs': 'other',
  '/home/ann/docs/plans': 'other',
  '/home/ann/@ann/notes@1.2': 'other',
  'C:\\Users\\Ann\\server.py': 'file',
  'C:\\Users\\Ann\\mcp\\run.cmd': 'file',
};
/**
 * A path that is not in the table counts as one that does not exist.
 */
const kindOf = (path: string) => kinds[path] ?? null;
const onLinux = { home: '/home/ann', paths: posix, kindOf };
const onWindows = { home: 'C:\\Users\\Ann', paths: win32, kindOf };

// The first word of each list is the command. `./new` is resolved although it does not exist,
// because it starts with a dot. `notes` is a file in the table, so only the rule for package
// runners keeps it a plain word after `npx`.
test.each([
  [onLinux, ['python', 'server.py'], ['python', '/home/ann/server.py']],
  [onLinux, ['./mcp/index.js', '.'], ['/home/ann/mcp/index.js', '/home/ann']],
  [
    onLinux,
    ['node', 'mcp/index.js', 'docs/plans'],
    ['node', '/home/ann/mcp/index.js', '/home/ann/docs/plans'],
  ],
  [onLinux, ['node', '--dir=./new', '/srv/a'], ['node', '--dir=/home/ann/new', '/srv/a']],
  // Packages and commands can have the name of a file or folder.
  [onLinux, ['npx', '-y', 'notes', 'docs'], ['npx', '-y', 'notes', 'docs']],
  [onLinux, ['npx', '-y', '@ann/notes@1.2'], ['npx', '-y', '@ann/notes@1.2']],
  [
    onWindows,
    ['python', 'server.py', '.\\docs'],
    ['python', 'C:\\Users\\Ann\\server.py', 'C:\\Users\\Ann\\docs'],
  ],
  [onWindows, ['mcp/run.cmd', 'D:\\a'], ['C:\\Users\\Ann\\mcp\\run.cmd', 'D:\\a']],
])('%#: relative paths are meant from the home folder', (at, [command = '', ...args], expected) => {
  const resolved = resolvePaths({ type: 'stdio', command, args, env: {} }, at);
  expect([resolved.command, ...resolved.args]).toEqual(expected);
});

// The colon also splits the address, into `https` and `//a.test/b`. The first is no known file and
// the second counts as absolute, so joining them gives the same text again. `docs` is a folder
// named by a single word, which stays a word.
test('lists in variables are resolved too, and addresses stay', () => {
  const env = { PYTHONPATH: './a:/srv:mcp/index.js', URL: 'https://a.test/b', NAME: 'docs' };
  expect(resolvePaths({ type: 'stdio', command: 'a', args: [], env }, onLinux).env).toEqual({
    ...env,
    PYTHONPATH: '/home/ann/a:/srv:/home/ann/mcp/index.js',
  });
});
