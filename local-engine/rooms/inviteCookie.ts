import type { Context, MiddlewareHandler } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import type { ApiEnv, Engine } from '../context';
import { requireInviteByCode, requireOpenInvite } from '../sharing/botInvites';
import { SharingError } from '../sharing/sharingErrors';
import { requireOpenRoomInvite, requireRecipient } from './roomInvites';

const DAY = 24 * 3600;

/** Cookies are shared between ports, so each engine on this machine uses a name of its own. */
const cookieNameOf = ({ settings }: Pick<Engine, 'settings'>): string =>
  `tolva_invite_${settings.port}`;

/**
 * Remembers the link or code that a visitor has opened. People who are invited to a bot or a room
 * may create an account for it.
 */
export function saveInviteCookie(
  engine: Pick<Engine, 'settings'>,
  c: Context,
  invite: string,
): void {
  const options = { path: '/api', httpOnly: true, sameSite: 'Lax', maxAge: DAY } as const;
  setCookie(c, cookieNameOf(engine), invite, options);
}

export const inviteCookieMiddleware =
  (engine: Engine): MiddlewareHandler<ApiEnv> =>
  async (c, next) => {
    const token = c.req.param('token') ?? '';
    await next();
    saveInviteCookie(engine, c, token);
  };

/**
 * Returns the id of the invite that the visitor has opened, as long as it lets in new people with
 * this address.
 */
export function findInviteOfVisitor(engine: Engine, c: Context, email: string): string | undefined {
  const token = getCookie(c, cookieNameOf(engine));
  if (!token) return undefined;
  return (
    idIfOpen(() => {
      const invite = requireOpenRoomInvite(engine, token);
      requireRecipient(invite, email);
      return invite;
    }) ??
    idIfOpen(() => {
      const invite = requireInviteByCode(engine, token);
      requireOpenInvite(engine, invite);
      return invite;
    })
  );
}

function idIfOpen(findInvite: () => { id: string }): string | undefined {
  try {
    return findInvite().id;
  } catch (error) {
    if (error instanceof SharingError) return undefined;
    throw error;
  }
}
