import { type AddressInfo, createServer, type ListenOptions, type Server } from 'node:net';

const codeOf = (error: unknown): string => (error as NodeJS.ErrnoException).code ?? '';

/** Windows also calls a port forbidden that a program of another user holds. */
export const isPortTaken = (error: unknown): boolean =>
  (error as NodeJS.ErrnoException).syscall === 'listen' &&
  ['EADDRINUSE', 'EACCES'].includes(codeOf(error));

const hasNoIpv6 = (error: unknown): boolean =>
  ['EADDRNOTAVAIL', 'EAFNOSUPPORT'].includes(codeOf(error));

const open = (server: Server, options: ListenOptions) =>
  new Promise<void>((resolve, reject) => {
    server.on('error', reject).listen(options, resolve);
  });

/**
 * Starts a server for this computer only, and returns its port. For 0, that is any free port.
 * Browsers look for `localhost` at [::1] first. Another user's program there would get the owner's
 * code and cookie, so the server listens at both addresses, and rejects if one of them is taken.
 */
export async function listenAtLocalhost(
  server: Server,
  wantedPort: number,
  signal: AbortSignal,
): Promise<number> {
  await open(server, { port: wantedPort, host: '127.0.0.1' });
  const { port } = server.address() as AddressInfo;
  const second = createServer({ noDelay: true }, (socket) => server.emit('connection', socket));
  try {
    await open(second, { port, host: '::1', signal });
  } catch (error) {
    if (hasNoIpv6(error)) return port;
    // Does not wait for open connections: their requests may wait for this start.
    server.close();
    if (wantedPort === 0 && isPortTaken(error)) return listenAtLocalhost(server, 0, signal);
    throw error;
  }
  return port;
}
