/*
 * Starts a program and exchanges JSON-RPC messages with it over stdin and stdout. The constructor
 * already starts the program, but its output is read only after `start`. Chunks are collected
 * until a newline completes a line, which is then parsed, validated and passed to `onmessage`.
 * Output over the size limit ends the exchange for good.
 */
import { once } from 'node:events';
import { getDefaultEnvironment } from '@modelcontextprotocol/sdk/client/stdio.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { type JSONRPCMessage, JSONRPCMessageSchema } from '@modelcontextprotocol/sdk/types.js';
import { MAX_FILE_BYTES, MAX_JSON_VALUES, MAX_TEXT_BYTES, SizeMeter } from '../responseLimit';
import { startGuardedProgram } from './guardedProgram';

interface ProgramOptions {
  command: string[];
  /** Added to the usual environment variables. */
  env: Record<string, string>;
  cwd: string;
}

const NEWLINE = 10;

/**
 * Exchanges JSON messages with a program, one per line. The SDK's own transport scans a long line
 * again with every chunk, which is slow.
 */
export class ProgramTransport implements Transport {
  onmessage?: Transport['onmessage'];
  onerror?: Transport['onerror'];
  onclose?: Transport['onclose'];
  isTooLarge = false;
  private readonly child;
  private readonly limit = new SizeMeter(
    { text: MAX_TEXT_BYTES, files: MAX_FILE_BYTES, values: MAX_JSON_VALUES },
    ['\n'],
  );
  /**
   * The pieces of the unfinished line. They are joined only once its newline arrives, so a long
   * line is not copied again with every chunk.
   */
  private line: Buffer[] = [];

  constructor({ command, env, cwd }: ProgramOptions) {
    this.child = startGuardedProgram(command, { cwd, env: { ...getDefaultEnvironment(), ...env } });
    this.child.on('error', (error) => this.onerror?.(error));
    // Without a listener, a failed write to a program that has ended would be thrown as an
    // uncaught error.
    this.child.stdin.on('error', (error) => this.onerror?.(error));
    this.child.on('close', () => this.onclose?.());
  }

  get stderr() {
    return this.child.stderr;
  }

  async start(): Promise<void> {
    if (this.child.pid === undefined) throw new Error('The program could not be started.');
    this.child.stdout.on('data', (chunk: Buffer) => this.handleData(chunk));
  }

  async send(message: JSONRPCMessage): Promise<void> {
    const { stdin } = this.child;
    // `write` returns false when the buffer is full; waiting for `drain` then slows the sender
    // down.
    if (!stdin.write(`${JSON.stringify(message)}\n`)) await once(stdin, 'drain');
  }

  async close(): Promise<void> {
    // After the program has ended, `exit` is not emitted again, and waiting for it below would
    // never finish.
    if (this.child.exitCode !== null || this.child.signalCode !== null) return;
    this.child.stdin.end();
    await once(this.child, 'exit');
    // A child process that has left the program's process group may still hold this stream open.
    this.child.stdout.destroy();
  }

  private handleData(chunk: Buffer): void {
    if (this.isTooLarge) return;
    this.isTooLarge = this.limit.isOverLimit(chunk);
    if (this.isTooLarge) {
      this.line = [];
      void this.close();
      return;
    }
    let from = 0;
    // With `b` already collected, the chunk `c\nd\ne` yields the lines `bc` and `d` and keeps `e`.
    // Decoding waits for the whole line because a character can be split between two chunks.
    for (let end = chunk.indexOf(NEWLINE); end >= 0; end = chunk.indexOf(NEWLINE, from)) {
      this.line.push(chunk.subarray(from, end));
      this.handleLine(Buffer.concat(this.line).toString('utf8'));
      this.line = [];
      from = end + 1;
    }
    this.line.push(chunk.subarray(from));
  }

  /**
   * A line that is not a valid message is reported to `onerror`, and the lines after it are still
   * handled.
   */
  private handleLine(line: string): void {
    try {
      this.onmessage?.(JSONRPCMessageSchema.parse(JSON.parse(line)));
    } catch (error) {
      this.onerror?.(error as Error);
    }
  }
}
