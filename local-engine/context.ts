import type { HttpBindings } from '@hono/node-server';
import type { Clock } from './base/clock';
import type { Database } from './base/database/database';
import type { Erasing } from './base/database/erasing';
import type { DataFolder } from './base/dataFolder';
import type { Events } from './base/events/events';
import type { Language } from './base/words/language';
import type { Turns } from './bot/turn/turns';
import type { Backups } from './homes/backup/backups';
import type { FileStore } from './homes/files/fileStore';
import type { Safe } from './homes/safe/safe';
import type { Limits } from './homes/settings/limits';
import type { OpenCalls } from './people/openCalls';
import type { Caller } from './people/sessions';
import type { Tries } from './people/tries';
import type { Browsers } from './reach/browser/browsers';
import type { PlayedComputers } from './reach/computers/playedComputers';
import type { Connections } from './reach/connectors/connections';
import type { Desktops } from './reach/desktops/desktops';
import type { Postbox } from './reach/mail/postbox';
import type { LocalServers } from './reach/models/localServers';
import type { Outside } from './reach/outside/outside';
import type { Agents } from './reach/played/agents';
import type { LiveCalls } from './reach/voice/liveCalls';
import type { Settings } from './settings';
import type { Upstairs } from './upstairs';

/** Everything that lives as long as the process. */
export interface Engine {
  settings: Settings;
  /** Keeps a second engine away. */
  folder: DataFolder;
  db: Database;
  erasing: Erasing;
  clock: Clock;
  events: Events;
  turns: Turns;
  files: FileStore;
  safe: Safe;
  backups: Backups;
  postbox: Postbox;
  tries: Tries;
  openCalls: OpenCalls;
  agents: Agents;
  playedComputers: PlayedComputers;
  localServers: LocalServers;
  /** What each account had set when the engine started. */
  limits: Map<string, Partial<Limits>>;
  connections: Connections;
  browsers: Browsers;
  desktops: Desktops;
  outside: Outside;
  liveCalls: LiveCalls;
  upstairs: Upstairs;
  /** What each person read last: bots also speak while no page is open. */
  languages: Map<string, Language>;
  /** Breaks off, with the process, what still waits for others. */
  ending: AbortSignal;
  /** Ends everything; the promise waits for the browsers, which store what they know. */
  close(): Promise<void>;
}

/** The engine as one person may use it in one home. Functions that read or change data take it first
 * and ask for `accountId` in every query. */
export interface Workspace extends Engine {
  /** The home: whose data it is. */
  accountId: string;
  /** The account of the person who asks. In one's own home both are the same. */
  person: string;
  /** In which language the page reads that asks; absent where no page does. */
  language?: Language;
}

/** What a route finds in its context: `c.var.workspace`, `c.var.caller`, and `c.env.outgoing`. */
export interface ApiEnv {
  Bindings: HttpBindings;
  Variables: { workspace: Workspace; caller: Caller };
}

/** Whoever lives there reads a page of their own, also when somebody else's call leads there. */
export const workspaceOf = (
  engine: Engine,
  accountId: string,
  person: string | null = accountId,
): Workspace => ({ ...engine, accountId, person: person ?? accountId, language: undefined });

/** The same home in the hands of another person, who reads a page of their own. */
export const asPerson = (w: Workspace, person: string | null): Workspace => {
  const wanted = person ?? w.accountId;
  return wanted === w.person ? w : { ...w, person: wanted, language: undefined };
};

/** Who acts in the home of somebody else; nobody in the own one. Data that names only guests stays
 * right when a backup brings it into another account. */
export const guestIn = ({ accountId, person }: Workspace): string | undefined =>
  person === accountId ? undefined : person;
