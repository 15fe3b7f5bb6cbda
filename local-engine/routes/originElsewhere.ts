import type { Context } from 'hono';
import { isLoopbackName, pageOrigin } from '../base/http/guard';
import type { ApiEnv } from '../context';

type Ways = ('home' | 'tailnet' | 'own')[];

/** The address for links that open elsewhere: by the first way that is open. The name by which the owner
 * comes at this computer leads everybody to their own. */
function originElsewhere(c: Context<ApiEnv>, ways: Ways): string {
  const origin = pageOrigin(c);
  if (!isLoopbackName(new URL(origin).host)) return origin;
  const { origins } = c.var.workspace.outside;
  const open = ways.find((way) => origins[way]);
  return (open && origins[open]) ?? origin;
}

/** For somebody else, who may come to the same home but shares no tailnet. */
export const guestOrigin = (c: Context<ApiEnv>): string =>
  originElsewhere(c, ['home', 'tailnet', 'own']);

/** For another device of the same person, which finds the tailnet from everywhere. */
export const deviceOrigin = (c: Context<ApiEnv>): string =>
  originElsewhere(c, ['tailnet', 'home', 'own']);
