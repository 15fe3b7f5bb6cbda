import { lookup } from 'node:dns/promises';
import type { Workspace } from '../context';
import { needComputer, ownsComputer } from '../people/access';
import { isInside } from './connectors/outsideRequest';

/** Only the owner of this computer is led to what runs on it or stands around it. */
export async function mayReach(w: Workspace, host: string): Promise<boolean> {
  if (ownsComputer(w)) return true;
  // A name that leads nowhere fails by itself when it is used.
  const found = await lookup(host.replace(/^\[|\]$/g, ''), { all: true }).catch(() => []);
  return !found.some(({ address }) => isInside(address));
}

export async function needReachable(w: Workspace, host: string): Promise<void> {
  if (!(await mayReach(w, host))) needComputer(w);
}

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
