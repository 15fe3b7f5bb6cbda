import { FairQueue } from '../../base/fairQueue';
import type { Workspace } from '../../context';
import { Connection } from './connection';
import { findServer, type McpServer } from './mcpServers';
import { ServerFailure } from './serverFailure';

const IDLE_TIMEOUT_MS = 5 * 60_000;

/**
 * Who uses a server. Many programs remember what was last done with them, such as the page that is open
 * in a browser, so the owner and each guest have a connection of their own.
 */
export interface ServerUser {
  name: string;
  /** The grant of the guest to whom the server is lent. Absent for its owner. */
  grantId?: string | undefined;
}

const isGuestProgram = ({ grantId }: ServerUser, { setup }: McpServer): boolean =>
  grantId !== undefined && setup?.type === 'stdio';

interface Entry extends ServerUser {
  accountId: string;
  isGuestProgram: boolean;
  connection: Promise<Connection>;
  callCount: number;
  idleTimeoutMs: number;
  idleTimer?: NodeJS.Timeout;
}

/**
 * Pool of open connections to MCP servers. A connection opens on demand and closes when it is
 * idle.
 */
export class ConnectionPool {
  /** The one that was not used for the longest time is the first. */
  private readonly entries = new Set<Entry>();
  private readonly guestCalls: FairQueue;

  /** Some programs need hundreds of megabytes, so guests have only some open at once. */
  constructor(private readonly maxGuestPrograms = 20) {
    this.guestCalls = new FairQueue(maxGuestPrograms);
  }

  async use<Result>(
    w: Workspace,
    user: ServerUser,
    work: (connection: Connection) => Promise<Result>,
  ): Promise<Result> {
    const run = () => this.run(w, user, work);
    return isGuestProgram(user, findServer(w, user.name))
      ? this.guestCalls.run(`${user.grantId}`, run)
      : run();
  }

  /** Closes the connections to a server that was changed or disabled, or all of the account. */
  close(accountId: string, name?: string): void {
    for (const entry of this.entries)
      if (entry.accountId === accountId && (name === undefined || entry.name === name))
        this.closeEntry(entry);
  }

  closeAll(): void {
    for (const entry of this.entries) this.closeEntry(entry);
  }

  private async run<Result>(
    w: Workspace,
    user: ServerUser,
    work: (connection: Connection) => Promise<Result>,
  ): Promise<Result> {
    const existing = [...this.entries].find(
      ({ accountId, name, grantId }) =>
        accountId === w.accountId && name === user.name && grantId === user.grantId,
    );
    const entry = existing ?? this.open(w, user);
    clearTimeout(entry.idleTimer);
    entry.callCount += 1;
    try {
      return await work(await entry.connection);
    } catch (error) {
      const isForgotten = error instanceof ServerFailure && error.reason === 'forgotten';
      if (!existing || !isForgotten) throw error;
      // The server has restarted and no longer knew the session, so it did not run the request.
      // The request is sent again on a new connection.
      this.closeEntry(entry);
      return await this.run(w, user, work);
    } finally {
      entry.callCount -= 1;
      if (entry.callCount === 0 && this.entries.delete(entry)) {
        this.entries.add(entry);
        entry.idleTimer = setTimeout(() => this.closeEntry(entry), entry.idleTimeoutMs).unref();
      }
    }
  }

  private open(w: Workspace, user: ServerUser): Entry {
    const server = findServer(w, user.name);
    if (isGuestProgram(user, server)) this.makeRoom();
    const removeEntry = () => this.entries.delete(entry);
    const connection = Connection.open(w, user, server.setup, removeEntry);
    connection.catch(removeEntry);
    const entry: Entry = {
      ...user,
      accountId: w.accountId,
      isGuestProgram: isGuestProgram(user, server),
      connection,
      callCount: 0,
      idleTimeoutMs: server.enabled ? IDLE_TIMEOUT_MS : 0,
    };
    this.entries.add(entry);
    return entry;
  }

  /** Closes the program that guests have not used for the longest time if there are too many. */
  private makeRoom(): void {
    const open = [...this.entries].filter((one) => one.isGuestProgram);
    const idle = open.find(({ callCount }) => callCount === 0);
    if (idle && open.length >= this.maxGuestPrograms) this.closeEntry(idle);
  }

  private closeEntry(entry: Entry): void {
    this.entries.delete(entry);
    clearTimeout(entry.idleTimer);
    entry.connection.then((connection) => connection.close()).catch(() => {});
  }
}
