import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { openSsh, UntrustedHost } from './openSsh';
import { SshFailure } from './sshKey';
import {
  addressOf,
  changeSshServer,
  findSshServer,
  type HostKey,
  type SshServer,
} from './sshServers';
import { listTrustedServers } from './workPlace';

export interface TestOutcome {
  server: SshServer;
  /** The key that the server shows and the user has not trusted. */
  untrusted?: HostKey;
}

/** Signs in and leaves again, without a shell. `fingerprint` is what the user has just compared: it
 * is trusted only when the server really shows it. */
export async function testServer(
  w: Workspace,
  id: string,
  fingerprint?: string,
): Promise<TestOutcome> {
  const server = findSshServer(w, id);
  const lastCheckedAt = w.clock.now();
  const compared = fingerprint && { ...server.hostKey, fingerprint: fingerprint.replace(/=$/, '') };
  const note = (change: Partial<SshServer>) => {
    const now = findSshServer(w, id);
    // Corrected meanwhile: what was found out is true of the former address alone.
    if (addressOf(now) !== addressOf(server)) return now;
    return changeSshServer(w, id, { lastCheckedAt, ...change });
  };
  try {
    const { client, hostKey } = await openSsh(server, compared || server.hostKey);
    client.end();
    return { server: note({ status: 'reachable', problem: undefined, hostKey }) };
  } catch (error) {
    if (error instanceof UntrustedHost) {
      // One that was in use shows another key now: no bot may work there until the user has looked.
      const status = server.hostKey ? 'unreachable' : 'untested';
      const problem = server.hostKey && phrase(w, 'The server shows another host key than before.');
      return { server: note({ status, problem }), untrusted: error.hostKey };
    }
    if (!(error instanceof SshFailure)) throw error;
    const { status, message, hostKey = server.hostKey } = error;
    return { server: note({ status, problem: phrase(w, message), hostKey }) };
  }
}

/** Whether it still shows its trusted key. Nobody signs in: some keys ask for a touch each time. */
async function answers(server: SshServer): Promise<boolean> {
  try {
    (await openSsh(server, server.hostKey, null)).client.end();
    return true;
  } catch (error) {
    return error instanceof SshFailure && error.status === 'auth_failed';
  }
}

async function lookAt(w: Workspace, server: SshServer): Promise<void> {
  const isThere = server.status === 'reachable' && (await answers(server));
  if (isThere) changeSshServer(w, server.id, { lastCheckedAt: w.clock.now() });
  else await testServer(w, server.id);
}

/** Many servers shut out whoever knocks more often. */
const NEWS_LAST = 3 * 60_000;
const looking = new Set<string>();

/** Keeps what is told of the servers true while somebody reads it. One that has refused the key is
 * left alone. */
export function lookAfterServers(w: Workspace): void {
  for (const server of listTrustedServers(w)) {
    const { id, status, lastCheckedAt = 0 } = server;
    const isFresh = w.clock.now() - lastCheckedAt < NEWS_LAST;
    if (isFresh || status === 'auth_failed' || looking.has(id)) continue;
    looking.add(id);
    // It may be archived meanwhile, or the engine end.
    lookAt(w, server)
      .catch(() => {})
      .finally(() => looking.delete(id));
  }
}
