import type { Server } from 'node:http';
import { type AddressInfo, createServer, type Socket } from 'node:net';

/** The network through which a device outside this computer connects. */
export type RemoteNetwork = 'wifi' | 'tailscale';

const networks = new WeakMap<Socket, RemoteNetwork>();

/**
 * Returns the network through which a connection arrives, or null if it comes from this computer.
 * Request headers are ignored, because any sender can set them.
 */
export const remoteNetworkOf = (socket: Socket | null): RemoteNetwork | null =>
  (socket && networks.get(socket)) ?? null;

export interface RemoteListener {
  port: number;
  /** Stops listening and also closes the open connections. */
  close(): void;
}

/**
 * Opens a second address of the server for other devices. Its connections count as remote, even
 * when a proxy on this computer passes them on. Rejects if the address is in use.
 */
export function openRemoteListener(
  server: Server,
  network: RemoteNetwork,
  host: string,
  port = 0,
): Promise<RemoteListener> {
  const sockets = new Set<Socket>();
  const listener = createServer({ noDelay: true }, (socket) => {
    networks.set(socket, network);
    sockets.add(socket);
    socket.once('close', () => sockets.delete(socket));
    server.emit('connection', socket);
  });
  const shut = () => {
    listener.close();
    for (const socket of sockets) socket.destroy();
  };
  return new Promise((resolve, reject) => {
    listener.once('error', reject);
    listener.listen(port, host, () => {
      resolve({ port: (listener.address() as AddressInfo).port, close: shut });
    });
  });
}
