/*
 * Assembles the engine from its parts and gives it a `close` that shuts them down again.
 * `openEngine` takes hold of the data folder first and lets go of it if a later step fails.
 * `createEngine` then opens the database inside that folder, hands this one connection to the
 * parts that store data, and shares one clock among those that need the time. The loopback account
 * comes last, because it needs the complete engine.
 */
import { join } from 'node:path';
import { Clock } from './base/clock';
import { DataEraser } from './base/database/dataEraser';
import { openDatabase } from './base/database/openDatabase';
import { DataFolder } from './base/dataFolder';
import { Events } from './base/events/events';
import { asStartFailure } from './base/startFailure';
import { loadLanguages } from './base/texts/language';
import { startNextQueued } from './bot/turn/receiveMessage';
import { Turns } from './bot/turn/turns';
import { callbacks } from './callbacks';
import type { Engine } from './context';
import { Browsers } from './integrations/browser/browsers';
import { SimulatedComputers } from './integrations/computers/simulatedComputers';
import { ConnectionPool } from './integrations/connectors/connectionPool';
import { Desktops } from './integrations/desktops/desktops';
import { Mailer } from './integrations/mail/mailer';
import { LocalServers } from './integrations/models/localServers';
import { RemoteAccess } from './integrations/remoteAccess/remoteAccess';
import { SimulatedAgents } from './integrations/simulated/simulatedAgents';
import { LiveCalls } from './integrations/voice/liveCalls';
import { ensureLoopbackAccount } from './people/accounts';
import { OpenRequests } from './people/openRequests';
import { RateLimiter } from './people/rateLimiter';
import type { Settings } from './settings';
import { Backups } from './workspaces/backup/backups';
import { FileStore } from './workspaces/files/fileStore';
import { LongTextIndexer } from './workspaces/search/longTextIndexer';
import { loadLimits } from './workspaces/settings/limits';
import { openEngineVault } from './workspaces/vault/vault';

/** Opens the data folder. The bots begin to work with `resumeWork()`. */
export function openEngine(settings: Settings): Engine {
  // Declared outside the `try` so that the `catch` can reach it. It is still undefined when the
  // constructor itself throws, and then there is nothing to release.
  let folder: DataFolder | undefined;
  try {
    folder = new DataFolder(settings.dataFolder);
    return createEngine(folder, settings);
  } catch (error) {
    // Without this, a failed start, for example while opening the database, would leave the folder
    // held by an engine that does not exist.
    folder?.release();
    throw asStartFailure(error, settings.dataFolder);
  }
}

function createEngine(folder: DataFolder, settings: Settings): Engine {
  const db = openDatabase(folder.path, settings.databaseTimeouts);
  const vault = openEngineVault(db, folder.path, settings.forgetsPasswords);
  const events = new Events(db);
  const turns = new Turns(startNextQueued);
  const ending = new AbortController();
  const connections = new ConnectionPool();
  const browsers = new Browsers(join(settings.dataFolder, 'browsers'));
  const clock = new Clock(db);
  const desktops = new Desktops(clock);
  const liveCalls = new LiveCalls();
  const remoteAccess = new RemoteAccess(db, settings);
  const engine: Engine = {
    settings,
    folder,
    db,
    eraser: new DataEraser(db, folder.path),
    longTexts: new LongTextIndexer(db),
    clock,
    events,
    turns,
    files: new FileStore(join(settings.dataFolder, 'files')),
    vault,
    backups: new Backups(join(settings.dataFolder, 'backups')),
    mailer: new Mailer(
      settings.mailSender,
      settings.isTest ? join(settings.dataFolder, 'outbox.jsonl') : undefined,
    ),
    rateLimiter: new RateLimiter(clock),
    openRequests: new OpenRequests(),
    simulatedAgents: new SimulatedAgents(),
    simulatedComputers: new SimulatedComputers(clock),
    localServers: new LocalServers(settings.localServers),
    limits: loadLimits(db),
    connections,
    browsers,
    languages: loadLanguages(db),
    desktops,
    remoteAccess,
    liveCalls,
    callbacks,
    shutdownSignal: ending.signal,
    isNew: !db.first('SELECT 1 FROM accounts'),
    // The order matters: the signal and the parts that do work come first, since they may still
    // use the database. The folder is released only after the database is closed, so that another
    // engine cannot take it over while this one still has the database open.
    async close() {
      ending.abort();
      remoteAccess.close();
      turns.abortAll();
      connections.closeAll();
      desktops.close();
      liveCalls.close();
      events.stop();
      // Closing the browsers begins here but is awaited last, so a slow or failing browser does
      // not hold up the release of the database and the folder.
      const closed = browsers.closeAll();
      db.close();
      folder.release();
      await closed;
    },
  };
  // `isNew` was read while the object above was built, so it stays true for an empty database even
  // if an account is added here.
  ensureLoopbackAccount(engine);
  return engine;
}
