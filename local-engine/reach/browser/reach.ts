import { lookup } from 'node:dns/promises';
import { BlockList, connect, isIP, type Socket } from 'node:net';
import { networkInterfaces } from 'node:os';
import { SocksClient } from 'socks';
import type { Settings } from '../../settings';
import { familyOf, isAround } from '../connectors/nextDoor';
import { isOwnAddress } from '../connectors/outside';

/** Why a page may not be opened. */
export class Barred extends Error {}

const OWN = 'No page may reach Tolva itself.';
export const NETWORK_IS_CLOSED =
  'This address lies in your own network. To open it, allow “Local network access” in the settings of Tolva, under “Computers and browser”.';

export interface Way {
  settings: Settings;
  mayReachNetwork: boolean;
  /** Through which the user wants the browser to go. */
  proxy: { host: string; port: number } | null;
  /** In the user's language. */
  say: (text: string) => string;
}

function isOfThisComputer(address: string): boolean {
  const own = new BlockList();
  own.addSubnet('0.0.0.0', 8, 'ipv4');
  own.addSubnet('127.0.0.0', 8, 'ipv4');
  own.addSubnet('::', 127, 'ipv6');
  for (const one of Object.values(networkInterfaces()).flat()) {
    if (one) own.addAddress(one.address, familyOf(one.address));
  }
  return own.check(address, familyOf(address));
}

/** The addresses behind a name, if all of them may be reached. */
async function findAddresses(host: string, port: number, { settings, mayReachNetwork }: Way) {
  const name = isIP(host) === 6 ? `[${host}]` : host;
  if (isOwnAddress(settings, `http://${name}:${port}`)) throw new Barred(OWN);
  const found = await lookup(host.endsWith('.localhost') ? 'localhost' : host, { all: true });
  for (const { address } of found) {
    if (port === settings.port && isOfThisComputer(address)) throw new Barred(OWN);
    if (!mayReachNetwork && isAround(address)) {
      throw new Barred(NETWORK_IS_CLOSED);
    }
  }
  return found;
}

/** Connects with what stands behind a name at this moment. The address that was looked at is the one
 * that is used: a page can change at any time where its name leads. */
export async function reach(host: string, port: number, way: Way): Promise<Socket> {
  const addresses = await findAddresses(host, port, way);
  const [first] = addresses.toSorted((one, other) => one.family - other.family);
  if (way.proxy) {
    const { socket } = await SocksClient.createConnection({
      proxy: { ...way.proxy, type: 5 },
      command: 'connect',
      destination: { host: first?.address ?? '', port },
    });
    return socket;
  }
  return new Promise((resolve, reject) => {
    const socket = connect({
      host,
      port,
      lookup: (_, { all }, found) =>
        all ? found(null, addresses) : found(null, first?.address ?? '', first?.family),
    });
    socket.once('connect', () => resolve(socket)).once('error', reject);
  });
}
