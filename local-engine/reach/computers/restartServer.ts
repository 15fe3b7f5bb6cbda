import { setTimeout as wait } from 'node:timers/promises';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { CUT_OFF, connected } from './connected';
import { changeSshServer, type SshServer } from './sshServers';
import { testServer } from './testServer';

/** Each try reads the trusted key again, so that nobody else can take the server's place. */
const LOOKS_AFTER = [30, 30, 30, 60, 60, 90].map((seconds) => seconds * 1000);

/** Whoever may not restart it by themselves may be allowed to through sudo. */
const RESTART = 'sudo -n reboot 2>/dev/null || reboot';

/** Restarts the whole machine. A line that is cut meanwhile is the first sign that it works. */
async function reboot(server: SshServer, signal: AbortSignal): Promise<void> {
  const end = await connected(
    server,
    signal,
    (client) =>
      new Promise<unknown>((resolve, reject) => {
        client.exec(RESTART, (error, stream) => {
          if (error) return reject(error);
          stream.on('close', resolve);
          stream.resume();
          stream.stderr.resume();
        });
      }),
  ).catch((error: Error) => {
    if (error.message !== CUT_OFF) throw error;
  });
  if (typeof end !== 'number' || end === 0) return;
  throw new Refusal(403, 'restart_not_allowed', 'This user may not restart the server.');
}

async function noteReturn(w: Workspace, { id }: SshServer): Promise<void> {
  for (const ms of LOOKS_AFTER) {
    await wait(ms, undefined, { signal: w.ending, ref: false });
    if ((await testServer(w, id)).server.status === 'reachable') return;
  }
}

export async function restartServer(
  w: Workspace,
  server: SshServer,
  requestId: string,
): Promise<void> {
  if (server.restartedBy === requestId) return;
  await reboot(server, w.ending);
  changeSshServer(w, server.id, { status: 'unreachable', restartedBy: requestId });
  // The engine may end meanwhile, or the server be archived.
  noteReturn(w, server).catch(() => {});
}
