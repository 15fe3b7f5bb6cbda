import { lookup as lookupAny } from 'node:dns';
import { lookup } from 'node:dns/promises';
import type { LookupFunction } from 'node:net';
import { isLocalOrPrivateHost } from '../../src/engine/connectors/localHosts';
import { createPacer } from '../base/letOthersPass';
import type { Workspace } from '../context';
import { isComputerOwner, requireComputerOwner } from '../people/access';
import { fetchPublic, lookupPublic } from './connectors/fetchPublic';
import { isLocalAddress } from './connectors/localAddresses';

// Only the owner of this computer may connect to services on it and to its local network. For all
// other users the address is checked first. The engine then connects to exactly this address,
// because the host name could lead to another one a moment later.

const resolveAddresses = async (host: string): Promise<string[]> => {
  const found = await lookup(host.replace(/^\[|\]$/g, ''), { all: true }).catch(() => []);
  return found.toSorted((one, other) => one.family - other.family).map(({ address }) => address);
};

/**
 * Used as the address of a host that cannot be resolved, so that the connection fails by itself.
 */
const UNRESOLVED_HOST = 'nowhere.invalid';

/**
 * Returns whether a host is this computer or in its network. If the host cannot be resolved now,
 * its name decides.
 */
export async function isLocalHost(host: string): Promise<boolean> {
  const addresses = await resolveAddresses(host);
  return addresses.length > 0 ? addresses.some(isLocalAddress) : isLocalOrPrivateHost(host);
}

export const canAccessHost = async (w: Workspace, host: string): Promise<boolean> =>
  isComputerOwner(w) || !(await resolveAddresses(host)).some(isLocalAddress);

export async function requireHostAccess(w: Workspace, host: string): Promise<void> {
  if (!(await canAccessHost(w, host))) requireComputerOwner(w);
}

/** Returns the address to connect to for a host that the user entered. */
export async function resolveAllowedAddress(w: Workspace, host: string): Promise<string> {
  if (isComputerOwner(w)) return host;
  const addresses = await resolveAddresses(host);
  if (addresses.some(isLocalAddress)) requireComputerOwner(w);
  return addresses[0] ?? UNRESOLVED_HOST;
}

/** Returns the `fetch` for addresses that the user entered. */
export const fetchFor = (w: Workspace): typeof fetch => (isComputerOwner(w) ? fetch : fetchPublic);

/** Returns the DNS lookup for other connections, such as sockets. */
export const lookupFor = (w: Workspace): LookupFunction =>
  isComputerOwner(w) ? lookupAny : lookupPublic;

/**
 * Throws if a URL anywhere in the fields is not allowed. Check settings when they are saved and
 * again when they are used, because they may also come from a backup.
 */
export async function requireUrlAccess(
  w: Workspace,
  fields: object,
  pause = createPacer(),
): Promise<void> {
  for (const value of Object.values(fields)) {
    if (typeof value === 'object' && value) await requireUrlAccess(w, value, pause);
    // Uses the URL parser, because a request also ignores line breaks within a URL.
    // The first check is much faster, which counts when there are thousands of values.
    if (typeof value !== 'string' || !value.includes(':') || !URL.canParse(value)) continue;
    await pause();
    const { protocol, hostname } = new URL(value);
    if (/^(https?|wss?):$/.test(protocol)) await requireHostAccess(w, hostname);
  }
}
