import { once } from 'node:events';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { get } from 'node:http';
import { connect } from 'node:net';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { buildAll } from './build/release.mjs';
import { installLibraries, root } from './setup.mjs';

const port = process.env.PORT || 18899;
const url = `http://127.0.0.1:${port}`;
const engineProgram = join(root, 'dist', 'engine', 'main.js');
/** The program that holds the port need not answer, so a connection is enough. */
const canConnect = (host) =>
  new Promise((resolve) => {
    connect({ port, host, timeout: 5000 })
      .on('connect', () => resolve(true))
      .on('timeout', () => resolve(true))
      .on('error', () => resolve(false));
    // The engine explains an invalid port.
  }).catch(() => false);
const isTaken = (await canConnect('127.0.0.1')) || (await canConnect('::1'));

/** Returns the address that the running engine has written into its data folder. */
function readEngineAddress() {
  const folder = process.env.TOLVA_DATA || join(root, 'data');
  try {
    // On a full disk, it is part of a file name.
    const [, name] = /^address=(.+)$/m.exec(readdirSync(folder).join('\n')) ?? [];
    return name ? decodeURIComponent(name) : readFileSync(join(folder, 'address'), 'utf8');
  } catch {
    return '';
  }
}

/** Whether a Tolva answers at the port. */
async function isTolva() {
  try {
    const call = get(`${url}/api/brand`, { signal: AbortSignal.timeout(5000) });
    const [answer] = await once(call, 'response');
    return (await json(answer)).brand.name === 'Tolva';
  } catch {
    return false;
  }
}

const address = readEngineAddress();
const isRunning = isTaken && URL.canParse(address) && new URL(address).port === new URL(url).port;
if (isTaken && !isRunning) {
  console.log(
    (await isTolva())
      ? `Tolva already runs at port ${port} with another data folder. Run \`npm start\` with its TOLVA_DATA (in its container, if it has one).`
      : `Port ${port} is in use by another program. Set PORT to a free port.`,
  );
  process.exit(1);
}
// A running Tolva uses the built files. The second one only prints a new address for it.
if (!isRunning || !existsSync(engineProgram)) {
  installLibraries();
  await buildAll();
}
// The engine runs in this process, so that stopping one stops both.
await import('../dist/engine/main.js');
