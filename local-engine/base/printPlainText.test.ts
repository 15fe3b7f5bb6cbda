/*
 * Checks that each patched console method drops control characters but keeps line breaks, tabs and
 * the usual formatting of objects.
 */
import { Console } from 'node:console';
import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { printPlainText } from './printPlainText';

test.each(['log', 'info', 'warn', 'error'] as const)(
  'console.%s gives no orders to the terminal',
  (name) => {
    const stream = new PassThrough();
    const output = new Console(stream);
    printPlainText(output);
    // `%s` and `%d` stay as they are, because only the first argument can be a format.
    output[name]('Email to', '\u001b]52;c;c2g=\u0007@a.example\n\t%s', '\u009b2J100 %d', { a: 1 });
    const printed = String(stream.read());
    expect(printed).toBe('Email to ]52;c;c2g=@a.example\n\t%s 2J100 %d { a: 1 }\n');
  },
);
