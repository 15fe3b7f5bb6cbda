import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { getDefaultEnvironment } from '@modelcontextprotocol/sdk/client/stdio.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { type JSONRPCMessage, JSONRPCMessageSchema } from '@modelcontextprotocol/sdk/types.js';
import { LARGEST_FILES, LONGEST_TEXT, Measure } from '../limited';

interface Program {
  args: string[];
  /** Beside the usual names. */
  env: Record<string, string>;
  cwd: string;
}

const END_OF_LINE = 10;

/** Speaks with a program of this computer, a message in each line. The library has a way of its own,
 * which reads a long line anew with each piece that comes. */
export class ProgramTransport implements Transport {
  onmessage?: Transport['onmessage'];
  onerror?: Transport['onerror'];
  onclose?: Transport['onclose'];
  /** Whether the program was ended because it sent too much. */
  isTooMuch = false;
  private readonly child;
  private readonly measure = new Measure({ text: LONGEST_TEXT, files: LARGEST_FILES }, ['\n']);
  private line: Buffer[] = [];

  constructor({ args, env, cwd }: Program) {
    this.child = spawn(process.execPath, args, {
      cwd,
      env: { ...getDefaultEnvironment(), ...env },
      stdio: ['pipe', 'pipe', 'pipe'],
      windowsHide: true,
    });
    this.child.on('error', (error) => this.onerror?.(error));
    this.child.stdin.on('error', (error) => this.onerror?.(error));
    this.child.on('close', () => this.onclose?.());
  }

  get stderr() {
    return this.child.stderr;
  }

  async start(): Promise<void> {
    if (this.child.pid === undefined) throw new Error('The program could not be started.');
    this.child.stdout.on('data', (piece: Buffer) => this.take(piece));
  }

  async send(message: JSONRPCMessage): Promise<void> {
    const { stdin } = this.child;
    if (!stdin.write(`${JSON.stringify(message)}\n`)) await once(stdin, 'drain');
  }

  /** The guard before the program ends it as soon as it hears nothing more. */
  async close(): Promise<void> {
    if (this.child.exitCode !== null || this.child.signalCode !== null) return;
    this.child.stdin.end();
    await once(this.child, 'exit');
    // A child that has left the group may still hold it open.
    this.child.stdout.destroy();
  }

  private take(piece: Buffer): void {
    if (this.isTooMuch) return;
    this.isTooMuch = this.measure.isTooMuch(piece);
    if (this.isTooMuch) {
      this.line = [];
      void this.close();
      return;
    }
    let from = 0;
    for (let end = piece.indexOf(END_OF_LINE); end >= 0; end = piece.indexOf(END_OF_LINE, from)) {
      this.line.push(piece.subarray(from, end));
      this.read(Buffer.concat(this.line).toString('utf8'));
      this.line = [];
      from = end + 1;
    }
    this.line.push(piece.subarray(from));
  }

  private read(line: string): void {
    try {
      this.onmessage?.(JSONRPCMessageSchema.parse(JSON.parse(line)));
    } catch (error) {
      this.onerror?.(error as Error);
    }
  }
}
