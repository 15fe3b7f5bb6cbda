import type { MiddlewareHandler } from 'hono';
import { Refusal } from '../base/http/refusal';
import type { ApiEnv, Workspace } from '../context';
import { type Caller, LOOPBACK_ACCOUNT } from './sessions';

/** What a call asks of the session that it comes with: `client` chats and approves, `admin` manages
 * the account, `computer` manages what the engine finds on its own computer and around it. */
export type Right = 'client' | 'admin' | 'computer';

/** Programs, files, local models and the network around belong to the account of this computer's
 * owner. Ask also where they are used: a bot works with what was set up long before. */
export const ownsComputer = ({ accountId }: Pick<Workspace, 'accountId'>): boolean =>
  accountId === LOOPBACK_ACCOUNT;

export function needComputer(w: Pick<Workspace, 'accountId'>): void {
  if (ownsComputer(w)) return;
  const text = 'This uses the computer on which Tolva runs. Only its owner may do that.';
  throw new Refusal(403, 'not_your_computer', text);
}

export function needAdmin({ scopes }: Caller): void {
  if (scopes.includes('admin')) return;
  const text = 'This device may chat and approve. Change this on a device with full rights.';
  throw new Refusal(403, 'not_allowed', text);
}

/** Stands before a call and lets in only who has its right. */
export const door =
  (right: Right): MiddlewareHandler<ApiEnv> =>
  (c, next) => {
    if (right !== 'client') needAdmin(c.var.caller);
    if (right === 'computer') needComputer(c.var.workspace);
    return next();
  };
