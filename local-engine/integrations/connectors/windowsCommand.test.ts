/*
 * Checks how commands are prepared for Windows, with a made-up set of files in place of the disk.
 * Besides the choice of program, it sends escaped arguments through small models of the shell and
 * of a program's own argument parser, and expects the original arguments back.
 */
import { expect, test } from 'vitest';
import { toWindowsCommand } from './windowsCommand';

const files = new Set([
  'C:\\Program Files\\nodejs\\npx.cmd',
  'C:\\Program Files\\nodejs\\node.exe',
  'C:\\tools\\both.exe',
  'C:\\tools\\both.cmd',
  'D:\\own\\notes.bat',
]);
const prepare = (...command: string[]) =>
  toWindowsCommand(command, 'C:\\tools;C:\\Program Files\\nodejs', (path) => files.has(path));

// `both` matches the `.exe` before the `.cmd` in the same folder, so it stays as typed, like a
// missing command. Only batch files become a quoted path.
test.each([
  ['npx', '"C:\\Program Files\\nodejs\\npx.cmd"'],
  ['npx.cmd', '"C:\\Program Files\\nodejs\\npx.cmd"'],
  ['D:\\own\\notes', '"D:\\own\\notes.bat"'],
  ['"D:\\own\\notes.bat"', '"D:\\own\\notes.bat"'],
  ['node', 'node'],
  ['both', 'both'],
  ['missing', 'missing'],
])('starts %s as %s', (command, program) => {
  expect(prepare(command)).toEqual([program]);
});

/** Reads a line as the shell does: it expands variables, and a caret escapes the next character. */
function readAsShell(line: string, variables: Record<string, string>): string {
  const expanded = line.replace(/%([^%]+)%/g, (found, name) => variables[name] ?? found);
  return expanded.replace(/\^(.)|[&|<>"]/gs, (found, escaped) => {
    if (!escaped) throw new Error(`The shell would use ${found} itself.`);
    return escaped;
  });
}

/** Splits a command line as programs do on Windows. */
function splitCommandLine(line: string): string[] {
  const args = [''];
  let isQuoted = false;
  for (const [, slashes = '', next = ''] of line.matchAll(/(\\*)([^\\]|$)/gs)) {
    // One backslash before a quote gives a literal quote, and three give a backslash and a quote.
    // After an even number, the quote opens or closes a quoted part.
    const isEscaped = next === '"' && slashes.length % 2 === 1;
    const text = next === '"' ? slashes.slice(0, slashes.length / 2) : slashes;
    args[args.length - 1] += text + (isEscaped ? '"' : '');
    if (next === ' ' && !isQuoted) args.push('');
    else if (next !== '"') args[args.length - 1] += next;
    else if (!isEscaped) isQuoted = !isQuoted;
  }
  return args;
}

test('a batch file passes all arguments on unchanged', () => {
  const args = [
    ...['-y', '@notes/server@1.2', '', 'two words', 'C:\\my notes\\', 'a\\\\"b', '%PATH%', '100%'],
    ...['{"url":"https://a.test/?b=1&c=2"}', '"&calc&"', 'a^b|c>d', '(x) !y! ~*?', 'Привет'],
  ];
  const [, ...escaped] = prepare('npx', ...args);
  const line = readAsShell(escaped.join(' '), { PATH: 'C:\\tools' });
  // The second reading stands for the batch file passing its arguments on. `%PATH%` survives the
  // first one because carets precede both percent signs, so the name found between them is
  // `PATH^^^`, which is no variable.
  expect(splitCommandLine(readAsShell(line, {}))).toEqual(args);
});
