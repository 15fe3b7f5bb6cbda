/*
 * Runs one shell command on a server over SSH and resolves with its output, or rejects with the
 * reason and the output so far. The first line of stdout is the number of the remote shell; `read`
 * takes it off, and an abort or the time limit uses it to end the command through a second exec on
 * the same client. Stdout and stderr go into one `Output`, which keeps only the end.
 */
import type { Client } from 'ssh2';
import { CUT_OFF, connected } from './connected';
import type { SshServer } from './sshServers';

const MOST_OUTPUT = 100 * 1024;
const LONGEST_RUN = 5 * 60_000;

/** Keeps the end of a long output: there stands how it went. */
class Output {
  private text = '';
  private isCut = false;

  add(piece: string): void {
    this.text += piece;
    // Cutting waits until the text is twice the limit, so that a long output is not sliced anew at
    // every piece.
    if (this.text.length <= MOST_OUTPUT * 2) return;
    this.cut();
  }

  private cut(): void {
    // Stays true once set, as the text is short again after a cut.
    this.isCut ||= this.text.length > MOST_OUTPUT;
    this.text = this.text.slice(-MOST_OUTPUT);
  }

  toString(): string {
    this.cut();
    return this.isCut ? `[The beginning is left out]\n${this.text}` : this.text;
  }
}

/**
 * A single quote closes the string, adds an escaped quote and opens it again: `it's` becomes
 * `'it'\''s'`.
 */
const quote = (text: string): string => `'${text.replaceAll("'", "'\\''")}'`;

/** A command first tells its number: closing the line alone would let it run on. */
const numbered = (command: string): string => `sh -c ${quote(`echo $$\n${command}`)}`;

function endCommand(client: Client, number: string): void {
  if (!/^\d+$/.test(number)) return;
  // The minus addresses the whole process group, children included; if that fails, the shell alone
  // is ended.
  client.exec(`kill -s TERM -- -${number} 2>/dev/null || kill -s TERM ${number}`, () => {});
}

export const runCommand = (server: SshServer, command: string, signal: AbortSignal) =>
  connected(
    server,
    signal,
    (client) =>
      new Promise<string>((resolve, reject) => {
        client.exec(numbered(command), (error, stream) => {
          if (error) return reject(error);
          const output = new Output();
          let number = '';
          let isNumbered = false;
          let isTooLong = false;
          const read = (piece: string) => {
            if (isNumbered) return output.add(piece);
            // The number may come in pieces: `12`, then `34\nok`, gives 1234 and the output `ok`.
            const [start = '', ...rest] = piece.split('\n');
            number += start;
            isNumbered = rest.length > 0;
            output.add(rest.join('\n'));
            if (signal.aborted) stop();
          };
          const stop = () => endCommand(client, number);
          signal.addEventListener('abort', stop);
          const timer = setTimeout(() => {
            isTooLong = true;
            stop();
          }, LONGEST_RUN);
          stream.setEncoding('utf8').on('data', read);
          stream.stderr.setEncoding('utf8').on('data', (piece: string) => output.add(piece));
          stream.on('close', (code?: number | null, killedBy?: string) => {
            clearTimeout(timer);
            signal.removeEventListener('abort', stop);
            const text = String(output).trim();
            if (code === 0) return resolve(text || 'Done, without any output.');
            const end = code ?? killedBy;
            const ended = end === undefined ? CUT_OFF : `The command ended with ${end}.`;
            const how = isTooLong ? 'The command ran for five minutes and was ended.' : ended;
            reject(new Error(`${how}\n${text}`.trim()));
          });
          // Nobody will type anything.
          stream.end();
        });
      }),
  );
