import type { MiddlewareHandler } from 'hono';
import { ApiError } from '../base/http/apiError';
import type { ApiEnv, Workspace } from '../context';
import { type Caller, LOOPBACK_ACCOUNT } from './sessions';

/**
 * What a call requires of its session. `client` may chat and approve, `admin` may manage the
 * account, and `computer` may manage what belongs to the engine's computer and its network.
 */
export type Permission = 'client' | 'admin' | 'computer';

/**
 * Programs, files, local models and the local network belong to the account of the computer's
 * owner. Check this where they are used as well: a bot may work with settings from long ago.
 */
export const isComputerOwner = ({ accountId }: Pick<Workspace, 'accountId'>): boolean =>
  accountId === LOOPBACK_ACCOUNT;

export function requireComputerOwner(w: Pick<Workspace, 'accountId'>): void {
  if (isComputerOwner(w)) return;
  const text = 'This uses the computer on which Tolva runs. Only its owner may do that.';
  throw new ApiError(403, 'not_your_computer', text);
}

/** Whether a device may manage the account. Only then may it also see links that let people in. */
export const hasFullRights = ({ scopes }: Pick<Caller, 'scopes'>): boolean =>
  scopes.includes('admin');

export function requireAdmin(caller: Caller): void {
  if (hasFullRights(caller)) return;
  const text = 'This device may chat and approve. Change this on a device with full rights.';
  throw new ApiError(403, 'not_allowed', text);
}

/** Middleware that lets only callers with the permission pass. */
export const requirePermission =
  (permission: Permission): MiddlewareHandler<ApiEnv> =>
  (c, next) => {
    if (permission !== 'client') requireAdmin(c.var.caller);
    if (permission === 'computer') requireComputerOwner(c.var.workspace);
    return next();
  };
