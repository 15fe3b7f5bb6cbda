/*
 * Keeps a workspace's desktop, password included, as JSON in an encrypted secret. A saved desktop
 * takes precedence over the one in the settings.
 */
import type { Workspace } from '../../context';
import { isComputerOwner } from '../../people/access';
import {
  decryptSecret,
  deleteSecret,
  listSecrets,
  saveSecret,
} from '../../workspaces/vault/secrets';
import type { Desktop } from './openDesktop';

const SECRET_NAME = 'primary';

/** Returns the desktop that the user has connected, else the one from the engine's settings. */
export function findDesktop(w: Workspace): Desktop | undefined {
  const [saved] = listSecrets(w, 'desktop');
  if (saved) return JSON.parse(decryptSecret(w, 'desktop', saved.id));
  // The desktop in the settings is offered to the computer's owner only; others get undefined.
  return isComputerOwner(w) ? w.settings.desktop : undefined;
}

export function saveDesktop(w: Workspace, desktop: Desktop): void {
  saveSecret(w, {
    kind: 'desktop',
    name: SECRET_NAME,
    value: JSON.stringify(desktop),
    facts: { bots: [] },
  });
}

export function deleteDesktop(w: Workspace): void {
  // Deletes by kind, whatever the secret's name.
  for (const { id } of listSecrets(w, 'desktop')) deleteSecret(w, 'desktop', id);
}
