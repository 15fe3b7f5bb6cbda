import type { Client } from 'ssh2';
import { CONNECTION_LOST, withSshConnection } from './sshConnection';
import type { SshServer } from './sshServers';

const MAX_OUTPUT_LENGTH = 100 * 1024;
const TIMEOUT_MS = 5 * 60_000;

/** Keeps only the end of a long output, which shows how the command went. */
class Output {
  private text = '';
  private isCut = false;

  add(chunk: string): void {
    this.text += chunk;
    if (this.text.length <= MAX_OUTPUT_LENGTH * 2) return;
    this.cut();
  }

  private cut(): void {
    this.isCut ||= this.text.length > MAX_OUTPUT_LENGTH;
    this.text = this.text.slice(-MAX_OUTPUT_LENGTH);
  }

  toString(): string {
    this.cut();
    return this.isCut ? `[The beginning is left out]\n${this.text}` : this.text;
  }
}

const quote = (text: string): string => `'${text.replaceAll("'", "'\\''")}'`;

/**
 * The shell first prints its process id, by which the command can be killed. Closing the
 * connection would not end it.
 */
const withProcessId = (command: string): string => `sh -c ${quote(`echo $$\n${command}`)}`;

function killProcess(client: Client, processId: string): void {
  if (!/^\d+$/.test(processId)) return;
  client.exec(`kill -s TERM -- -${processId} 2>/dev/null || kill -s TERM ${processId}`, () => {});
}

export const runCommand = (server: SshServer, command: string, signal: AbortSignal) =>
  withSshConnection(
    server,
    signal,
    (client) =>
      new Promise<string>((resolve, reject) => {
        client.exec(withProcessId(command), (error, stream) => {
          if (error) return reject(error);
          const output = new Output();
          let processId = '';
          let hasProcessId = false;
          let isTimedOut = false;
          const read = (chunk: string) => {
            if (hasProcessId) return output.add(chunk);
            const [start = '', ...rest] = chunk.split('\n');
            processId += start;
            hasProcessId = rest.length > 0;
            output.add(rest.join('\n'));
            if (signal.aborted) stop();
          };
          const stop = () => killProcess(client, processId);
          signal.addEventListener('abort', stop);
          const timer = setTimeout(() => {
            isTimedOut = true;
            stop();
          }, TIMEOUT_MS);
          stream.setEncoding('utf8').on('data', read);
          stream.stderr.setEncoding('utf8').on('data', (chunk: string) => output.add(chunk));
          stream.on('close', (code?: number | null, killedBy?: string) => {
            clearTimeout(timer);
            signal.removeEventListener('abort', stop);
            const text = String(output).trim();
            if (code === 0) return resolve(text || 'Done, without any output.');
            const exitStatus = code ?? killedBy;
            const endText =
              exitStatus === undefined ? CONNECTION_LOST : `The command ended with ${exitStatus}.`;
            const reason = isTimedOut ? 'The command ran for five minutes and was ended.' : endText;
            reject(new Error(`${reason}\n${text}`.trim()));
          });
          // Closes stdin, so that the command does not wait for input.
          stream.end();
        });
      }),
  );
