import { Hono } from 'hono';
import type { ApiEnv, Workspace } from '../context';
import { type Bot, listBots } from '../homes/bots/bots';
import { hasFeature } from '../homes/settings/storedConfig';
import { mayBrowse } from '../reach/browser/access';
import { findChromium } from '../reach/browser/installed.mjs';
import { describeMacOf, listMacs } from '../reach/computers/macs';
import { lookAfterServers } from '../reach/computers/testServer';
import { NO_BROWSER } from '../reach/settings/browserConfig';

function describeBrowser(w: Workspace) {
  if (!hasFeature(w, 'browser')) return { label: 'Browser', state: 'off' };
  if (findChromium() !== null) return { label: 'Browser', state: 'ready' };
  return { label: 'Browser', state: 'no-chrome', problem: NO_BROWSER };
}

/** Where a bot works that was given no other place: in a browser of its own. */
function describePlace(w: Workspace, { id, settings }: Bot) {
  const kind = settings.computer ?? 'auto';
  const isBrowser = (kind === 'auto' || kind === 'browser') && mayBrowse(w, id);
  return {
    botId: id,
    kind,
    ...(kind === 'auto' && isBrowser && { autoKind: 'browser' }),
    state: isBrowser ? 'ready' : 'none',
    computerId: null,
    name: null,
    stateAt: w.clock.now(),
    ...(kind === 'local' && describeMacOf(w, id)),
    ...describeComputerOf(w, id),
  };
}

import { describeComputerOf, describeComputers } from './computerList';

export const computers = new Hono<ApiEnv>()
  .get('/computers', (c) => {
    lookAfterServers(c.var.workspace);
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
