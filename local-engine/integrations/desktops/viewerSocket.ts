/*
 * Lets a signed-in user watch a desktop in the browser, and control it while a lease allows that.
 * The connection to the desktop is opened first, in `createViewerTicket`, and is kept with the
 * rights under a ticket for one account and one path. `viewerSocket` later redeems that ticket and
 * joins the waiting connection to the new web socket.
 */
import { upgradeWebSocket } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { ApiError } from '../../base/http/apiError';
import { isCrossOriginRequest, isPhoneAppPage } from '../../base/http/requestGuard';
import type { ApiEnv } from '../../context';
import { isSignedIn } from '../../people/sessions';
import { resolveAllowedAddress } from '../networkAccess';
import { serveViewer, type ViewerRights } from './desktopViewer';
import { openDesktop } from './openDesktop';
import { findDesktop } from './savedDesktop';
import { type LeaseClaim, leaseError, type ScreenControl } from './screenControl';

const TICKET_PREFIX = 'tolva.ticket.';

interface ViewerOptions {
  path: string;
  canControl: ViewerRights['canControl'];
  getCloseReason?: ViewerRights['getCloseReason'];
  onClose?: ViewerRights['onClose'];
}

export function getViewerRights(
  control: ScreenControl,
  claim: LeaseClaim | null,
): Omit<ViewerOptions, 'path'> {
  // Without a claim the viewer can only watch, and no lease can end the viewing.
  if (!claim) return { canControl: () => false };
  const errorCode = control.findLeaseError(claim);
  if (errorCode) throw leaseError(errorCode);
  return {
    // Both rights are functions, so that a lease lost after the ticket was issued also counts.
    canControl: () => control.findLeaseError(claim) === null,
    getCloseReason: () => control.findLeaseError(claim),
  };
}

export async function createViewerTicket(
  c: Context<ApiEnv>,
  { path, ...rights }: ViewerOptions,
): Promise<string> {
  const { workspace: w, caller } = c.var;
  const desktop = findDesktop(w);
  if (!desktop) throw new ApiError(404, 'no_active_screen', 'There is no desktop to watch.');
  const host = await resolveAllowedAddress(w, desktop.host);
  const connection = await openDesktop({ ...desktop, host });
  // Being signed out comes before any reason from the lease. Viewers without a claim have no
  // reason of their own, hence the null.
  const getCloseReason = () =>
    isSignedIn(w, caller) ? (rights.getCloseReason?.() ?? null) : 'signed_out';
  return w.desktops.issueTicket({
    accountId: w.accountId,
    path,
    connection,
    rights: { ...rights, getCloseReason },
  });
}

/**
 * Opens the viewer's web socket. The ticket is sent as a subprotocol, so that it appears in no
 * address and no log.
 */
export const viewerSocket: MiddlewareHandler<ApiEnv> = (c, next) => {
  // The lookbehind lets a match start only at the beginning of a run of spaces, so that a long run
  // is scanned once.
  const offered = (c.req.header('sec-websocket-protocol') ?? '').split(/(?<!\s)\s*,\s*/);
  const ticket =
    offered.find((one) => one.startsWith(TICKET_PREFIX))?.slice(TICKET_PREFIX.length) ?? '';
  const { desktops, accountId, settings } = c.var.workspace;
  const isSocket = c.req.header('upgrade')?.toLowerCase() === 'websocket';
  // The socket also sends input, so it is checked like a POST request.
  const isForeign = isCrossOriginRequest({
    method: 'POST',
    host: c.req.header('host'),
    origin: c.req.header('origin'),
    fetchSite: c.req.header('sec-fetch-site'),
    fetchMode: c.req.header('sec-fetch-mode'),
  });
  const isOurPage = !isForeign || isPhoneAppPage(c, settings.phonePages);
  // The ticket comes last, so a request that fails an earlier check does not reach `redeemTicket`.
  const pass = isSocket && isOurPage && desktops.redeemTicket(ticket, accountId, c.req.path);
  if (!pass) throw new ApiError(403, 'unauthorized', 'This ticket is not valid.');
  // Also closes the connection to the desktop if the client disconnects before its web socket has
  // opened.
  c.env.incoming.socket.once('close', () => pass.connection.socket.destroy());
  return upgradeWebSocket(() => serveViewer(pass.connection, pass.rights))(c, next);
};
