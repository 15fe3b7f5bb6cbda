import { join } from 'node:path';
import { Clock } from './base/clock';
import { Erasing } from './base/database/erasing';
import { openData } from './base/database/openData';
import { DataFolder } from './base/dataFolder';
import { Events } from './base/events/events';
import { asStartFailure } from './base/startFailure';
import { openLanguages } from './base/words/language';
import { watchMutations } from './bot/asking/confirm';
import { asksSince } from './bot/asking/ranBefore';
import { watchPutOut } from './bot/runs/putOut';
import { startRoutines } from './bot/runs/routineRuns';
import { watchApps } from './bot/runs/watchApps';
import { startNext } from './bot/turn/conversation';
import { Turns } from './bot/turn/turns';
import type { Engine } from './context';
import { Backups } from './homes/backup/backups';
import { FileStore } from './homes/files/fileStore';
import { tidyFiles } from './homes/files/tidyFiles';
import { gatherFacts } from './homes/memory/gatherFacts';
import { openOwnSafe } from './homes/safe/safe';
import { openLimits } from './homes/settings/limits';
import { settleAside } from './homes/storage/setAside';
import { dropHiddenThreads } from './homes/threads/threads';
import { ensureLoopbackAccount } from './people/accounts';
import { noteUnasked } from './people/hiddenAskers';
import { OpenCalls } from './people/openCalls';
import { Tries } from './people/tries';
import { Browsers } from './reach/browser/browsers';
import { PlayedComputers } from './reach/computers/playedComputers';
import { Connections } from './reach/connectors/connections';
import { Desktops } from './reach/desktops/desktops';
import { Postbox } from './reach/mail/postbox';
import { LocalServers } from './reach/models/localServers';
import { Outside } from './reach/outside/outside';
import { Agents } from './reach/played/agents';
import { LiveCalls } from './reach/voice/liveCalls';
import type { Settings } from './settings';
import { payCutRequests } from './sharing/lentPurse';
import { watchLentTurns } from './sharing/lentTurns';
import { tellOfForgottenWishes } from './showcase/wishes';
import { upstairs } from './upstairs';

/** Opens the data folder and goes on where the last process stopped. */
export function openEngine(settings: Settings): Engine {
  let folder: DataFolder | undefined;
  try {
    folder = new DataFolder(settings.dataFolder);
    return openIn(folder, settings);
  } catch (error) {
    folder?.release();
    throw asStartFailure(error, settings.dataFolder);
  }
}

function openIn(folder: DataFolder, settings: Settings): Engine {
  const db = openData(folder.path, settings.databasePatience);
  const safe = openOwnSafe(db, folder.path, settings.forgetsPasswords);
  const events = new Events(db);
  const turns = new Turns(startNext);
  const ending = new AbortController();
  const connections = new Connections();
  const browsers = new Browsers(join(settings.dataFolder, 'browsers'));
  const clock = new Clock(db);
  const desktops = new Desktops(clock);
  const liveCalls = new LiveCalls();
  const outside = new Outside(db, settings);
  const engine: Engine = {
    settings,
    folder,
    db,
    erasing: new Erasing(db, folder.path),
    clock,
    events,
    turns,
    files: new FileStore(join(settings.dataFolder, 'files')),
    safe,
    backups: new Backups(join(settings.dataFolder, 'backups')),
    postbox: new Postbox(
      settings.mailSender,
      settings.isTest ? join(settings.dataFolder, 'outbox.jsonl') : undefined,
    ),
    tries: new Tries(clock),
    openCalls: new OpenCalls(),
    agents: new Agents(),
    playedComputers: new PlayedComputers(clock),
    localServers: new LocalServers(settings.localServers),
    limits: openLimits(db),
    connections,
    browsers,
    languages: openLanguages(db),
    desktops,
    outside,
    liveCalls,
    upstairs,
    ending: ending.signal,
    async close() {
      ending.abort();
      outside.close();
      turns.abandon();
      connections.closeAll();
      desktops.close();
      liveCalls.close();
      events.stop();
      clearInterval(routines);
      clearInterval(mutations);
      clearInterval(apps);
      clearInterval(lentTurns);
      clearInterval(putOut);
      const closed = browsers.closeAll();
      db.close();
      folder.release();
      await closed;
    },
  };
  ensureLoopbackAccount(engine);
  db.attempt(() =>
    db.transaction(() => {
      // Some may be of a bot that was being deleted for ever.
      if (dropHiddenThreads(engine) > 0) engine.erasing.begin();
    }),
  );
  try {
    settleAside(engine);
  } catch (error) {
    // Whatever keeps it from its place, people can work meanwhile.
    console.error(error);
  }
  void db.insist(() => payCutRequests(engine));
  db.attempt(() => asksSince(engine));
  db.attempt(() => noteUnasked(engine));
  db.attempt(() => tellOfForgottenWishes(engine));
  turns.recover(engine);
  db.attempt(() => gatherFacts(engine));
  const routines = startRoutines(engine);
  const mutations = watchMutations(engine);
  const apps = watchApps(engine);
  const lentTurns = watchLentTurns(engine);
  const putOut = watchPutOut(engine);
  tidyFiles(engine, join(folder.path, 'files')).catch((error) => {
    if (!ending.signal.aborted) console.error(error);
  });
  return engine;
}
