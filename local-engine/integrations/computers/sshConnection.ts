import { once } from 'node:events';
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
  const closed = once(client, 'close').then(() => {
    signal.throwIfAborted();
    throw new Error(CONNECTION_LOST);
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
