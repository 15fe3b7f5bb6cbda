import type { ServerPayload } from '../../../src/engine/computers/validateServerForm';
import { notFound } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import type { Workspace, WorkspaceData } from '../../context';
import { isComputerOwner } from '../../people/access';
import { disallowActionsByPrefix } from '../../workspaces/threads/allowedActions';

export interface HostKey {
  fingerprint: string;
  type: string;
}

/**
 * A server that the user has added. Passwords and keys are not stored, only the path of the key.
 */
export interface SshServer extends ServerPayload {
  id: string;
  status: 'untested' | 'reachable' | 'auth_failed' | 'unreachable';
  problem?: string;
  lastCheckedAt?: number;
  hostKey?: HostKey;
  archivedAt?: number;
  /**
   * Id of the last restart request, so that a repeated request does not restart the server again.
   */
  restartedBy?: string;
}

export const formatAddress = ({ username, host, port }: ServerPayload): string =>
  `${username}@${host}:${port}`;

interface ServerRow {
  id: string;
  record: string;
}

const readServer = ({ id, record }: ServerRow): SshServer => ({ ...JSON.parse(record), id });

/** Also returns servers that the account cannot use, because it does not own this computer. */
export const listStoredServers = (w: WorkspaceData): SshServer[] =>
  w.db
    .all<ServerRow>(
      'SELECT id, record FROM sshServers WHERE accountId = ? ORDER BY rowid',
      w.accountId,
    )
    .map(readServer);

/** Servers are reached with the SSH keys of this computer, so only its owner can use them. */
export const listWithArchived = (w: Workspace): SshServer[] =>
  isComputerOwner(w) ? listStoredServers(w) : [];

export const listSshServers = (w: Workspace): SshServer[] =>
  listWithArchived(w).filter(({ archivedAt }) => archivedAt === undefined);

export function findSshServer(w: Workspace, id: string): SshServer {
  const server = listSshServers(w).find((one) => one.id === id);
  if (!server) throw notFound('server');
  return server;
}

const saveServer = (w: Workspace, server: SshServer) =>
  w.db.run(
    'UPDATE sshServers SET record = ? WHERE id = ? AND accountId = ?',
    JSON.stringify(server),
    server.id,
    w.accountId,
  );

/** Adds a server. If it was archived before, it returns with its trusted key and its log. */
export function addSshServer(w: Workspace, payload: ServerPayload): SshServer {
  const { host, port, username } = payload;
  const archived = listStoredServers(w).find(
    (one) => one.archivedAt && one.host === host && one.port === port && one.username === username,
  );
  if (archived) {
    const { id, hostKey } = archived;
    saveServer(w, { ...payload, id, hostKey, status: 'untested' });
    return findSshServer(w, id);
  }
  const id = newId();
  w.db.run(
    'INSERT INTO sshServers (id, accountId, record) VALUES (?, ?, ?)',
    id,
    w.accountId,
    JSON.stringify({ ...payload, status: 'untested' }),
  );
  return findSshServer(w, id);
}

/**
 * Saves the user's changes to a server. A new host or port resets the trusted host key, a new
 * address or user also the bots' permissions.
 */
export function editSshServer(w: Workspace, id: string, payload: ServerPayload): SshServer {
  return w.db.transaction(() => {
    const previous = findSshServer(w, id);
    const { host, port, hostKey } = previous;
    const isSameHost = host === payload.host && port === payload.port;
    saveServer(w, { ...payload, id, status: 'untested', ...(isSameHost && { hostKey }) });
    if (formatAddress(previous) !== formatAddress(payload))
      disallowActionsByPrefix(w, `server:${id}:`);
    return findSshServer(w, id);
  });
}

export function restoreSshServer(w: Workspace, id: string): SshServer {
  const server = listWithArchived(w).find((one) => one.id === id);
  if (!server) throw notFound('server');
  saveServer(w, { ...server, archivedAt: undefined });
  return findSshServer(w, id);
}

export function updateSshServer(w: Workspace, id: string, change: Partial<SshServer>): SshServer {
  const server = { ...findSshServer(w, id), ...change };
  saveServer(w, server);
  return server;
}

/** Forgets which host keys the user has confirmed. Bots cannot use a server without one. */
export function forgetHostKeys(w: Workspace): void {
  for (const { hostKey: _, problem: __, lastCheckedAt: ___, ...server } of listStoredServers(w))
    saveServer(w, { ...server, status: 'untested' });
}

export const describeSshServer = ({ hostKey, ...server }: SshServer) => ({
  ...server,
  hostKeyFingerprint: hostKey?.fingerprint,
});
