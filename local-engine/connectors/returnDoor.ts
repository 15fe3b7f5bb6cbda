import { createServer, type Server } from 'node:http';
import { Refusal } from '../http/refusal';

/** Where services send the browser after a sign-in with an app of the user's own. */
const PATH = '/mcp-oauth/callback';
const STAYS_OPEN = 30 * 60_000;

/** The port that the user has entered at the service, made from the address of its server. */
export function loopbackPortFor(address: string): number {
  let hash = 2166136261;
  for (const sign of address) hash = Math.imul(hash ^ sign.charCodeAt(0), 16777619) >>> 0;
  return 20000 + (hash % 20000);
}

export const loopbackReturn = (port: number): string => `http://127.0.0.1:${port}${PATH}`;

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
    if (path !== PATH) return void response.writeHead(404).end();
    const location = `${doors.get(port)?.target}?${query}`;
    response.writeHead(302, { location, connection: 'close' }).end();
  });
  await new Promise<void>((resolve, reject) => {
    const text = `Another program uses the port ${port}, where this service returns to. End it first.`;
    server.once('error', () => reject(new Refusal(409, 'port_taken', text)));
    server.listen(port, '127.0.0.1', resolve);
  });
  server.unref();
  doors.set(port, { server, target });
  setTimeout(() => {
    doors.delete(port);
    server.close();
  }, STAYS_OPEN).unref();
}
