import { upgradeWebSocket } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { isFromForeignPage, isPhonePage } from '../../base/http/guard';
import { Refusal } from '../../base/http/refusal';
import type { ApiEnv } from '../../context';
import { isSignedIn } from '../../people/sessions';
import { reachableAddress } from '../neighbours';
import { openDesktop } from './openDesktop';
import { findDesktop } from './ownDesktop';
import { type Claim, refuseHold, type ScreenHold } from './screenHold';
import { serveViewer, type ViewerRules } from './viewer';

const TICKET = 'tolva.ticket.';

interface Seat {
  path: string;
  maySteer: ViewerRules['maySteer'];
  whyOver?: ViewerRules['whyOver'];
  onClose?: ViewerRules['onClose'];
}

/** The rules of one who steers by a lease, or of a mere watcher. */
export function seatOf(hold: ScreenHold, claim: Claim | null): Omit<Seat, 'path'> {
  if (!claim) return { maySteer: () => false };
  const end = hold.whyOver(claim);
  if (end) throw refuseHold(end);
  return { maySteer: () => hold.whyOver(claim) === null, whyOver: () => hold.whyOver(claim) };
}

/** Connects to the desktop, and gives the ticket that joins a socket at `path` to it. */
export async function offerSeat(c: Context<ApiEnv>, { path, ...seat }: Seat): Promise<string> {
  const { workspace: w, caller } = c.var;
  const desktop = findDesktop(w);
  if (!desktop) throw new Refusal(404, 'no_active_screen', 'There is no desktop to watch.');
  const host = await reachableAddress(w, desktop.host);
  const line = await openDesktop({ ...desktop, host });
  const whyOver = () => (isSignedIn(w, caller) ? (seat.whyOver?.() ?? null) : 'signed_out');
  return w.desktops.issueTicket({
    accountId: w.accountId,
    path,
    line,
    rules: { ...seat, whyOver },
  });
}

/** The socket itself. Its ticket comes as a subprotocol, so that no address or log ever holds it. */
export const viewerSocket: MiddlewareHandler<ApiEnv> = (c, next) => {
  const offered = (c.req.header('sec-websocket-protocol') ?? '').split(/(?<!\s)\s*,\s*/);
  const ticket = offered.find((one) => one.startsWith(TICKET))?.slice(TICKET.length) ?? '';
  const { desktops, accountId, settings } = c.var.workspace;
  const isSocket = c.req.header('upgrade')?.toLowerCase() === 'websocket';
  // It reads and steers at once, so it is looked at like a call that changes something.
  const isForeign = isFromForeignPage({
    method: 'POST',
    host: c.req.header('host'),
    origin: c.req.header('origin'),
    fetchSite: c.req.header('sec-fetch-site'),
    fetchMode: c.req.header('sec-fetch-mode'),
  });
  const isOurPage = !isForeign || isPhonePage(c, settings.phonePages);
  const pass = isSocket && isOurPage && desktops.redeem(ticket, accountId, c.req.path);
  if (!pass) throw new Refusal(403, 'unauthorized', 'This ticket opens nothing.');
  // Also when the page goes before its socket has opened.
  c.env.incoming.socket.once('close', () => pass.line.socket.destroy());
  return upgradeWebSocket(() => serveViewer(pass.line, pass.rules))(c, next);
};
