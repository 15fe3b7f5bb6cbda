import { existsSync, readFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { buildAll } from './build/release.mjs';
import { installLibraries, root } from './setup.mjs';

const port = process.env.PORT || 18899;
const url = `http://127.0.0.1:${port}`;
const engineProgram = join(root, 'dist', 'engine', 'main.js');
/** The program that holds the port need not answer, so a connection is enough. */
const isTaken = await new Promise((resolve) => {
  connect({ port, host: '127.0.0.1', timeout: 5000 })
    .on('connect', () => resolve(true))
    .on('timeout', () => resolve(true))
    .on('error', () => resolve(false));
  // The engine explains an invalid port.
}).catch(() => false);

/** Returns the address that the running engine has written into its data folder. */
function readEngineAddress() {
  try {
    return readFileSync(join(process.env.TOLVA_DATA || join(root, 'data'), 'address'), 'utf8');
  } catch {
    return '';
  }
}

const address = readEngineAddress();
const isRunning = isTaken && URL.canParse(address) && new URL(address).port === new URL(url).port;
if (isTaken && !isRunning) {
  console.log(`Port ${port} is in use by another program. Set PORT to a free port.`);
  process.exit(1);
}
// A running Tolva uses the built files. The second one only prints a new address for it.
if (!isRunning || !existsSync(engineProgram)) {
  installLibraries();
  await buildAll();
}
// The engine runs in this process, so that stopping one stops both.
await import('../dist/engine/main.js');
