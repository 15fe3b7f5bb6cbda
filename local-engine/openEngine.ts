import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { ensureLoopbackAccount } from './accounts/accounts';
import { Backups } from './backup/backups';
import { startNext } from './bot/conversation';
import { openLanguages } from './bot/language';
import { startRoutines } from './bot/routineRuns';
import { Turns } from './bot/turns';
import { watchApps } from './bot/watchApps';
import { Clock } from './clock';
import { watchMutations } from './connectors/confirm';
import { Connections } from './connectors/connections';
import type { Engine } from './context';
import { Database } from './db/database';
import { migrate } from './db/schema';
import { LocalServers } from './models/localServers';
import type { Settings } from './settings';
import { Events } from './stream/events';
import { Agents } from './vendors/agents';
import { Mailbox } from './vendors/mailbox';
import { FileStore } from './workspace/fileStore';
import { openLimits } from './workspace/limits';
import { openSafe } from './workspace/safe';

/** Opens the data folder and goes on where the last process stopped. */
export function openEngine(settings: Settings): Engine {
  mkdirSync(settings.dataFolder, { recursive: true, mode: 0o700 });
  const db = new Database(join(settings.dataFolder, 'tolva.db'));
  migrate(db);
  const events = new Events(db);
  const turns = new Turns(startNext);
  const ending = new AbortController();
  const connections = new Connections();
  const engine: Engine = {
    settings,
    db,
    clock: new Clock(db),
    events,
    turns,
    files: new FileStore(join(settings.dataFolder, 'files')),
    safe: openSafe(settings.dataFolder),
    backups: new Backups(join(settings.dataFolder, 'backups')),
    mailbox: new Mailbox(settings.isTest ? join(settings.dataFolder, 'outbox.jsonl') : undefined),
    agents: new Agents(),
    localServers: new LocalServers(settings.localServers),
    limits: openLimits(db),
    connections,
    languages: openLanguages(db),
    ending: ending.signal,
    close() {
      ending.abort();
      turns.abandon();
      connections.closeAll();
      events.stop();
      clearInterval(routines);
      clearInterval(mutations);
      clearInterval(apps);
      db.close();
    },
  };
  ensureLoopbackAccount(engine);
  turns.recover(engine);
  const routines = startRoutines(engine);
  const mutations = watchMutations(engine);
  const apps = watchApps(engine);
  return engine;
}
