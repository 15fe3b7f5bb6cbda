import type { Client } from 'ssh2';
import { openSsh } from './openSsh';
import type { SshServer } from './sshServers';

const DISCONNECT_DELAY_MS = 2000;
export const CONNECTION_LOST =
  'The connection was lost. Check whether the work was done before you try again.';

export async function withSshConnection<Result>(
  server: SshServer,
  signal: AbortSignal,
  work: (client: Client) => Promise<Result>,
): Promise<Result> {
  signal.throwIfAborted();
  const { client } = await openSsh(server);
  // The client also emits `close` after an error, whose text would not say what to do.
  const closed = new Promise<never>((_, reject) => {
    client.once('close', () => reject(signal.aborted ? signal.reason : new Error(CONNECTION_LOST)));
  });
  // After an abort, the connection stays open for a moment, so that the running command can be
  // killed through it.
  const disconnectLater = () => setTimeout(() => client.destroy(), DISCONNECT_DELAY_MS).unref();
  signal.addEventListener('abort', disconnectLater);
  try {
    return await Promise.race([work(client), closed]);
  } finally {
    signal.removeEventListener('abort', disconnectLater);
    closed.catch(() => {});
    client.end();
  }
}
