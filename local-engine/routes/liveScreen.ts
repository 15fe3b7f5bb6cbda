import { type Context, Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import { notFound, Refusal } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { openDesktop, parseDesktopAddress } from '../reach/desktops/openDesktop';
import { findDesktop, forgetDesktop, keepDesktop } from '../reach/desktops/ownDesktop';
import type { Claim, Lease, ScreenHold } from '../reach/desktops/screenHold';
import { offerSeat, seatOf, viewerSocket } from '../reach/desktops/viewerSocket';
import { reachableAddress } from '../reach/neighbours';

/** The page renews it every 15 seconds; two of three may get lost. */
const LEASE_LASTS = 50_000;

function findHold(c: Context<ApiEnv>): ScreenHold {
  if (c.req.param('session') !== 'primary') throw notFound('screen');
  const w = c.var.workspace;
  return w.desktops.holdOf(w.accountId, null, LEASE_LASTS);
}

const readClaim = (input: Input): Claim => ({
  leaseId: input.text('leaseId', { max: 160 }),
  fencingToken: input.text('fencingToken', { max: 256 }),
});

const describeLease = ({ leaseId, fencingToken, expiresAt }: Lease) => ({
  lease: { leaseId, fencingToken, expiresAt },
});

/** The desktop that the engine's owner has named: watching it, and steering it under a lease. */
export const liveScreen = new Hono<ApiEnv>()
  .get('/live-screen/:session', (c) => {
    const expiresAt = findHold(c).heldUntil();
    const isRunning = expiresAt !== null && expiresAt > c.var.workspace.clock.now();
    const owner = isRunning ? 'other' : expiresAt === null ? 'agent' : 'paused';
    const agentState = expiresAt === null ? 'active' : 'paused';
    const lease = { owner, agentState, expiresAt: isRunning ? expiresAt : null };
    return findDesktop(c.var.workspace)
      ? c.json({ sessionState: 'ready', lease })
      : c.json({ sessionState: 'unavailable', reason: 'no_active_screen', lease });
  })
  .get('/live-screen/:session/desktop', (c) => {
    const desktop = findDesktop(c.var.workspace);
    return c.json({ address: desktop ? `${desktop.host}:${desktop.port}` : null });
  })
  .put('/live-screen/:session/desktop', async (c) => {
    const input = await readInput(c);
    const address = parseDesktopAddress(input.text('address').trim());
    if (!address) throw new Refusal(400, 'desktop_bad_address', 'This is no address of a desktop.');
    const desktop = { ...address, password: input.optionalText('password') };
    const host = await reachableAddress(c.var.workspace, desktop.host);
    // Kept only when it really answers.
    (await openDesktop({ ...desktop, host })).socket.destroy();
    keepDesktop(c.var.workspace, desktop);
    return c.json({});
  })
  .delete('/live-screen/:session/desktop', (c) => {
    forgetDesktop(c.var.workspace);
    return c.json({});
  })
  .post('/live-screen/:session/connect', async (c) => {
    const hold = findHold(c);
    const input = await readInput(c);
    const path = c.req.path.replace(/connect$/, 'socket');
    const seat = seatOf(hold, input.has('leaseId') ? readClaim(input) : null);
    return c.json({ kind: 'novnc-ws', path, wsTicket: await offerSeat(c, { path, ...seat }) });
  })
  .get('/live-screen/:session/socket', viewerSocket)
  .post('/live-screen/:session/lease', async (c) => {
    const hold = findHold(c);
    return c.json(describeLease(hold.take((await readInput(c)).text('requestId'))));
  })
  .post('/live-screen/:session/lease/heartbeat', async (c) => {
    const hold = findHold(c);
    return c.json(describeLease(hold.renew(readClaim(await readInput(c)))));
  })
  .post('/live-screen/:session/release', async (c) => {
    const hold = findHold(c);
    hold.giveBack(readClaim(await readInput(c)));
    return c.json({});
  });
