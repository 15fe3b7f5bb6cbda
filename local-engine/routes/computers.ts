/*
 * Reports where bots can work: one route describes the whole engine with its browser and
 * computers, the other gives one row per bot. Both start from fixed or browser-based values and
 * let the descriptions from `computerList` fill in or replace them.
 */
import { Hono } from 'hono';
import type { ApiEnv, Workspace } from '../context';
import { canUseBrowser } from '../integrations/browser/browserSettings';
import { findChromium } from '../integrations/browser/findChromium.mjs';
import { refreshServers } from '../integrations/computers/checkServer';
import { describeBotMac, listMacs } from '../integrations/computers/macs';
import { NO_BROWSER } from '../integrations/settings/browserConfig';
import { type Bot, listBots } from '../workspaces/bots/bots';
import { hasFeature } from '../workspaces/settings/storedConfig';

function describeBrowser(w: Workspace) {
  // Checked first, so a browser that is switched off is never reported as missing.
  if (!hasFeature(w, 'browser')) return { label: 'Browser', state: 'off' };
  if (findChromium() !== null) return { label: 'Browser', state: 'ready' };
  return { label: 'Browser', state: 'no-chrome', problem: NO_BROWSER };
}

/** A bot without an assigned computer works in its own browser. */
function describePlace(w: Workspace, { id, settings }: Bot) {
  const kind = settings.computer ?? 'auto';
  const isBrowser = (kind === 'auto' || kind === 'browser') && canUseBrowser(w, id);
  // Later spreads override earlier fields, so the order matters. A bot bound to a cloud computer
  // starts with `computerId: null` and gets the real id from `describeComputerOf`, which returns
  // nothing for other modes.
  return {
    botId: id,
    kind,
    ...(kind === 'auto' && isBrowser && { autoKind: 'browser' }),
    state: isBrowser ? 'ready' : 'none',
    computerId: null,
    name: null,
    stateAt: w.clock.now(),
    ...(kind === 'local' && describeBotMac(w, id)),
    ...describeComputerOf(w, id),
  };
}

import { describeComputerOf, describeComputers } from './computerList';

export const computers = new Hono<ApiEnv>()
  .get('/computers', (c) => {
    // The result isn't awaited, so the response shows the server statuses known at that moment.
    refreshServers(c.var.workspace);
    return c.json({
      isCloudHost: false,
      host: { isCloudHost: false },
      browser: describeBrowser(c.var.workspace),
      thisComputer: { connected: listMacs(c.var.workspace).some(({ online }) => online) },
      boxes: { configured: false, instances: [] },
      localVm: { available: false, container: 'none' },
      ...describeComputers(c.var.workspace, c.req.query('botId')),
    });
  })
  .get('/computers/bots', (c) => {
    const w = c.var.workspace;
    const rows = listBots(w).map((bot) => describePlace(w, bot));
    return c.json({ now: w.clock.now(), rows });
  });
