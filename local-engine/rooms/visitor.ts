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

/** By which link somebody has come, as long as it lets new people in. */
export function findInvitation(engine: Engine, c: Context): string | undefined {
  const token = getCookie(c, nameOf(engine));
  if (!token) return undefined;
  return (
    ifOpen(() => openInvite(engine, token)) ??
    ifOpen(() => {
      const invite = lookUpInvite(engine, token);
      needOpen(engine, invite);
      return invite;
    })
  );
}

function ifOpen(look: () => { id: string }): string | undefined {
  try {
    return look().id;
  } catch (error) {
    if (error instanceof SharingRefusal) return undefined;
    throw error;
  }
}
