import type { Server } from 'node:http';
import { networkInterfaces } from 'node:os';
import { ApiError } from '../../base/http/apiError';
import { openRemoteListener, type RemoteListener } from '../../base/http/remoteListener';

/** Virtual networks inside this computer, and VPNs. */
const EXCLUDED_INTERFACES =
  /^(docker|br-|veth|virbr|vmnet|vboxnet|vEthernet|utun|tun|tap|tailscale|zt|wg)/i;
const PRIVATE_IPV4 = /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./;

/** Returns the IPv4 addresses of this computer in the home network. */
export const findHomeAddresses = (found = networkInterfaces()): string[] =>
  Object.entries(found)
    .filter(([name]) => !EXCLUDED_INTERFACES.test(name))
    .flatMap(([, addresses = []]) => addresses)
    .filter(
      ({ family, internal, address }) =>
        family === 'IPv4' && !internal && PRIVATE_IPV4.test(address),
    )
    .map(({ address }) => address);

/**
 * Listens on all addresses that this computer has in the home network. The router may change
 * them.
 */
export class HomeNetwork {
  private readonly listeners = new Map<string, RemoteListener>();

  constructor(
    private readonly server: Server,
    private readonly port: number,
    private readonly findAddresses: () => string[],
  ) {}

  /** The addresses with their port, as browsers send them in the `Host` header. */
  get hosts(): string[] {
    return [...this.listeners.keys()].map((address) => `${address}:${this.port}`);
  }

  async open(): Promise<void> {
    const wanted = this.findAddresses();
    for (const address of this.listeners.keys())
      if (!wanted.includes(address)) this.stopListening(address);
    if (wanted.length === 0) {
      throw new ApiError(409, 'no_home_network', 'This computer is not on a home network.');
    }
    for (const address of wanted) {
      if (!this.listeners.has(address)) this.listeners.set(address, await this.listen(address));
    }
  }

  close(): void {
    for (const address of this.listeners.keys()) this.stopListening(address);
  }

  private listen(address: string): Promise<RemoteListener> {
    return openRemoteListener(this.server, 'wifi', address, this.port).catch((error: Error) => {
      const text = `Tolva cannot listen at ${address}:${this.port}. ${error.message}`;
      throw new ApiError(409, 'home_address_taken', text);
    });
  }

  private stopListening(address: string): void {
    this.listeners.get(address)?.close();
    this.listeners.delete(address);
  }
}
