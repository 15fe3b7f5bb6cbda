/*
 * Keeps the user's connected desktop as JSON among the workspace's secrets of kind 'desktop', and
 * reads it back when a line to it is opened.
 */
import type { Workspace } from '../../context';
import { deleteSecret, keepSecret, listSecrets, openSecret } from '../../homes/safe/secrets';
import { ownsComputer } from '../../people/access';
import type { Desktop } from './openDesktop';

const name = 'primary';

/** The desktop that the user has connected, else the one that the engine was started with. */
export function findDesktop(w: Workspace): Desktop | undefined {
  const [own] = listSecrets(w, 'desktop');
  if (own) return JSON.parse(openSecret(w, 'desktop', own.id));
  // Without a kept desktop, a workspace for which `ownsComputer` is false gets undefined, and
  // `offerSeat` answers that with a 404.
  return ownsComputer(w) ? w.settings.desktop : undefined;
}

export function keepDesktop(w: Workspace, desktop: Desktop): void {
  keepSecret(w, { kind: 'desktop', name, value: JSON.stringify(desktop), facts: { bots: [] } });
}

export function forgetDesktop(w: Workspace): void {
  for (const { id } of listSecrets(w, 'desktop')) deleteSecret(w, 'desktop', id);
}
