import type { Context } from 'hono';
import { leadsToItself } from '../../src/engine/leadsToItself';
import { pageOrigin } from '../base/http/guard';
import type { ApiEnv } from '../context';
import { widestAddressNow } from './pageAddress';

/** For another device of the same person, which finds the tailnet from everywhere. The names by which
 * people come at this computer lead everybody to their own. */
export function deviceOrigin(c: Context<ApiEnv>): string {
  const origin = pageOrigin(c);
  const { tailnet, home, own } = c.var.workspace.outside.origins;
  return leadsToItself(new URL(origin).hostname) ? (tailnet ?? home ?? own ?? origin) : origin;
}

/** For somebody else, who may be anywhere. */
export const guestOrigin = (c: Context<ApiEnv>): string =>
  widestAddressNow(c)?.origin ?? deviceOrigin(c);
