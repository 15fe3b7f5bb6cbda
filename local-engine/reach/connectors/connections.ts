import type { Workspace } from '../../context';
import { Connection } from './connection';
import { ServerFailure } from './failure';
import { findServer } from './servers';

const IDLE = 5 * 60_000;

interface Entry {
  connection: Promise<Connection>;
  users: number;
  /** How long it stays open without a user. */
  stays: number;
  idle?: NodeJS.Timeout;
}

const keyOf = (accountId: string, name = '') => `${accountId}/${name}`;

/** The open connections to servers. One opens when it is needed and closes when nobody uses it. */
export class Connections {
  private readonly entries = new Map<string, Entry>();

  async use<Result>(
    w: Workspace,
    name: string,
    work: (connection: Connection) => Promise<Result>,
  ): Promise<Result> {
    const key = keyOf(w.accountId, name);
    const known = this.entries.get(key);
    const entry = known ?? this.open(key, w, name);
    clearTimeout(entry.idle);
    entry.users += 1;
    try {
      return await work(await entry.connection);
    } catch (error) {
      const isForgotten = error instanceof ServerFailure && error.reason === 'forgotten';
      if (!known || !isForgotten) throw error;
      // Refused before it was read, so it may be said again.
      if (this.entries.get(key) === entry) this.end(key);
      return await this.use(w, name, work);
    } finally {
      entry.users -= 1;
      if (entry.users === 0 && this.entries.get(key) === entry) {
        entry.idle = setTimeout(() => this.end(key), entry.stays).unref();
      }
    }
  }

  /** Ends the connection to a server that was changed or switched off; without a name all of the
   * account. */
  close(accountId: string, name?: string): void {
    const start = keyOf(accountId, name);
    for (const key of this.entries.keys()) {
      if (name === undefined ? key.startsWith(start) : key === start) this.end(key);
    }
  }

  closeAll(): void {
    for (const key of this.entries.keys()) this.end(key);
  }

  private open(key: string, w: Workspace, name: string): Entry {
    const forget = () => {
      if (this.entries.get(key) === entry) this.entries.delete(key);
    };
    const server = findServer(w, name);
    const connection = Connection.open(w, server, forget);
    connection.catch(forget);
    const entry: Entry = { connection, users: 0, stays: server.enabled ? IDLE : 0 };
    this.entries.set(key, entry);
    return entry;
  }

  private end(key: string): void {
    const entry = this.entries.get(key);
    this.entries.delete(key);
    clearTimeout(entry?.idle);
    entry?.connection.then((connection) => connection.close()).catch(() => {});
  }
}
