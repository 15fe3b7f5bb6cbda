import { format } from 'node:util';

/**
 * Lets a console leave out control characters. A terminal obeys them, and what the engine prints can quote
 * others, such as an error or the address of somebody who was invited.
 */
export function printPlainText(output: Console): void {
  for (const name of ['log', 'info', 'warn', 'error'] as const) {
    const print = output[name].bind(output);
    output[name] = (...texts: unknown[]) =>
      print('%s', format(...texts).replace(/(?![\n\t])\p{Cc}/gu, ''));
  }
}
