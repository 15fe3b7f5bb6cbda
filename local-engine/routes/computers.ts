import { Hono } from 'hono';
import type { ApiEnv } from '../context';
import { listBots } from '../workspace/bots';

/** The practice bot works inside the engine: no computer, browser or desktop stands behind it. */
export const computers = new Hono<ApiEnv>()
  .get('/computers', (c) =>
    c.json({
      isCloudHost: false,
      host: { isCloudHost: false },
      browser: { label: 'Browser', state: 'none' },
      thisComputer: { connected: false },
      boxes: { configured: false, instances: [] },
      vps: { configured: false, instances: [] },
      localVm: { available: false, container: 'none' },
    }),
  )
  .get('/computers/bots', (c) => {
    const w = c.var.workspace;
    const now = w.clock.now();
    const rows = listBots(w).map(({ id, settings }) => ({
      botId: id,
      kind: settings.computer ?? 'auto',
      state: 'none',
      computerId: null,
      name: null,
      stateAt: now,
    }));
    return c.json({ now, rows });
  });
