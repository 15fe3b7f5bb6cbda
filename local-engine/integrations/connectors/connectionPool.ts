import type { Workspace } from '../../context';
import { Connection } from './connection';
import { findServer } from './mcpServers';
import { ServerFailure } from './serverFailure';

const IDLE_TIMEOUT_MS = 5 * 60_000;

interface Entry {
  connection: Promise<Connection>;
  users: number;
  idleTimeoutMs: number;
  idleTimer?: NodeJS.Timeout;
}

const getKey = (accountId: string, name = '') => `${accountId}/${name}`;

/**
 * Pool of open connections to MCP servers. A connection opens on demand and closes when it is
 * idle.
 */
export class ConnectionPool {
  private readonly entries = new Map<string, Entry>();

  async use<Result>(
    w: Workspace,
    name: string,
    work: (connection: Connection) => Promise<Result>,
  ): Promise<Result> {
    const key = getKey(w.accountId, name);
    const existing = this.entries.get(key);
    const entry = existing ?? this.open(key, w, name);
    clearTimeout(entry.idleTimer);
    entry.users += 1;
    try {
      return await work(await entry.connection);
    } catch (error) {
      const isForgotten = error instanceof ServerFailure && error.reason === 'forgotten';
      if (!existing || !isForgotten) throw error;
      // The server has restarted and no longer knew the session, so it did not run the request.
      // The request is sent again on a new connection.
      if (this.entries.get(key) === entry) this.closeEntry(key);
      return await this.use(w, name, work);
    } finally {
      entry.users -= 1;
      if (entry.users === 0 && this.entries.get(key) === entry) {
        entry.idleTimer = setTimeout(() => this.closeEntry(key), entry.idleTimeoutMs).unref();
      }
    }
  }

  /**
   * Closes the connection to a server that was changed or disabled. Without `name`, closes all
   * connections of the account.
   */
  close(accountId: string, name?: string): void {
    const start = getKey(accountId, name);
    for (const key of this.entries.keys()) {
      if (name === undefined ? key.startsWith(start) : key === start) this.closeEntry(key);
    }
  }

  closeAll(): void {
    for (const key of this.entries.keys()) this.closeEntry(key);
  }

  private open(key: string, w: Workspace, name: string): Entry {
    const removeEntry = () => {
      if (this.entries.get(key) === entry) this.entries.delete(key);
    };
    const server = findServer(w, name);
    const connection = Connection.open(w, server, removeEntry);
    connection.catch(removeEntry);
    const entry: Entry = {
      connection,
      users: 0,
      idleTimeoutMs: server.enabled ? IDLE_TIMEOUT_MS : 0,
    };
    this.entries.set(key, entry);
    return entry;
  }

  private closeEntry(key: string): void {
    const entry = this.entries.get(key);
    this.entries.delete(key);
    clearTimeout(entry?.idleTimer);
    entry?.connection.then((connection) => connection.close()).catch(() => {});
  }
}
