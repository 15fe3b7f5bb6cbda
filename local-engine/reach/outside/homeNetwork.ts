/*
 * Keeps one server listening at the private IPv4 addresses this computer has at the moment, with
 * one door for each address. Opening compares the addresses found now with the doors held, shuts
 * those that are gone and opens those that are new, so it can be repeated whenever the network may
 * have changed.
 */
import type { Server } from 'node:http';
import { networkInterfaces } from 'node:os';
import { type Door, openDoor } from '../../base/http/door';
import { Refusal } from '../../base/http/refusal';

/** Networks inside this computer, or ones that lead to somewhere else. */
const NO_HOME = /^(docker|br-|veth|virbr|vmnet|vboxnet|vEthernet|utun|tun|tap|tailscale|zt|wg)/i;
const PRIVATE = /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./;

/** The addresses of this computer in the network at home. */
export const homeAddresses = (found = networkInterfaces()): string[] =>
  Object.entries(found)
    .filter(([name]) => !NO_HOME.test(name))
    .flatMap(([, addresses = []]) => addresses)
    .filter(
      ({ family, internal, address }) => family === 'IPv4' && !internal && PRIVATE.test(address),
    )
    .map(({ address }) => address);

/** Listens at home, under whatever addresses the router gives. */
export class HomeNetwork {
  private readonly doors = new Map<string, Door>();

  constructor(
    private readonly server: Server,
    private readonly port: number,
    private readonly findAddresses: () => string[],
  ) {}

  /** As a page asks for them. */
  get hosts(): string[] {
    return [...this.doors.keys()].map((address) => `${address}:${this.port}`);
  }

  async open(): Promise<void> {
    const wanted = this.findAddresses();
    // Comes before the check for an empty list, so that doors of a network that was left are shut
    // even when the call then fails.
    for (const address of this.doors.keys()) if (!wanted.includes(address)) this.shut(address);
    if (wanted.length === 0) {
      throw new Refusal(409, 'no_home_network', 'This computer is in no home network.');
    }
    for (const address of wanted) {
      // A door is kept only once it listens. If one address fails, those opened before it stay,
      // and the next call tries just the missing ones.
      if (!this.doors.has(address)) this.doors.set(address, await this.listen(address));
    }
  }

  close(): void {
    for (const address of this.doors.keys()) this.shut(address);
  }

  private listen(address: string): Promise<Door> {
    return openDoor(this.server, 'wifi', address, this.port).catch((error: Error) => {
      const text = `Tolva cannot listen at ${address}:${this.port}. ${error.message}`;
      throw new Refusal(409, 'home_address_taken', text);
    });
  }

  private shut(address: string): void {
    this.doors.get(address)?.shut();
    this.doors.delete(address);
  }
}
