import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { reportIncident } from '../../workspaces/threads/incidents';
import { isAuthFailure } from './serverRequests';

/**
 * Notifies the user if a server needs a new key or sign-in. Outages are not reported, because
 * they usually end by themselves.
 */
export function reportAuthFailure(w: Workspace, name: string, error: unknown): void {
  if (!isAuthFailure(error)) return;
  const incident = {
    cause: `server:${name}:${error.reason}`,
    text: 'Your bots cannot use **{name}**: {reason}\n\nYou can fix this under Settings → All settings → Skills & MCP.',
    values: { name, reason: translate(w, error.text, error.values) },
  };
  w.db.attempt(() => reportIncident(w, incident));
}
