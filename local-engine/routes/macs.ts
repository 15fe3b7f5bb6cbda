/*
 * Lists, links and unlinks Macs, and keeps for each bot a surface, `mac` or `cloud_browser`, with
 * an optional device. The handlers get their workspace from `requireTestWorkspace`, so outside a
 * test workspace they answer with 501 before they read input or change data.
 */
import { type Context, Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import {
  describeMac,
  findMac,
  linkMac,
  listMacs,
  readSurfaceGate,
  saveSurfaceGate,
  unlinkMac,
} from '../integrations/computers/macs';
import { requireBot } from '../workspaces/bots/bots';

/** Only tests can simulate the app that links a Mac. */
function requireTestWorkspace(c: Context<ApiEnv>) {
  const w = c.var.workspace;
  if (w.settings.isTest) return w;
  throw new ApiError(501, 'not_enabled', 'This engine cannot link a Mac.');
}

/**
 * Two paths share this handler, so a change to the answer affects the clients of both.
 */
const listLinkedMacs = (c: Context<ApiEnv>) =>
  c.json({ computers: listMacs(requireTestWorkspace(c)).map(describeMac) });

export const macs = new Hono<ApiEnv>()
  .get('/tolva-devices/computers', listLinkedMacs)
  .get('/cloud-auth/mac-bridge/devices', listLinkedMacs)
  .post('/cloud-auth/mac-bridge/enroll', async (c) => {
    const w = requireTestWorkspace(c);
    const input = await readInput(c);
    const label = input.text('label', { max: 80 });
    // An absent version is passed on as null, not as undefined.
    const appVersion = input.optionalText('appVersion', { max: 40 }) ?? null;
    return c.json(linkMac(w, { label, appVersion }), 201);
  })
  .post('/cloud-auth/mac-bridge/devices/:id/revoke', (c) => {
    unlinkMac(requireTestWorkspace(c), c.req.param('id'));
    return c.json({ ok: true });
  })
  .get('/tolva-devices/surface-gate', (c) => {
    const w = requireTestWorkspace(c);
    return c.json({ gate: readSurfaceGate(w, requireBot(w, c.req.query('botId') ?? '').id) });
  })
  .post('/tolva-devices/surface-gate', async (c) => {
    const w = requireTestWorkspace(c);
    const input = await readInput(c);
    const { id } = requireBot(w, input.text('botId'));
    const surface = input.oneOf('surface', ['mac', 'cloud_browser'] as const);
    // A device matters only for `mac`. If `deviceId` comes with `cloud_browser`, it is ignored and
    // null is saved.
    const requestedId = surface === 'mac' ? input.optionalText('deviceId') : undefined;
    // The Mac is looked up while the arguments are built, so if `findMac` throws, the earlier gate
    // stays as it was.
    saveSurfaceGate(w, id, {
      surface,
      deviceId: requestedId ? findMac(w, requestedId).deviceId : null,
    });
    return c.json({ ok: true });
  });
