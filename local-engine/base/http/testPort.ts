import { randomInt } from 'node:crypto';
import { createServer } from 'node:net';
import { networkInterfaces } from 'node:os';
import { listenAtLocalhost } from './listenAtLocalhost';

export const hasIpv6 = Object.values(networkInterfaces())
  .flat()
  .some((one) => one?.address === '::1');

export async function isPortFree(port: number): Promise<boolean> {
  const server = createServer();
  const closing = new AbortController();
  try {
    await listenAtLocalhost(server, port, closing.signal);
  } catch {
    return false;
  }
  closing.abort();
  await new Promise((resolve) => server.close(resolve));
  return true;
}

/**
 * Finds a port for a server that starts later. When a program asks for any free port the system
 * assigns a higher one, so this one stays free. Browsers block none of these ports.
 */
export async function findFreePort(): Promise<number> {
  for (;;) {
    const port = randomInt(11_000, 32_000);
    if (await isPortFree(port)) return port;
  }
}
