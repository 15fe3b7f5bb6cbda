/*
 * Listens on a local port for a browser that comes back from a sign-in, and redirects it to the
 * target with its query unchanged. There is one server for each port, kept in `doors` until its
 * time is up.
 */
import { createServer, type Server } from 'node:http';
import { callbackPath } from '../../../src/engine/connectors/loopback';
import { Refusal } from '../../base/http/refusal';

const STAYS_OPEN = 30 * 60_000;

const doors = new Map<number, { server: Server; target: string }>();

/** Opens that port for as long as a sign-in may take, and leads whoever comes back to the target. */
export async function openDoor(port: number, target: string): Promise<void> {
  const known = doors.get(port);
  if (known) {
    known.target = target;
    return;
  }
  const server = createServer(({ url = '' }, response) => {
    const [path, query = ''] = url.split('?');
    if (path !== callbackPath) return void response.writeHead(404).end();
    // The target is looked up at each request, so a later sign-in on the same port gets its own.
    const location = `${doors.get(port)?.target}?${query}`;
    response.writeHead(302, { location, connection: 'close' }).end();
  });
  await new Promise<void>((resolve, reject) => {
    const text = `Another program uses the port ${port}, where this service returns to. End it first.`;
    server.once('error', () => reject(new Refusal(409, 'port_taken', text)));
    server.listen(port, '127.0.0.1', resolve);
  });
  // Neither the server nor its timer keeps the process alive.
  server.unref();
  doors.set(port, { server, target });
  setTimeout(() => {
    doors.delete(port);
    server.close();
  }, STAYS_OPEN).unref();
}
