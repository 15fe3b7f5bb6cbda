import { setTimeout as wait } from 'node:timers/promises';
import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import { testServer } from './checkServer';
import { CONNECTION_LOST, withSshConnection } from './sshConnection';
import { type SshServer, updateSshServer } from './sshServers';

/**
 * Delays between the checks whether the server is back. Each check compares the host key again,
 * so that no other machine can take the server's place.
 */
const CHECK_DELAYS_MS = [30, 30, 30, 60, 60, 90].map((seconds) => seconds * 1000);

/** Users without the right to restart may have it through sudo. */
const RESTART_COMMAND = 'sudo -n reboot 2>/dev/null || reboot';

/** Restarts the whole machine. A lost connection counts as success. */
async function reboot(server: SshServer, signal: AbortSignal): Promise<void> {
  const exitCode = await withSshConnection(
    server,
    signal,
    (client) =>
      new Promise<unknown>((resolve, reject) => {
        client.exec(RESTART_COMMAND, (error, stream) => {
          if (error) return reject(error);
          stream.on('close', resolve);
          stream.resume();
          stream.stderr.resume();
        });
      }),
  ).catch((error: Error) => {
    if (error.message !== CONNECTION_LOST) throw error;
  });
  if (typeof exitCode !== 'number' || exitCode === 0) return;
  throw new ApiError(403, 'restart_not_allowed', 'This user may not restart the server.');
}

async function waitUntilReachable(w: Workspace, { id }: SshServer): Promise<void> {
  for (const ms of CHECK_DELAYS_MS) {
    await wait(ms, undefined, { signal: w.shutdownSignal, ref: false });
    if ((await testServer(w, id)).server.status === 'reachable') return;
  }
}

export async function restartServer(
  w: Workspace,
  server: SshServer,
  requestId: string,
): Promise<void> {
  if (server.restartedBy === requestId) return;
  await reboot(server, w.shutdownSignal);
  updateSshServer(w, server.id, { status: 'unreachable', restartedBy: requestId });
  // The engine may stop before the server is back, or the server may be archived.
  waitUntilReachable(w, server).catch(() => {});
}
