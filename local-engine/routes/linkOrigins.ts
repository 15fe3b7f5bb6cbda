import type { Context } from 'hono';
import { isLocalhostName } from '../../src/engine/hosts';
import { pageOrigin } from '../base/http/requestGuard';
import type { ApiEnv } from '../context';
import { getPublicAddress } from './pageAddress';

/**
 * The origin for links to another device of the same person. The tailnet address works
 * everywhere, while a loopback name leads each device to itself.
 */
export function getDeviceOrigin(c: Context<ApiEnv>): string {
  const origin = pageOrigin(c);
  const { tailnet, home, own } = c.var.workspace.remoteAccess.origins;
  return isLocalhostName(new URL(origin).hostname) ? (tailnet ?? home ?? own ?? origin) : origin;
}

/** The origin for links to other people, who may be anywhere. */
export const getGuestOrigin = (c: Context<ApiEnv>): string =>
  getPublicAddress(c)?.origin ?? getDeviceOrigin(c);
