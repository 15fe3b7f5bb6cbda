import { phrase } from '../bot/language';
import type { Workspace } from '../context';
import { openSsh, UntrustedHost } from './openSsh';
import { SshFailure } from './sshKey';
import { changeSshServer, findSshServer, type HostKey, type SshServer } from './sshServers';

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
  const note = (change: Partial<SshServer>) => changeSshServer(w, id, { lastCheckedAt, ...change });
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
