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

/** The same for every address among the settings that somebody sends. */
export async function needReachableIn(w: Workspace, fields: object): Promise<void> {
  for (const value of Object.values(fields)) {
    if (typeof value === 'object' && value) await needReachableIn(w, value);
    if (typeof value !== 'string' || !/^(https?|wss?):/i.test(value.trim())) continue;
    if (URL.canParse(value)) await needReachable(w, new URL(value).hostname);
  }
}
