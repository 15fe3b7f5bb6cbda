import { type Context, Hono } from 'hono';
import { readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { findBot } from '../homes/bots/bots';
import {
  describeMac,
  findMac,
  linkMac,
  listMacs,
  readGate,
  setGate,
  unlinkMac,
} from '../reach/computers/macs';

/** Only tests can play the app that links a Mac. */
function workspaceWithMacs(c: Context<ApiEnv>) {
  const w = c.var.workspace;
  if (w.settings.isTest) return w;
  throw new Refusal(501, 'not_enabled', 'This engine cannot link a Mac.');
}

const list = (c: Context<ApiEnv>) =>
  c.json({ computers: listMacs(workspaceWithMacs(c)).map(describeMac) });

/** Macs that the desktop app has linked to the account. */
export const macs = new Hono<ApiEnv>()
  .get('/tolva-devices/computers', list)
  .get('/cloud-auth/mac-bridge/devices', list)
  .post('/cloud-auth/mac-bridge/enroll', async (c) => {
    const w = workspaceWithMacs(c);
    const input = await readInput(c);
    const label = input.text('label', { max: 80 });
    const appVersion = input.optionalText('appVersion', { max: 40 }) ?? null;
    return c.json(linkMac(w, { label, appVersion }), 201);
  })
  .post('/cloud-auth/mac-bridge/devices/:id/revoke', (c) => {
    unlinkMac(workspaceWithMacs(c), c.req.param('id'));
    return c.json({ ok: true });
  })
  .get('/tolva-devices/surface-gate', (c) => {
    const w = workspaceWithMacs(c);
    return c.json({ gate: readGate(w, findBot(w, c.req.query('botId') ?? '').id) });
  })
  .post('/tolva-devices/surface-gate', async (c) => {
    const w = workspaceWithMacs(c);
    const input = await readInput(c);
    const { id } = findBot(w, input.text('botId'));
    const surface = input.oneOf('surface', ['mac', 'cloud_browser'] as const);
    const wanted = surface === 'mac' ? input.optionalText('deviceId') : undefined;
    setGate(w, id, { surface, deviceId: wanted ? findMac(w, wanted).deviceId : null });
    return c.json({ ok: true });
  });
