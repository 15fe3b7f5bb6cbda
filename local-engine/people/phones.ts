import type { Workspace } from '../context';
import { listSessions, systemOf } from './sessions';

const wayNames = { wifi: 'Wi‑Fi', tailscale: 'Tailscale' };

/** The phones among the signed-in devices, and which of them are here now. */
export const listPhones = (w: Workspace) =>
  listSessions(w)
    .filter(({ agent }) => /Android|iPhone|iPad|Mobile/.test(agent))
    .map(({ id, label, agent, lastSeenAt }) => {
      const call = w.openCalls.find(id);
      const system = systemOf(agent) ?? '';
      return {
        id,
        // Codes for phones all give the same label.
        name: label.includes(system) ? label : `${label} · ${system}`,
        lastSeenAt,
        isHere: call !== null,
        route: call?.way ? wayNames[call.way] : undefined,
      };
    });
