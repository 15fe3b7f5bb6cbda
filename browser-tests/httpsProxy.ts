/*
 * Accepts TLS connections for a chosen host name and passes the decrypted bytes on to the port of
 * the engine, and its answers back.
 */
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createServer } from 'node:tls';
import { createCertificate } from '../local-engine/integrations/remoteAccess/testing/simulateTailscale';
import type { TestEngine } from './engine';

/** Starts an HTTPS proxy in front of the engine. */
export async function startHttpsProxy({ port }: TestEngine, host: string) {
  const folder = mkdtempSync(join(tmpdir(), 'tolva-certificate-'));
  createCertificate(folder, host);
  const [key, cert] = ['key.pem', 'cert.pem'].map((name) => readFileSync(join(folder, name)));
  // The key and the certificate are in memory by now, so the files are no longer needed.
  rmSync(folder, { recursive: true });
  const server = createServer({ key, cert }, (clientSocket) => {
    const engineSocket = connect(port, '127.0.0.1');
    clientSocket.pipe(engineSocket).pipe(clientSocket);
    // `pipe` doesn't pass errors on. Without these handlers, an error on one socket would end the
    // process, and the other socket would stay open.
    clientSocket.on('error', () => engineSocket.destroy());
    engineSocket.on('error', () => clientSocket.destroy());
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const url = `https://${host}:${(server.address() as AddressInfo).port}`;
  return { url, close: () => server.close() };
}
