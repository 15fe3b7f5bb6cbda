import type { HttpBindings } from '@hono/node-server';
import type { Caller } from './accounts/sessions';
import type { Backups } from './backup/backups';
import type { Language } from './bot/language';
import type { Turns } from './bot/turns';
import type { Browsers } from './browser/browsers';
import type { Clock } from './clock';
import type { PlayedComputers } from './computers/playedComputers';
import type { Connections } from './connectors/connections';
import type { Database } from './db/database';
import type { Desktops } from './desktops/desktops';
import type { LocalServers } from './models/localServers';
import type { Settings } from './settings';
import type { Events } from './stream/events';
import type { Agents } from './vendors/agents';
import type { Mailbox } from './vendors/mailbox';
import type { LiveCalls } from './voice/liveCalls';
import type { FileStore } from './workspace/fileStore';
import type { Limits } from './workspace/limits';
import type { Safe } from './workspace/safe';

/** Everything that lives as long as the process. */
export interface Engine {
  settings: Settings;
  db: Database;
  clock: Clock;
  events: Events;
  turns: Turns;
  files: FileStore;
  safe: Safe;
  backups: Backups;
  mailbox: Mailbox;
  agents: Agents;
  playedComputers: PlayedComputers;
  localServers: LocalServers;
  /** What each account had set when the engine started. */
  limits: Map<string, Partial<Limits>>;
  connections: Connections;
  browsers: Browsers;
  desktops: Desktops;
  liveCalls: LiveCalls;
  /** What each account read last: bots also speak while no page is open. */
  languages: Map<string, Language>;
  /** Breaks off, with the process, what still waits for others. */
  ending: AbortSignal;
  /** Ends everything; the promise waits for the browsers, which store what they know. */
  close(): Promise<void>;
}

/** The engine as one account may use it. Functions that read or change data take it first and ask
 * for `accountId` in every query. */
export interface Workspace extends Engine {
  accountId: string;
  /** In which language the page reads that asks; absent where no page does. */
  language?: Language;
}

/** What a route finds in its context: `c.var.workspace`, `c.var.caller`, and `c.env.outgoing`. */
export interface ApiEnv {
  Bindings: HttpBindings;
  Variables: { workspace: Workspace; caller: Caller };
}

export const workspaceOf = (engine: Engine, accountId: string): Workspace => ({
  ...engine,
  accountId,
});
