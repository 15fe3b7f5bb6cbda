/*
 * Opens the connections of pages and decides which hosts they may reach. A host name is resolved
 * once, every address found is checked against the policy, and the socket or the SOCKS proxy then
 * gets only those addresses. Refusals are thrown as AddressBlockedError, before any connection is
 * made.
 */
import { lookup } from 'node:dns/promises';
import { BlockList, connect, isIP, type Socket } from 'node:net';
import { networkInterfaces } from 'node:os';
import { SocksClient } from 'socks';
import type { Settings } from '../../settings';
import { isOwnAddress } from '../connectors/guardedFetch';
import { getAddressFamily, isLocalAddress } from '../connectors/localAddresses';

/**
 * Tells a refusal by the policy from a failed lookup or connection, whose errors pass through
 * unchanged.
 */
export class AddressBlockedError extends Error {}

const ENGINE_IS_BLOCKED = 'No page may reach Tolva itself.';
export const LOCAL_NETWORK_IS_BLOCKED =
  'This address is on your own network. To open it, allow “Local network access” under Settings → All settings → Computers and browser.';

const NETWORK_IS_CLOSED =
  'This address is on the network of the computer’s owner. Only their own bots can open it.';

export interface EgressPolicy {
  settings: Settings;
  /**
   * Opens the local network, but never the engine, which is checked separately.
   */
  mayReachNetwork: boolean;
  /** Whether the user could allow this for the bot. */
  canAllowNetwork: boolean;
  /** The user's SOCKS proxy. */
  proxy: { host: string; port: number } | null;
  translate: (text: string) => string;
}

/**
 * Whether an address leads to this computer. The subnet ::/127 holds both :: and ::1. The
 * interfaces are read on each call, because they change, for example when a VPN connects.
 */
function isOwnInterface(address: string): boolean {
  const ownAddresses = new BlockList();
  ownAddresses.addSubnet('0.0.0.0', 8, 'ipv4');
  ownAddresses.addSubnet('127.0.0.0', 8, 'ipv4');
  ownAddresses.addSubnet('::', 127, 'ipv6');
  for (const one of Object.values(networkInterfaces()).flat()) {
    if (one) ownAddresses.addAddress(one.address, getAddressFamily(one.address));
  }
  return ownAddresses.check(address, getAddressFamily(address));
}

/** Resolves a host name. Throws if any of its addresses is blocked. */
async function resolveAllowed(
  host: string,
  port: number,
  { settings, mayReachNetwork, canAllowNetwork }: EgressPolicy,
) {
  // An IPv6 address needs brackets in a URL, or its colons would be mixed up with the port.
  const name = isIP(host) === 6 ? `[${host}]` : host;
  // Comes before the lookup, so the engine's host names are refused whatever they resolve to.
  if (isOwnAddress(settings, `http://${name}:${port}`))
    throw new AddressBlockedError(ENGINE_IS_BLOCKED);
  // System resolvers do not all know names such as any.localhost.
  const found = await lookup(host.endsWith('.localhost') ? 'localhost' : host, { all: true });
  for (const { address } of found) {
    // Only the engine's own port is closed here. Other ports of this computer fall under the rule
    // for the local network.
    if (port === settings.port && isOwnInterface(address))
      throw new AddressBlockedError(ENGINE_IS_BLOCKED);
    if (!mayReachNetwork && isLocalAddress(address)) {
      throw new AddressBlockedError(canAllowNetwork ? LOCAL_NETWORK_IS_BLOCKED : NETWORK_IS_CLOSED);
    }
  }
  return found;
}

/**
 * Connects to a host if that is allowed. It connects to the addresses that were checked, because
 * a page can change its DNS records at any time.
 */
export async function connectToHost(
  host: string,
  port: number,
  policy: EgressPolicy,
): Promise<Socket> {
  const addresses = await resolveAllowed(host, port, policy);
  // Puts IPv4 first, as the proxy gets a single address and cannot fall back to another.
  const [first] = addresses.toSorted((one, other) => one.family - other.family);
  if (policy.proxy) {
    const { socket } = await SocksClient.createConnection({
      proxy: { ...policy.proxy, type: 5 },
      command: 'connect',
      destination: { host: first?.address ?? '', port },
    });
    return socket;
  }
  return new Promise((resolve, reject) => {
    const socket = connect({
      host,
      port,
      // Replaces the DNS lookup of the socket with the checked result. Node asks for all addresses
      // if it may try them in turn, otherwise for one.
      lookup: (_, { all }, found) =>
        all ? found(null, addresses) : found(null, first?.address ?? '', first?.family),
    });
    socket.once('connect', () => resolve(socket)).once('error', reject);
  });
}
