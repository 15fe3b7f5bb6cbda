import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createServer } from 'node:tls';
import { createCertificate } from '../local-engine/integrations/remoteAccess/testing/simulateTailscale';
import type { TestEngine } from './engine';

/** Gives the engine an address with https, as a proxy before it does. */
export async function openSecureDoor({ port }: TestEngine, host: string) {
  const folder = mkdtempSync(join(tmpdir(), 'tolva-certificate-'));
  createCertificate(folder, host);
  const [key, cert] = ['key.pem', 'cert.pem'].map((name) => readFileSync(join(folder, name)));
  // Both files are in memory by now, so the folder is no longer needed.
  rmSync(folder, { recursive: true });
  const server = createServer({ key, cert }, (browser) => {
    const engine = connect(port, '127.0.0.1');
    // Piping does not pass on errors, and a socket error without a listener would end the process.
    // Each side therefore closes the other one.
    browser.pipe(engine).pipe(browser);
    browser.on('error', () => engine.destroy());
    engine.on('error', () => browser.destroy());
  });
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const url = `https://${host}:${(server.address() as AddressInfo).port}`;
  return { url, close: () => server.close() };
}
