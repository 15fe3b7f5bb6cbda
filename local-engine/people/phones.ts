import type { Workspace } from '../context';
import { listSessions } from './sessions';

const wayNames = { wifi: 'Wi‑Fi', tailscale: 'Tailscale' };

/** The phones among the signed-in devices, and which of them are here now. */
export const listPhones = (w: Workspace) =>
  listSessions(w)
    .filter(({ agent }) => /Android|iPhone|iPad|Mobile/.test(agent))
    .map(({ id, label, lastSeenAt }) => {
      const call = w.openCalls.find(id);
      return {
        id,
        name: label,
        lastSeenAt,
        isHere: call !== null,
        route: call?.way ? wayNames[call.way] : undefined,
      };
    });
