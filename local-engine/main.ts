import type { AddressInfo } from 'node:net';
import { StartFailure } from './base/startFailure';
import { openEngine } from './openEngine';
import { ownHostOf } from './people/accounts';
import { inviteByCommand } from './people/inviteByCommand';
import { printStartCode } from './people/startCode';
import { recordCrash } from './reach/reports/crashes';
import { listen } from './server';
import { readSettings } from './settings';

const command = process.argv.slice(2);

if (command.length > 0) {
  try {
    console.log(inviteByCommand(readSettings(process.env).dataFolder, command));
    process.exit(0);
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
}

/** Where the failures of the running engine are noted. */
let dataFolder = '';
// Whatever fails in the background costs only itself: what was confirmed lies on the disk.
process.on('uncaughtException', (error) => {
  console.error(error);
  if (dataFolder) recordCrash(dataFolder, error);
});

/** Opens the engine that the variables describe, and gives the way to close it. */
async function open(env: NodeJS.ProcessEnv): Promise<() => Promise<void>> {
  const settings = readSettings(env);
  dataFolder = settings.dataFolder;
  const engine = openEngine(settings);
  const server = await listen(engine);
  const url = `http://${ownHostOf(engine)}:${(server.address() as AddressInfo).port}`;
  engine.folder.tellAddress(url);
  console.log(`Tolva is ready: ${url}`);
  if (settings.needsSignIn) void printStartCode(engine);
  process.send?.('ready');
  return async () => {
    const closed = new Promise((resolve) => server.close(resolve));
    server.closeAllConnections();
    await engine.close();
    await closed;
  };
}

try {
  let close = await open(process.env);
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.on(signal, () => void close().finally(() => process.exit(0)));
  }
  // One process serves many tests after each other, each with settings and data of its own.
  if (process.env.TOLVA_TEST === '1') {
    process.on('message', async (env: NodeJS.ProcessEnv) => {
      await close();
      // Programs that the engine starts are looked for on its PATH.
      process.env = env;
      close = await open(env);
    });
  }
} catch (error) {
  const { code, port } = error as { code?: string; port?: number };
  if (code === 'EADDRINUSE') console.error(`Port ${port} is taken. Choose another with PORT.`);
  else console.error(error instanceof StartFailure ? error.message : error);
  process.exit(1);
}
