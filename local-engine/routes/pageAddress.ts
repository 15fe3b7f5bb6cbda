import type { Context } from 'hono';
import { isPrivateOrLocalHost } from '../../src/engine/hosts';
import { pageOrigin, SANDBOX_HOST } from '../base/http/guard';
import type { ApiEnv } from '../context';

/** Who can open a published page, the most people first. */
const AUDIENCES = ['everybody', 'home', 'devices', 'phones', 'here'] as const;
type Audience = (typeof AUDIENCES)[number];

interface PageAddress {
  origin: string;
  audience: Audience;
}

export interface Ways {
  /** Of whoever asks. */
  asked: string;
  home: string | null;
  tailnet: string | null;
  own: string | null;
  /** Whether other computers may come by the tailnet, too. */
  letsComputersIn: boolean;
}

function audienceOf(origin: string, { home, tailnet, letsComputersIn }: Ways): Audience {
  if (origin === home) return 'home';
  if (origin === tailnet) return letsComputersIn ? 'devices' : 'phones';
  const { hostname } = new URL(origin);
  if (/^(127\.|localhost$|.*\.localhost$)/.test(hostname)) return 'here';
  return isPrivateOrLocalHost(hostname) ? 'home' : 'everybody';
}

/** The address at which the most people find this engine; null where it is only for this computer. */
export function widestAddress(ways: Ways): PageAddress | null {
  const { asked, own, home, tailnet } = ways;
  const found = [own, asked, home, tailnet]
    .filter((origin) => origin !== null)
    .map((origin) => ({ origin, audience: audienceOf(origin, ways) }))
    .filter(({ audience }) => audience !== 'here')
    .sort((a, b) => AUDIENCES.indexOf(a.audience) - AUDIENCES.indexOf(b.audience));
  return found[0] ?? null;
}

export function widestAddressNow(c: Context<ApiEnv>): PageAddress | null {
  const { outside } = c.var.workspace;
  const letsComputersIn = outside.describe().routes.tailscale.computers;
  return widestAddress({ ...outside.origins, asked: pageOrigin(c), letsComputersIn });
}

/** Where published pages open, and for whom. */
export const pageAddress = (c: Context<ApiEnv>): PageAddress =>
  widestAddressNow(c) ?? {
    origin: `http://${SANDBOX_HOST}:${c.var.workspace.settings.port}`,
    audience: 'here',
  };
