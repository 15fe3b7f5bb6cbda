import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { ensureLoopbackAccount } from './accounts/accounts';
import { Backups } from './backup/backups';
import { startNext } from './bot/conversation';
import { openLanguages } from './bot/language';
import { startRoutines } from './bot/routineRuns';
import { Turns } from './bot/turns';
import { watchApps } from './bot/watchApps';
import { Browsers } from './browser/browsers';
import { Clock } from './clock';
import { PlayedComputers } from './computers/playedComputers';
import { watchMutations } from './connectors/confirm';
import { Connections } from './connectors/connections';
import type { Engine } from './context';
import { Database } from './db/database';
import { migrate } from './db/schema';
import { Desktops } from './desktops/desktops';
import { LocalServers } from './models/localServers';
import type { Settings } from './settings';
import { Events } from './stream/events';
import { Agents } from './vendors/agents';
import { Mailbox } from './vendors/mailbox';
import { LiveCalls } from './voice/liveCalls';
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
  const browsers = new Browsers(join(settings.dataFolder, 'browsers'));
  const clock = new Clock(db);
  const desktops = new Desktops(clock);
  const liveCalls = new LiveCalls();
  const engine: Engine = {
    settings,
    db,
    clock,
    events,
    turns,
    files: new FileStore(join(settings.dataFolder, 'files')),
    safe: openSafe(settings.dataFolder),
    backups: new Backups(join(settings.dataFolder, 'backups')),
    mailbox: new Mailbox(settings.isTest ? join(settings.dataFolder, 'outbox.jsonl') : undefined),
    agents: new Agents(),
    playedComputers: new PlayedComputers(clock),
    localServers: new LocalServers(settings.localServers),
    limits: openLimits(db),
    connections,
    browsers,
    languages: openLanguages(db),
    desktops,
    liveCalls,
    ending: ending.signal,
    async close() {
      ending.abort();
      turns.abandon();
      connections.closeAll();
      desktops.close();
      liveCalls.close();
      events.stop();
      clearInterval(routines);
      clearInterval(mutations);
      clearInterval(apps);
      const closed = browsers.closeAll();
      db.close();
      await closed;
    },
  };
  ensureLoopbackAccount(engine);
  turns.recover(engine);
  const routines = startRoutines(engine);
  const mutations = watchMutations(engine);
  const apps = watchApps(engine);
  return engine;
}
