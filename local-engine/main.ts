import type { AddressInfo } from 'node:net';
import { StartFailure } from './base/startFailure';
import { workspaceOf } from './context';
import { openEngine } from './openEngine';
import { offerPairing } from './people/pairing';
import { ALL_SCOPES, LOOPBACK_ACCOUNT } from './people/sessions';
import { listen } from './server';
import { readSettings } from './settings';

const DAY = 24 * 3600_000;
const settings = readSettings(process.env);

// Whatever fails in the background costs only itself: what was confirmed lies on the disk.
process.on('uncaughtException', (error) => console.error(error));

try {
  const engine = openEngine(settings);
  const { port } = (await listen(engine)).address() as AddressInfo;
  const url = `http://127.0.0.1:${port}`;
  engine.folder.tellAddress(url);
  console.log(`Tolva is ready: ${url}`);
  if (settings.needsSignIn) {
    const w = workspaceOf(engine, LOOPBACK_ACCOUNT);
    const offer = () => offerPairing(w, { scopes: ALL_SCOPES, ttlMs: DAY });
    void engine.db.insist(offer).then(({ code }) => console.log(`Pairing code: ${code}`));
  }
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.on(signal, () => void engine.close().finally(() => process.exit(0)));
  }
} catch (error) {
  const isTaken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
  if (isTaken) console.error(`Port ${settings.port} is taken. Choose another with PORT.`);
  else console.error(error instanceof StartFailure ? error.message : error);
  process.exit(1);
}
