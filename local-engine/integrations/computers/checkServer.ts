import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { openSsh, UntrustedHostError } from './openSsh';
import { SshFailure } from './sshKey';
import {
  findSshServer,
  formatAddress,
  type HostKey,
  type SshServer,
  updateSshServer,
} from './sshServers';
import { listTrustedServers } from './workPlace';

export interface TestOutcome {
  server: SshServer;
  untrusted?: HostKey;
}

/**
 * Signs in to a server and disconnects. `fingerprint` is the host key that the user has just
 * confirmed; it becomes trusted only if the server shows it.
 */
export async function testServer(
  w: Workspace,
  id: string,
  fingerprint?: string,
): Promise<TestOutcome> {
  const server = findSshServer(w, id);
  const lastCheckedAt = w.clock.now();
  const expectedKey = fingerprint && {
    ...server.hostKey,
    fingerprint: fingerprint.replace(/=$/, ''),
  };
  const saveResult = (change: Partial<SshServer>) => {
    const current = findSshServer(w, id);
    // The address was changed during the test, so the result does not apply any more.
    if (formatAddress(current) !== formatAddress(server)) return current;
    return updateSshServer(w, id, { lastCheckedAt, ...change });
  };
  try {
    const { client, hostKey } = await openSsh(server, expectedKey || server.hostKey);
    client.end();
    return { server: saveResult({ status: 'reachable', problem: undefined, hostKey }) };
  } catch (error) {
    if (error instanceof UntrustedHostError) {
      // A server whose trusted key has changed becomes unusable until the user has checked it.
      const status = server.hostKey ? 'unreachable' : 'untested';
      const problem =
        server.hostKey && translate(w, 'The server shows a different host key than before.');
      return { server: saveResult({ status, problem }), untrusted: error.hostKey };
    }
    if (!(error instanceof SshFailure)) throw error;
    const { status, message, hostKey = server.hostKey } = error;
    return { server: saveResult({ status, problem: translate(w, message), hostKey }) };
  }
}

/**
 * Returns whether the server still shows its trusted host key. Does not sign in, because some
 * hardware keys need a touch each time.
 */
async function isReachable(server: SshServer): Promise<boolean> {
  try {
    (await openSsh(server, server.hostKey, null)).client.end();
    return true;
  } catch (error) {
    return error instanceof SshFailure && error.status === 'auth_failed';
  }
}

async function refreshStatus(w: Workspace, server: SshServer): Promise<void> {
  const isOnline = server.status === 'reachable' && (await isReachable(server));
  if (isOnline) updateSshServer(w, server.id, { lastCheckedAt: w.clock.now() });
  else await testServer(w, server.id);
}

/** Many servers block clients that connect more often. */
const CHECK_INTERVAL_MS = 3 * 60_000;
const checkedIds = new Set<string>();

/**
 * Refreshes the status of the servers while the client shows them. Skips servers that have
 * refused the key.
 */
export function refreshServers(w: Workspace): void {
  for (const server of listTrustedServers(w)) {
    const { id, status, lastCheckedAt = 0 } = server;
    const isFresh = w.clock.now() - lastCheckedAt < CHECK_INTERVAL_MS;
    if (isFresh || status === 'auth_failed' || checkedIds.has(id)) continue;
    checkedIds.add(id);
    // The server may be archived meanwhile, or the engine may stop.
    refreshStatus(w, server)
      .catch(() => {})
      .finally(() => checkedIds.delete(id));
  }
}
