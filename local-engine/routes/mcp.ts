import { Hono } from 'hono';
import { pageOrigin } from '../base/http/guard';
import { readInput } from '../base/http/input';
import type { ApiEnv, Workspace } from '../context';
import { findBot } from '../homes/bots/bots';
import { needRoomFor } from '../homes/settings/limits';
import { identify } from '../people/identify';
import { checkServer, tryServer } from '../reach/connectors/ask';
import {
  addServer,
  changeSetup,
  changeState,
  describeServer,
  findServer,
  listServers,
  type Server,
} from '../reach/connectors/servers';
import { readSetup } from '../reach/connectors/setupInput';
import { finishSignIn, RETURN_PATH, startSignIn } from '../reach/connectors/signIn';

const NAME = /^[a-z][a-z0-9_-]{0,63}$/;

const saved = (w: Workspace, server: Server) => ({
  ok: true,
  name: server.name,
  enabled: server.enabled,
  server: describeServer(w, server),
});

/** The browser comes back from a service. Whoever is not signed in reads that it did not work. */
export const mcpReturn = new Hono<ApiEnv>().get(RETURN_PATH.replace('/api', ''), async (c) => {
  const w = c.var.workspace;
  return c.redirect(await finishSignIn(w, c.req.query(), identify(w, c)?.accountId));
});

export const mcp = new Hono<ApiEnv>()
  .get('/mcp/servers', (c) => {
    const w = c.var.workspace;
    const servers = listServers(w);
    const isLocked = servers.some(({ setup }) => setup === null);
    return c.json({
      servers: servers.map((server) => describeServer(w, server)),
      ...(isLocked && { signInsLocked: 'keys' }),
    });
  })
  .post('/mcp/servers', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const name = input.text('name');
    if (!NAME.test(name)) {
      throw input.bad('name', 'must be lower-case letters, digits, “-” or “_”, a letter first');
    }
    needRoomFor(w, 'maxMcpServers', listServers(w).length);
    return c.json(saved(w, addServer(w, name, readSetup(w, input))), 201);
  })
  .put('/mcp/servers/:name', async (c) => {
    const w = c.var.workspace;
    const { name, setup } = findServer(w, c.req.param('name'));
    const input = await readInput(c);
    const isEnabled = input.flag('enabled');
    changeSetup(w, name, readSetup(w, input, setup), isEnabled);
    w.connections.close(w.accountId, name);
    await tryServer(w, name);
    return c.json(saved(w, findServer(w, name)));
  })
  .patch('/mcp/servers/:name', async (c) => {
    const w = c.var.workspace;
    const { name } = findServer(w, c.req.param('name'));
    const enabled = (await readInput(c)).flag('enabled');
    changeState(w, name, { enabled });
    if (enabled) await tryServer(w, name);
    else w.connections.close(w.accountId, name);
    return c.json({ ok: true, enabled });
  })
  .post('/mcp/servers/:name/test', async (c) =>
    c.json(await checkServer(c.var.workspace, c.req.param('name'))),
  )
  .post('/mcp/servers/:name/sign-in', async (c) => {
    const auth = await startSignIn(c.var.workspace, c.req.param('name'), pageOrigin(c));
    return c.json({ ok: true, auth });
  })
  .get('/bots/:id/mcp-servers', (c) => {
    const w = c.var.workspace;
    const { mcpServers } = findBot(w, c.req.param('id')).settings;
    const servers = listServers(w).map(({ name, enabled }) => ({
      name,
      on: enabled && (mcpServers?.includes(name) ?? true),
    }));
    return c.json({ servers });
  });
