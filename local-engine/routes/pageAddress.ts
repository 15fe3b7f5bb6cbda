import type { Context } from 'hono';
import { isPrivateOrLocalHost } from '../../src/engine/hosts';
import { pageOrigin, SANDBOX_HOST } from '../base/http/requestGuard';
import type { ApiEnv } from '../context';

/** Who can open a published page, the largest audience first. */
const AUDIENCES = ['everybody', 'home', 'devices', 'phones', 'here'] as const;
type Audience = (typeof AUDIENCES)[number];

interface PageAddress {
  origin: string;
  audience: Audience;
}

export interface Origins {
  /** The origin of the current request. */
  requested: string;
  home: string | null;
  tailnet: string | null;
  own: string | null;
  /** Whether other computers, and not only phones, may use the tailnet address. */
  allowsComputers: boolean;
}

function audienceOf(origin: string, { home, tailnet, allowsComputers }: Origins): Audience {
  if (origin === home) return 'home';
  if (origin === tailnet) return allowsComputers ? 'devices' : 'phones';
  const { hostname } = new URL(origin);
  if (/^(127\.|localhost$|.*\.localhost$)/.test(hostname)) return 'here';
  return isPrivateOrLocalHost(hostname) ? 'home' : 'everybody';
}

/**
 * Returns the address that the most people can open, or null if the engine is reachable only from
 * this computer.
 */
export function findPublicAddress(origins: Origins): PageAddress | null {
  const { requested, own, home, tailnet } = origins;
  const found = [own, requested, home, tailnet]
    .filter((origin) => origin !== null)
    .map((origin) => ({ origin, audience: audienceOf(origin, origins) }))
    .filter(({ audience }) => audience !== 'here')
    .sort((a, b) => AUDIENCES.indexOf(a.audience) - AUDIENCES.indexOf(b.audience));
  return found[0] ?? null;
}

export function getPublicAddress(c: Context<ApiEnv>): PageAddress | null {
  const { remoteAccess } = c.var.workspace;
  const allowsComputers = remoteAccess.describe().routes.tailscale.computers;
  return findPublicAddress({ ...remoteAccess.origins, requested: pageOrigin(c), allowsComputers });
}

export const getPageAddress = (c: Context<ApiEnv>): PageAddress =>
  getPublicAddress(c) ?? {
    origin: `http://${SANDBOX_HOST}:${c.var.workspace.settings.port}`,
    audience: 'here',
  };
