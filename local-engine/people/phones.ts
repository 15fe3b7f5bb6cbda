import type { Workspace } from '../context';
import { listSessions, systemOf } from './sessions';

const networkNames = { wifi: 'Wi‑Fi', tailscale: 'Tailscale' };

/** Returns the phones among the signed-in devices, and whether each is connected now. */
export const listPhones = (w: Workspace) =>
  listSessions(w)
    .filter(({ agent }) => /Android|iPhone|iPad|Mobile/.test(agent))
    .map(({ id, label, agent, lastSeenAt }) => {
      const call = w.openRequests.find(id);
      const system = systemOf(agent) ?? '';
      return {
        id,
        // All phones that were paired by code have the same label, so the system is added.
        name: label.includes(system) ? label : `${label} · ${system}`,
        lastSeenAt,
        isHere: call !== null,
        route: call?.network ? networkNames[call.network] : undefined,
      };
    });
