import type { HttpBindings } from '@hono/node-server';
import type { Clock } from './base/clock';
import type { Database } from './base/database/database';
import type { DataEraser } from './base/database/dataEraser';
import type { DataFolder } from './base/dataFolder';
import type { Events } from './base/events/events';
import type { Language } from './base/texts/language';
import type { Turns } from './bot/turn/turns';
import type { Callbacks } from './callbacks';
import type { Browsers } from './integrations/browser/browsers';
import type { SimulatedComputers } from './integrations/computers/simulatedComputers';
import type { ConnectionPool } from './integrations/connectors/connectionPool';
import type { Desktops } from './integrations/desktops/desktops';
import type { Mailer } from './integrations/mail/mailer';
import type { LocalServers } from './integrations/models/localServers';
import type { RemoteAccess } from './integrations/remoteAccess/remoteAccess';
import type { SimulatedAgents } from './integrations/simulated/simulatedAgents';
import type { LiveCalls } from './integrations/voice/liveCalls';
import type { OpenRequests } from './people/openRequests';
import type { RateLimiter } from './people/rateLimiter';
import type { Caller } from './people/sessions';
import type { Settings } from './settings';
import type { Backups } from './workspaces/backup/backups';
import type { FileStore } from './workspaces/files/fileStore';
import type { LongTextIndexer } from './workspaces/search/longTextIndexer';
import type { Limits } from './workspaces/settings/limits';
import type { Vault } from './workspaces/vault/vault';

/** The services of a running engine. They live as long as the process. */
export interface Engine {
  settings: Settings;
  /** Locked against a second engine. */
  folder: DataFolder;
  db: Database;
  eraser: DataEraser;
  longTexts: LongTextIndexer;
  clock: Clock;
  events: Events;
  turns: Turns;
  files: FileStore;
  vault: Vault;
  backups: Backups;
  mailer: Mailer;
  rateLimiter: RateLimiter;
  openRequests: OpenRequests;
  simulatedAgents: SimulatedAgents;
  simulatedComputers: SimulatedComputers;
  localServers: LocalServers;
  /** The limits of each account that differ from the defaults. */
  limits: Map<string, Partial<Limits>>;
  connections: ConnectionPool;
  browsers: Browsers;
  desktops: Desktops;
  remoteAccess: RemoteAccess;
  liveCalls: LiveCalls;
  callbacks: Callbacks;
  /** The language that each person read last, for bots that write while no page is open. */
  languages: Map<string, Language>;
  /** Whether this start has begun a new workspace. */
  isNew: boolean;
  /** Aborts pending requests to other services when the engine closes. */
  shutdownSignal: AbortSignal;
  /** Closes the engine. The promise resolves once the browsers have stored their data. */
  close(): Promise<void>;
}

/**
 * The engine as one person uses it in one workspace. Functions that read or change data take it
 * as their first argument and filter every query by `accountId`.
 */
export interface Workspace extends Engine {
  /** The workspace that owns the data. */
  accountId: string;
  /**
   * The account of the person who makes the request. In the person's own workspace it equals
   * `accountId`.
   */
  person: string;
  /** The language of the requesting page; absent if no page makes the request. */
  language?: Language;
}

/** What functions need that only read stored data. They also work on the database of a backup. */
export type WorkspaceData = Pick<Workspace, 'db' | 'vault' | 'accountId'>;

/**
 * What a route finds in its Hono context: `c.var.workspace`, `c.var.caller` and `c.env.outgoing`.
 */
export interface ApiEnv {
  Bindings: HttpBindings;
  Variables: { workspace: Workspace; caller: Caller };
}

/**
 * The language of the current request is dropped, because another person may have made that
 * request.
 */
export const workspaceOf = (
  engine: Engine,
  accountId: string,
  person: string | null = accountId,
): Workspace => ({ ...engine, accountId, person: person ?? accountId, language: undefined });

/** Returns the same workspace for another person, without the language of the current request. */
export const asPerson = (w: Workspace, person: string | null): Workspace => {
  const wanted = person ?? w.accountId;
  return wanted === w.person ? w : { ...w, person: wanted, language: undefined };
};

/**
 * Returns the person who acts in the workspace of another account, or undefined for its owner.
 * Data that names only guests stays correct when a backup restores it into another account.
 */
export const guestIdOf = ({ accountId, person }: Workspace): string | undefined =>
  person === accountId ? undefined : person;
