import type { Context } from 'hono';
import { isLoopbackName, pageOrigin } from '../base/http/guard';
import type { ApiEnv } from '../context';

/** The address for links that somebody else opens. The name by which the owner comes at this computer
 * leads everybody to their own. */
export function guestOrigin(c: Context<ApiEnv>): string {
  const origin = pageOrigin(c);
  if (!isLoopbackName(new URL(origin).host)) return origin;
  return c.var.workspace.outside.origin ?? origin;
}
