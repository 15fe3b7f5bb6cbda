import type { Context, MiddlewareHandler } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import type { ApiEnv, Engine } from '../context';
import { lookUpInvite, needOpen } from '../sharing/invites';
import { SharingRefusal } from '../sharing/refusals';
import { openInvite } from './invites';

const DAY = 24 * 3600;

/** Cookies know no ports, so each engine on this machine uses a name of its own. */
const nameOf = ({ settings }: Pick<Engine, 'settings'>): string => `tolva_invite_${settings.port}`;

/** Notes by which link or code somebody comes: whoever is invited to a bot or a room may open an account
 * for it. */
export function keepInvite(engine: Pick<Engine, 'settings'>, c: Context, invite: string): void {
  const options = { path: '/api', httpOnly: true, sameSite: 'Lax', maxAge: DAY } as const;
  setCookie(c, nameOf(engine), invite, options);
}

export const noteInvite =
  (engine: Engine): MiddlewareHandler<ApiEnv> =>
  async (c, next) => {
    const token = c.req.param('token') ?? '';
    await next();
    keepInvite(engine, c, token);
  };

/** Whether somebody without an account has come by a link that still lets people in. */
export function comesInvited(engine: Engine, c: Context): boolean {
  const token = getCookie(c, nameOf(engine));
  if (!token) return false;
  return (
    isOpen(() => openInvite(engine, token)) ||
    isOpen(() => needOpen(engine, lookUpInvite(engine, token)))
  );
}

function isOpen(look: () => unknown): boolean {
  try {
    look();
    return true;
  } catch (error) {
    if (error instanceof SharingRefusal) return false;
    throw error;
  }
}
