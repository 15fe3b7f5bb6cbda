/*
 * Checks how `parseCommandLine` separates a program from its arguments.
 */
import { expect, it } from 'vitest';
import { parseCommandLine } from './commandLine';

// After a path, only a second word with a leading dash causes a split, as in `-r x`.
it.each([
  ['npx -y notes-mcp', 'npx', ['-y', 'notes-mcp']],
  [' npx ', 'npx', []],
  ['/usr/bin/node  -r x', '/usr/bin/node', ['-r', 'x']],
  ['C:\\Program Files\\notes.exe', 'C:\\Program Files\\notes.exe', []],
  ['/Applications/My Notes/run', '/Applications/My Notes/run', []],
])('splits the command line %s into program and arguments', (line, command, args) => {
  expect(parseCommandLine(line)).toEqual({ command, args });
});
