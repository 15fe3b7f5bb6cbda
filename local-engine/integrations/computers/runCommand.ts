import type { Client } from 'ssh2';
import { CONNECTION_LOST, withSshConnection } from './sshConnection';
import type { SshServer } from './sshServers';

const MAX_OUTPUT_LENGTH = 100 * 1024;
const TIMEOUT_MS = 5 * 60_000;
const MAX_PROCESS_ID_LENGTH = 20;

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

/** Each backslash stands outside of the quotes too, because fish reads `\'` within them as a quote. */
const quote = (text: string): string => `'${text.replace(/['\\]/g, "'\\$&'")}'`;

/**
 * The shell first prints its process id, by which the command can be killed. Closing the
 * connection would not end it.
 */
const withProcessId = (command: string): string => `sh -c ${quote(`echo $$\n${command}`)}`;

function killProcess(client: Client, processId = ''): void {
  if (!/^\d+$/.test(processId)) return;
  const command = `kill -s TERM -- -${processId} 2>/dev/null || kill -s TERM ${processId}`;
  // Unread output would stay in memory.
  client.exec(command, (error, stream) => !error && stream.resume().stderr.resume());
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
          let firstLine = '';
          let processId: string | undefined;
          let isTimedOut = false;
          const read = (chunk: string) => {
            if (processId !== undefined) return output.add(chunk);
            firstLine += chunk;
            const end = firstLine.indexOf('\n');
            // Without a process id, all of this is output of the server.
            if (end < 0 && firstLine.length < MAX_PROCESS_ID_LENGTH) return;
            processId = firstLine.slice(0, Math.max(0, end));
            output.add(firstLine.slice(end + 1));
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
