import type { Server } from 'node:http';
import { type AddressInfo, createServer, type Socket } from 'node:net';

/** By which way somebody from outside comes in. */
export type Way = 'wifi' | 'tailscale';

const ways = new WeakMap<Socket, Way>();

/** Null for who asks at this computer itself. What a request says of its sender counts for nothing. */
export const wayOf = (socket: Socket | null): Way | null => (socket && ways.get(socket)) ?? null;

export interface Door {
  port: number;
  /** Also puts out whoever came in by it. */
  shut(): void;
}

/**
 * A second address of the server, for others. Whoever comes by it is from outside, also when a proxy
 * on this computer stands between. Fails when the address is taken.
 */
export function openDoor(server: Server, way: Way, host: string, port = 0): Promise<Door> {
  const inside = new Set<Socket>();
  const door = createServer({ noDelay: true }, (socket) => {
    ways.set(socket, way);
    inside.add(socket);
    socket.once('close', () => inside.delete(socket));
    server.emit('connection', socket);
  });
  const shut = () => {
    door.close();
    for (const socket of inside) socket.destroy();
  };
  return new Promise((resolve, reject) => {
    door.once('error', reject);
    door.listen(port, host, () => {
      resolve({ port: (door.address() as AddressInfo).port, shut });
    });
  });
}
