import { type Context, Hono } from 'hono';
import { notFound } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import { newId } from '../base/ids';
import type { ApiEnv } from '../context';
import { endHandovers } from '../integrations/computers/handovers';
import { getComputerControl } from '../integrations/desktops/computerControl';
import { findDesktop } from '../integrations/desktops/savedDesktop';
import { takeScreenshot } from '../integrations/desktops/takeScreenshot';
import { createViewerTicket, viewerSocket } from '../integrations/desktops/viewerSocket';

function requireScreenControl(c: Context<ApiEnv>) {
  const w = c.var.workspace;
  // Cloud computers exist only in tests. All of them show the desktop from the settings.
  if (!w.settings.isTest) throw notFound('computer');
  return getComputerControl(w, c.req.param('id') ?? '');
}

export const screenSessions = new Hono<ApiEnv>()
  .get('/computers/:id/latest-frame', async (c) => {
    requireScreenControl(c);
    const desktop = findDesktop(c.var.workspace);
    if (!desktop) throw notFound('screen');
    const picture = await takeScreenshot(desktop);
    return c.body(new Uint8Array(picture), 200, {
      'content-type': 'image/png',
      'cache-control': 'no-store',
    });
  })
  .post('/computers/:id/screen/sessions', async (c) => {
    const control = requireScreenControl(c);
    const sid = newId();
    const wsTicket = await createViewerTicket(c, {
      path: c.req.path.replace(/sessions$/, `ws/${sid}`),
      canControl: () => control.isHeldBy(sid),
      getCloseReason() {
        control.extendForSession(sid);
        return null;
      },
      // If the connection was lost, the person stays in control and the bots keep waiting, so
      // that the person can return.
      onClose(wasCut) {
        if (!wasCut) control.releaseSession(sid);
      },
    });
    return c.json({ sid, wsTicket });
  })
  .get('/computers/:id/screen/ws/:sid', viewerSocket)
  .post('/computers/:id/screen/sessions/:sid/lease', async (c) => {
    const control = requireScreenControl(c);
    const requestId = (await readInput(c)).text('requestId');
    const { leaseId, fencingToken, expiresAt } = control.take(requestId, c.req.param('sid'));
    return c.json({ lease: { leaseId, fencingToken, expiresAt } });
  })
  .post('/computers/:id/screen/sessions/:sid/release', (c) => {
    const control = requireScreenControl(c);
    const sid = c.req.param('sid');
    // Giving back the screen completes the step that the bot had asked the person to do.
    if (control.isHeldBy(sid)) endHandovers(c.var.workspace, c.req.param('id'));
    control.releaseSession(sid);
    return c.json({});
  });
