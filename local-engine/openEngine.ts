import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { Clock } from './base/clock';
import { Database } from './base/database/database';
import { migrate } from './base/database/schema';
import { Events } from './base/events/events';
import { startRoutines } from './bot/runs/routineRuns';
import { watchApps } from './bot/runs/watchApps';
import { startNext } from './bot/turn/conversation';
import { openLanguages } from './bot/turn/language';
import { Turns } from './bot/turn/turns';
import type { Engine } from './context';
import { Backups } from './homes/backup/backups';
import { FileStore } from './homes/files/fileStore';
import { openSafe } from './homes/safe/safe';
import { openLimits } from './homes/settings/limits';
import { ensureLoopbackAccount } from './people/accounts';
import { Tries } from './people/tries';
import { Browsers } from './reach/browser/browsers';
import { PlayedComputers } from './reach/computers/playedComputers';
import { watchMutations } from './reach/connectors/confirm';
import { Connections } from './reach/connectors/connections';
import { Desktops } from './reach/desktops/desktops';
import { LocalServers } from './reach/models/localServers';
import { Agents } from './reach/played/agents';
import { Mailbox } from './reach/played/mailbox';
import { LiveCalls } from './reach/voice/liveCalls';
import type { Settings } from './settings';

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
    tries: new Tries(clock),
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
