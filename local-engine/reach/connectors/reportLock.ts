import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { reportIncident } from '../../homes/threads/incidents';
import { isLocked } from './ask';

/** Tells the person that a server has shut its bots out. An outage passes by itself. */
export function reportLock(w: Workspace, name: string, error: unknown): void {
  if (!isLocked(error)) return;
  const incident = {
    cause: `server:${name}:${error.reason}`,
    text: 'Your bots cannot use **{name}**: {reason}\n\nYou can put this right in the settings, under “Skills & MCP”.',
    values: { name, reason: phrase(w, error.text, error.values) },
  };
  w.db.attempt(() => reportIncident(w, incident));
}
