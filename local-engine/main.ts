import type { AddressInfo } from 'node:net';
import { asTemporaryError } from './base/database/databaseErrors';
import { DataFolderInUse } from './base/dataFolder';
import { CODE_IS_HIDDEN, isFileOutput } from './base/fileOutput';
import { isPortTaken } from './base/http/listenAtLocalhost';
import { printPlainText } from './base/printPlainText';
import { StartFailure } from './base/startFailure';
import { recordCrash } from './integrations/reports/crashes';
import { openEngine } from './openEngine';
import { readLocalHostName } from './people/accounts';
import { inviteByCommand } from './people/inviteByCommand';
import {
  createAddressOfRunningEngine,
  createOwnerAddress,
  printOwnerCode,
} from './people/ownerAddress';
import { listen } from './server';
import { readSettings } from './settings';

printPlainText(console);

const command = process.argv.slice(2);

if (command.length > 0) {
  try {
    console.log(inviteByCommand(readSettings(process.env).dataFolder, command));
    process.exit(0);
  } catch (error) {
    console.error((asTemporaryError(error) ?? (error as Error)).message);
    process.exit(1);
  }
}

/** The data folder of the running engine, in which crashes are recorded. */
let dataFolder = '';
// An error in the background must not end the engine. All confirmed data is already on the disk.
process.on('uncaughtException', (error) => {
  console.error(error);
  if (dataFolder) recordCrash(dataFolder, error);
});

/** Starts the engine with the given environment variables and returns a function that stops it. */
async function startEngine(env: NodeJS.ProcessEnv): Promise<() => Promise<void>> {
  const settings = readSettings(env);
  const engine = openEngine(settings);
  dataFolder = settings.dataFolder;
  if (engine.isNew) console.log(`A new workspace begins in the folder ${dataFolder}`);
  const server = await listen(engine);
  const url = `http://${readLocalHostName(engine)}:${(server.address() as AddressInfo).port}`;
  engine.folder.writeAddress(url);
  const address = settings.needsSignIn ? url : createOwnerAddress(engine, url);
  const isCodeHidden = isFileOutput(process.stdout);
  console.log(`Tolva is ready: ${isCodeHidden ? `${url}\n${CODE_IS_HIDDEN}` : address}`);
  if (settings.needsSignIn && !isCodeHidden) void printOwnerCode(engine);
  process.send?.({ address });
  return async () => {
    const closed = new Promise((resolve) => server.close(resolve));
    server.closeAllConnections();
    await engine.close();
    await closed;
  };
}

try {
  let close = await startEngine(process.env);
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.on(signal, () => void close().finally(() => process.exit(0)));
  }
  // One process serves many tests in a row, each with its own settings and data.
  if (process.env.TOLVA_TEST === '1') {
    process.on('message', async (env: NodeJS.ProcessEnv) => {
      await close();
      // Programs that the engine starts are searched in the PATH of this environment.
      process.env = env;
      close = await startEngine(env);
    });
  }
} catch (reason) {
  const isRunning = reason instanceof DataFolderInUse && reason.address;
  const addressOf = (running: DataFolderInUse) =>
    isFileOutput(process.stderr)
      ? `${running.address}\n${CODE_IS_HIDDEN}`
      : createAddressOfRunningEngine(running);
  const error = isRunning ? new DataFolderInUse(reason.path, addressOf(reason)) : reason;
  const { port } = error as { port?: number };
  const taken = `Port ${port} is in use or reserved. Set PORT to a free port.`;
  if (isPortTaken(error)) console.error(taken);
  else console.error(error instanceof StartFailure ? error.message : error);
  process.exit(1);
}
