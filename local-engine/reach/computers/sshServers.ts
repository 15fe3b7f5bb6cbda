import type { ServerPayload } from '../../../src/engine/computers/serverRules';
import { notFound } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { disallowAll } from '../../homes/threads/decisions';
import { ownsComputer } from '../../people/access';

export interface HostKey {
  fingerprint: string;
  type: string;
}

/** A server of the user's own. No password and no key is kept, only where the key lies. */
export interface SshServer extends ServerPayload {
  id: string;
  status: 'untested' | 'reachable' | 'auth_failed' | 'unreachable';
  /** Why it could not be used, in a sentence. */
  problem?: string;
  lastCheckedAt?: number;
  /** The one that the user has compared and trusted. */
  hostKey?: HostKey;
  archivedAt?: number;
  /** The last request for a restart, which may come again. */
  restartedBy?: string;
}

export const addressOf = ({ username, host, port }: ServerPayload): string =>
  `${username}@${host}:${port}`;

interface ServerRow {
  id: string;
  record: string;
}

const readServer = ({ id, record }: ServerRow): SshServer => ({ ...JSON.parse(record), id });

const listAll = (w: Workspace): SshServer[] =>
  w.db
    .all<ServerRow>(
      'SELECT id, record FROM sshServers WHERE accountId = ? ORDER BY rowid',
      w.accountId,
    )
    .map(readServer);

/** They are reached with the keys that lie on this computer. */
export const listWithArchived = (w: Workspace): SshServer[] => (ownsComputer(w) ? listAll(w) : []);

export const listSshServers = (w: Workspace): SshServer[] =>
  listWithArchived(w).filter(({ archivedAt }) => archivedAt === undefined);

export function findSshServer(w: Workspace, id: string): SshServer {
  const server = listSshServers(w).find((one) => one.id === id);
  if (!server) throw notFound('server');
  return server;
}

const store = (w: Workspace, server: SshServer) =>
  w.db.run('UPDATE sshServers SET record = ? WHERE id = ?', JSON.stringify(server), server.id);

/** One that was archived comes back when it is added again, with its trusted key and its log. */
export function addSshServer(w: Workspace, payload: ServerPayload): SshServer {
  const { host, port, username } = payload;
  const archived = listAll(w).find(
    (one) => one.archivedAt && one.host === host && one.port === port && one.username === username,
  );
  if (archived) {
    const { id, hostKey } = archived;
    store(w, { ...payload, id, hostKey, status: 'untested' });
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

/** Puts right what was typed. At another address the user compares the host key anew, and allows anew
 * what bots may do there. */
export function correctSshServer(w: Workspace, id: string, payload: ServerPayload): SshServer {
  return w.db.transaction(() => {
    const before = findSshServer(w, id);
    const { host, port, hostKey } = before;
    const isSamePlace = host === payload.host && port === payload.port;
    store(w, { ...payload, id, status: 'untested', ...(isSamePlace && { hostKey }) });
    if (addressOf(before) !== addressOf(payload)) disallowAll(w, `server:${id}:`);
    return findSshServer(w, id);
  });
}

export function restoreSshServer(w: Workspace, id: string): SshServer {
  const server = listWithArchived(w).find((one) => one.id === id);
  if (!server) throw notFound('server');
  store(w, { ...server, archivedAt: undefined });
  return findSshServer(w, id);
}

export function changeSshServer(w: Workspace, id: string, change: Partial<SshServer>): SshServer {
  const server = { ...findSshServer(w, id), ...change };
  store(w, server);
  return server;
}

/** As the client reads it. */
export const describeSshServer = ({ hostKey, ...server }: SshServer) => ({
  ...server,
  hostKeyFingerprint: hostKey?.fingerprint,
});
