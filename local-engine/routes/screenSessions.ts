import { type Context, Hono } from 'hono';
import { readInput } from '../base/http/input';
import { notFound } from '../base/http/refusal';
import { newId } from '../base/ids';
import type { ApiEnv } from '../context';
import { endHandovers } from '../reach/computers/handovers';
import { holdOfComputer } from '../reach/desktops/computerHold';
import { findDesktop } from '../reach/desktops/ownDesktop';
import { takePicture } from '../reach/desktops/takePicture';
import { offerSeat, viewerSocket } from '../reach/desktops/viewerSocket';

function findHold(c: Context<ApiEnv>) {
  const w = c.var.workspace;
  // Rented computers exist in tests only; there each shows the desktop that the settings name.
  if (!w.settings.isTest) throw notFound('computer');
  return holdOfComputer(w, c.req.param('id') ?? '');
}

/** Watching and steering a computer of the computers' list. */
export const screenSessions = new Hono<ApiEnv>()
  .get('/computers/:id/latest-frame', async (c) => {
    findHold(c);
    const desktop = findDesktop(c.var.workspace);
    if (!desktop) throw notFound('screen');
    const picture = await takePicture(desktop);
    return c.body(new Uint8Array(picture), 200, {
      'content-type': 'image/png',
      'cache-control': 'no-store',
    });
  })
  .post('/computers/:id/screen/sessions', async (c) => {
    const hold = findHold(c);
    const sid = newId();
    const wsTicket = await offerSeat(c, {
      path: c.req.path.replace(/sessions$/, `ws/${sid}`),
      maySteer: () => hold.isHeldBy(sid),
      whyOver() {
        hold.keepFor(sid);
        return null;
      },
      // Whoever was cut off still believes to be in control, and so the bots wait.
      onClose(wasCut) {
        if (!wasCut) hold.leave(sid);
      },
    });
    return c.json({ sid, wsTicket });
  })
  .get('/computers/:id/screen/ws/:sid', viewerSocket)
  .post('/computers/:id/screen/sessions/:sid/lease', async (c) => {
    const hold = findHold(c);
    const requestId = (await readInput(c)).text('requestId');
    const { leaseId, fencingToken, expiresAt } = hold.take(requestId, c.req.param('sid'));
    return c.json({ lease: { leaseId, fencingToken, expiresAt } });
  })
  .post('/computers/:id/screen/sessions/:sid/release', (c) => {
    const hold = findHold(c);
    const sid = c.req.param('sid');
    // Whoever gives the screen back has done what the bot waited for.
    if (hold.isHeldBy(sid)) endHandovers(c.var.workspace, c.req.param('id'));
    hold.leave(sid);
    return c.json({});
  });
