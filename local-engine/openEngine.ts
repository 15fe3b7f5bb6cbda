import { join } from 'node:path';
import { Clock } from './base/clock';
import { DataEraser } from './base/database/dataEraser';
import { openDatabase } from './base/database/openDatabase';
import { DataFolder } from './base/dataFolder';
import { Events } from './base/events/events';
import { asStartFailure } from './base/startFailure';
import { loadLanguages } from './base/texts/language';
import { watchMutations } from './bot/approvals/confirmMutation';
import { getStricterApprovalsSince } from './bot/approvals/earlierRuns';
import { watchOwnerRequests } from './bot/approvals/watchOwnerRequests';
import { watchRevokedAccounts } from './bot/routineRuns/revokedAccounts';
import { startRoutineScheduler } from './bot/routineRuns/routineScheduler';
import { watchApps } from './bot/routineRuns/watchApps';
import { startNextQueued } from './bot/turn/receiveMessage';
import { Turns } from './bot/turn/turns';
import { callbacks } from './callbacks';
import type { Engine } from './context';
import { reportInterruptedImports } from './importing/reportInterruptedImports';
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
import { chargeInterruptedRequests } from './sharing/lentBudget';
import { watchLoans } from './sharing/watchLoans';
import { announceOldRequests } from './showcase/listingRequests';
import { Backups } from './workspaces/backup/backups';
import { deleteUnusedFiles } from './workspaces/files/deleteUnusedFiles';
import { FileStore } from './workspaces/files/fileStore';
import { mergeFactNotes } from './workspaces/memory/mergeFactNotes';
import { LongTextIndexer } from './workspaces/search/longTextIndexer';
import { loadLimits } from './workspaces/settings/limits';
import { reconcileSetAsideItems } from './workspaces/storage/setAsideItems';
import { deleteHiddenThreads } from './workspaces/threads/threads';
import { openEngineVault } from './workspaces/vault/vault';

/** Opens the data folder and resumes the work of the last process. */
export function openEngine(settings: Settings): Engine {
  let folder: DataFolder | undefined;
  try {
    folder = new DataFolder(settings.dataFolder);
    return createEngine(folder, settings);
  } catch (error) {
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
    async close() {
      ending.abort();
      remoteAccess.close();
      turns.abortAll();
      connections.closeAll();
      desktops.close();
      liveCalls.close();
      events.stop();
      clearInterval(routines);
      clearInterval(mutations);
      clearInterval(apps);
      clearInterval(lentTurns);
      clearInterval(ownerRequests);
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
      // Some threads may belong to a bot whose permanent deletion was interrupted.
      if (deleteHiddenThreads(engine) > 0) engine.eraser.start();
    }),
  );
  try {
    reconcileSetAsideItems(engine);
  } catch (error) {
    // The engine must start even if deleted or archived files could not be moved to their
    // folders.
    console.error(error);
  }
  void db.retryUntilStored(() => chargeInterruptedRequests(engine));
  db.attempt(() => getStricterApprovalsSince(engine));
  db.attempt(() => announceOldRequests(engine));
  turns.recover(engine);
  db.attempt(() => mergeFactNotes(engine));
  db.attempt(() => reportInterruptedImports(engine));
  const routines = startRoutineScheduler(engine);
  const mutations = watchMutations(engine);
  const apps = watchApps(engine);
  const lentTurns = watchLoans(engine);
  const ownerRequests = watchOwnerRequests(engine);
  const putOut = watchRevokedAccounts(engine);
  deleteUnusedFiles(engine, join(folder.path, 'files')).catch((error) => {
    if (!ending.signal.aborted) console.error(error);
  });
  return engine;
}
