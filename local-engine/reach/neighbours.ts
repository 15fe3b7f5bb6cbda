import { lookup as lookupAny } from 'node:dns';
import { lookup } from 'node:dns/promises';
import type { LookupFunction } from 'node:net';
import type { Workspace } from '../context';
import { needComputer, ownsComputer } from '../people/access';
import { fetchOutside, lookupOutside } from './connectors/fetchOutside';
import { isAround } from './connectors/nextDoor';

// Only the owner of this computer is led to what runs on it or stands around it. A name that somebody else
// gives can lead elsewhere at any moment, so they connect to the address that was looked at.

const findAddresses = async (host: string): Promise<string[]> => {
  const found = await lookup(host.replace(/^\[|\]$/g, ''), { all: true }).catch(() => []);
  return found.toSorted((one, other) => one.family - other.family).map(({ address }) => address);
};

/** For a name that leads nowhere: to connect with it fails by itself. */
const NOWHERE = 'nowhere.invalid';

export const mayReach = async (w: Workspace, host: string): Promise<boolean> =>
  ownsComputer(w) || !(await findAddresses(host)).some(isAround);

export async function needReachable(w: Workspace, host: string): Promise<void> {
  if (!(await mayReach(w, host))) needComputer(w);
}

/** Where to connect for a host that this person has named. */
export async function reachableAddress(w: Workspace, host: string): Promise<string> {
  if (ownsComputer(w)) return host;
  const addresses = await findAddresses(host);
  if (addresses.some(isAround)) needComputer(w);
  return addresses[0] ?? NOWHERE;
}

/** By what a server is asked that this person has named. */
export const fetchFor = (w: Workspace): typeof fetch => (ownsComputer(w) ? fetch : fetchOutside);

/** The same for connections that are no requests. */
export const lookupFor = (w: Workspace): LookupFunction =>
  ownsComputer(w) ? lookupAny : lookupOutside;

/** The same for every address among settings. Ask when they are sent and, as a backup may have brought
 * them, where they are used. */
export async function needReachableIn(w: Workspace, fields: object): Promise<void> {
  for (const value of Object.values(fields)) {
    if (typeof value === 'object' && value) await needReachableIn(w, value);
    // Read as a request reads it, which leaves out line breaks also within a word.
    if (typeof value !== 'string' || !URL.canParse(value)) continue;
    const { protocol, hostname } = new URL(value);
    if (/^(https?|wss?):$/.test(protocol)) await needReachable(w, hostname);
  }
}
