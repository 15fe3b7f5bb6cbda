import { once } from 'node:events';
import type { Client } from 'ssh2';
import { openSsh } from './openSsh';
import type { SshServer } from './sshServers';

const FAREWELL = 2000;
export const CUT_OFF =
  'The connection has ended. Look whether the work was done before you try again.';

/** Works with a connection that ends with the work, or with the turn. */
export async function connected<Result>(
  server: SshServer,
  signal: AbortSignal,
  work: (client: Client) => Promise<Result>,
): Promise<Result> {
  signal.throwIfAborted();
  const { client } = await openSsh(server);
  const closed = once(client, 'close').then(() => {
    signal.throwIfAborted();
    throw new Error(CUT_OFF);
  });
  // A command that runs is ended first.
  const end = () => setTimeout(() => client.destroy(), FAREWELL).unref();
  signal.addEventListener('abort', end);
  try {
    return await Promise.race([work(client), closed]);
  } finally {
    signal.removeEventListener('abort', end);
    closed.catch(() => {});
    client.end();
  }
}
