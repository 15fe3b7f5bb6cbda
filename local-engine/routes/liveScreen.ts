/*
 * Connects viewers to a saved desktop and manages who controls it. A viewer calls `connect`,
 * receives a ticket and opens the socket path with it. Control is a matter of its own: a lease is
 * taken, renewed by heartbeats and released through a `ScreenControl`, and `connect` asks the same
 * control which rights the ticket should carry.
 */
import { type Context, Hono } from 'hono';
import { ApiError, notFound } from '../base/http/apiError';
import { type Input, readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { openDesktop, parseDesktopAddress } from '../integrations/desktops/openDesktop';
import { deleteDesktop, findDesktop, saveDesktop } from '../integrations/desktops/savedDesktop';
import type { Lease, LeaseClaim, ScreenControl } from '../integrations/desktops/screenControl';
import {
  createViewerTicket,
  getViewerRights,
  viewerSocket,
} from '../integrations/desktops/viewerSocket';
import { resolveAllowedAddress } from '../integrations/networkAccess';

/** In milliseconds. The client renews the lease every 15 seconds, so two renewals may get lost. */
const LEASE_DURATION = 50_000;

/**
 * `primary` is the only session name that is accepted here. The control is looked up by account,
 * so the lease routes and `connect` ask for it in the same way.
 */
function requireScreenControl(c: Context<ApiEnv>): ScreenControl {
  if (c.req.param('session') !== 'primary') throw notFound('screen');
  const w = c.var.workspace;
  return w.desktops.getControl(w.accountId, null, LEASE_DURATION);
}

const readClaim = (input: Input): LeaseClaim => ({
  leaseId: input.text('leaseId', { max: 160 }),
  fencingToken: input.text('fencingToken', { max: 256 }),
});

/**
 * Picks the fields by name, so anything else that a lease holds stays on the server.
 */
const describeLease = ({ leaseId, fencingToken, expiresAt }: Lease) => ({
  lease: { leaseId, fencingToken, expiresAt },
});

/**
 * The desktop that the owner has connected. People can watch it, and control it while they hold a
 * lease.
 */
export const liveScreen = new Hono<ApiEnv>()
  .get('/live-screen/:session', (c) => {
    const expiresAt = requireScreenControl(c).getHeldUntil();
    const isRunning = expiresAt !== null && expiresAt > c.var.workspace.clock.now();
    // There are three cases. Without a lease the agent is active. With a lease until 51,000 the
    // owner is `other` at time 1,000; at 60,000 the lease has run out, so the owner is `paused`
    // and no expiry is sent, but the agent stays paused until `getHeldUntil` gives null.
    const owner = isRunning ? 'other' : expiresAt === null ? 'agent' : 'paused';
    const agentState = expiresAt === null ? 'active' : 'paused';
    const lease = { owner, agentState, expiresAt: isRunning ? expiresAt : null };
    return findDesktop(c.var.workspace)
      ? c.json({ sessionState: 'ready', lease })
      : c.json({ sessionState: 'unavailable', reason: 'no_active_screen', lease });
  })
  .get('/live-screen/:session/desktop', (c) => {
    const desktop = findDesktop(c.var.workspace);
    // Only host and port are sent back; the saved password is left out.
    return c.json({ address: desktop ? `${desktop.host}:${desktop.port}` : null });
  })
  .put('/live-screen/:session/desktop', async (c) => {
    const input = await readInput(c);
    const address = parseDesktopAddress(input.text('address').trim());
    if (!address)
      throw new ApiError(400, 'desktop_bad_address', 'This is not the address of a desktop.');
    const desktop = { ...address, password: input.optionalText('password') };
    // The trial connection uses the resolved address, while the record saved below keeps the host
    // as it was entered.
    const host = await resolveAllowedAddress(c.var.workspace, desktop.host);
    // The desktop is saved only if a connection succeeds.
    (await openDesktop({ ...desktop, host })).socket.destroy();
    saveDesktop(c.var.workspace, desktop);
    return c.json({});
  })
  .delete('/live-screen/:session/desktop', (c) => {
    deleteDesktop(c.var.workspace);
    return c.json({});
  })
  .post('/live-screen/:session/connect', async (c) => {
    const control = requireScreenControl(c);
    const input = await readInput(c);
    // `/live-screen/primary/connect` becomes `/live-screen/primary/socket`. Starting from the path
    // of the request keeps any prefix under which these routes are mounted.
    const path = c.req.path.replace(/connect$/, 'socket');
    // A request without `leaseId` is a viewer without a claim. With one, `fencingToken` is read as
    // well, since a claim consists of both.
    const rights = getViewerRights(control, input.has('leaseId') ? readClaim(input) : null);
    return c.json({
      kind: 'novnc-ws',
      path,
      wsTicket: await createViewerTicket(c, { path, ...rights }),
    });
  })
  .get('/live-screen/:session/socket', viewerSocket)
  .post('/live-screen/:session/lease', async (c) => {
    const control = requireScreenControl(c);
    return c.json(describeLease(control.take((await readInput(c)).text('requestId'))));
  })
  .post('/live-screen/:session/lease/heartbeat', async (c) => {
    const control = requireScreenControl(c);
    return c.json(describeLease(control.renew(readClaim(await readInput(c)))));
  })
  .post('/live-screen/:session/release', async (c) => {
    const control = requireScreenControl(c);
    control.release(readClaim(await readInput(c)));
    return c.json({});
  });
