import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildAll } from './build/release.mjs';
import { installLibraries } from './setup.mjs';

const port = process.env.PORT || 18899;
const url = `http://127.0.0.1:${port}`;
const isTaken = await fetch(url).then(
  () => true,
  () => false,
);

/** Returns the address that the running engine has written into its data folder. */
function readEngineAddress() {
  const root = join(dirname(fileURLToPath(import.meta.url)), '..');
  try {
    return readFileSync(join(process.env.TOLVA_DATA || join(root, 'data'), 'address'), 'utf8');
  } catch {
    return '';
  }
}

if (isTaken) {
  const address = readEngineAddress();
  const isTolva = URL.canParse(address) && new URL(address).port === new URL(url).port;
  if (isTolva)
    console.log(`Tolva is already running: ${address}\nOpen that address, or stop Tolva first.`);
  else console.log(`Port ${port} is in use by another program. Set PORT to a free port.`);
  process.exit(1);
}
installLibraries();
await buildAll();
// The engine runs in this process, so that stopping one stops both.
await import('../dist/engine/main.js');
