import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { HttpBindings } from '@hono/node-server';
import { ensureLoopbackAccount } from './accounts/accounts';
import type { Caller } from './accounts/sessions';
import { Backups } from './backup/backups';
import { startNext } from './bot/conversation';
import type { Language } from './bot/language';
import { startRoutines } from './bot/routineRuns';
import { Turns } from './bot/turns';
import { Clock } from './clock';
import { Database } from './db/database';
import { migrate } from './db/schema';
import type { Settings } from './settings';
import { Events } from './stream/events';
import { Mailbox } from './vendors/mailbox';
import { FileStore } from './workspace/fileStore';
import { openSafe, type Safe } from './workspace/safe';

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
  /** In which language each account reads its pages. */
  languages: Map<string, Language>;
  close(): void;
}

/** The engine as one account may use it. Functions that read or change data take it first and ask
 * for `accountId` in every query. */
export interface Workspace extends Engine {
  accountId: string;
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

/** Opens the data folder and goes on where the last process stopped. */
export function openEngine(settings: Settings): Engine {
  mkdirSync(settings.dataFolder, { recursive: true, mode: 0o700 });
  const db = new Database(join(settings.dataFolder, 'tolva.db'));
  migrate(db);
  const events = new Events(db);
  const turns = new Turns(startNext);
  const engine: Engine = {
    settings,
    db,
    clock: new Clock(db),
    events,
    turns,
    files: new FileStore(join(settings.dataFolder, 'files')),
    safe: openSafe(settings.dataFolder),
    backups: new Backups(join(settings.dataFolder, 'backups')),
    mailbox: new Mailbox(),
    languages: new Map(),
    close() {
      turns.abandon();
      events.stop();
      clearInterval(routines);
      db.close();
    },
  };
  ensureLoopbackAccount(engine);
  turns.recover(engine);
  const routines = startRoutines(engine);
  return engine;
}
