/*
 * Answers the OAuth return on a loopback port by redirecting the browser to the engine, with the
 * query kept. A map holds one listener per port, and the handler reads the target from it at
 * request time. So a second call for an open port only has to swap the target.
 */
import { createServer, type Server } from 'node:http';
import { oauthCallbackPath } from '../../../src/engine/connectors/oauthCallback';
import { ApiError } from '../../base/http/apiError';

const LIFETIME_MS = 30 * 60_000;

const callbackServers = new Map<number, { server: Server; target: string }>();

/**
 * Listens on a local port while a sign-in may take place, and redirects the OAuth callback to
 * `target`.
 */
export async function openCallbackServer(port: number, target: string): Promise<void> {
  const existing = callbackServers.get(port);
  if (existing) {
    existing.target = target;
    return;
  }
  const server = createServer(({ url = '' }, response) => {
    const [path, query = ''] = url.split('?');
    if (path !== oauthCallbackPath) return void response.writeHead(404).end();
    const location = `${callbackServers.get(port)?.target}?${query}`;
    // Closing the connection keeps an idle browser from holding up `server.close()`.
    response.writeHead(302, { location, connection: 'close' }).end();
  });
  await new Promise<void>((resolve, reject) => {
    const text = `Another program is using port ${port}, which this sign-in needs. Close it first.`;
    server.once('error', () => reject(new ApiError(409, 'port_taken', text)));
    server.listen(port, '127.0.0.1', resolve);
  });
  server.unref();
  // Stored after `listen` succeeds, so a taken port leaves no entry behind.
  callbackServers.set(port, { server, target });
  setTimeout(() => {
    callbackServers.delete(port);
    server.close();
  }, LIFETIME_MS).unref();
}
