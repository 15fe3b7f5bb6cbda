import type { AddressInfo } from 'node:net';
import { workspaceOf } from './context';
import { openEngine } from './openEngine';
import { offerPairing } from './people/pairing';
import { ALL_SCOPES, LOOPBACK_ACCOUNT } from './people/sessions';
import { listen } from './server';
import { readSettings } from './settings';

const DAY = 24 * 3600_000;
const settings = readSettings(process.env);

try {
  const engine = openEngine(settings);
  const { port } = (await listen(engine)).address() as AddressInfo;
  console.log(`Tolva is ready: http://127.0.0.1:${port}`);
  if (settings.needsSignIn) {
    const w = workspaceOf(engine, LOOPBACK_ACCOUNT);
    const { code } = offerPairing(w, { scopes: ALL_SCOPES, ttlMs: DAY });
    console.log(`Pairing code: ${code}`);
  }
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.on(signal, () => void engine.close().finally(() => process.exit(0)));
  }
} catch (error) {
  const isTaken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
  console.error(isTaken ? `Port ${settings.port} is taken. Choose another with PORT.` : error);
  process.exit(1);
}
