/*
 * Manages the MCP servers of a workspace and shows which of them a bot can use. Changing a setup
 * closes the existing connection and tries the server again, so the answer describes it after that
 * attempt. A sign-in starts in the main group of routes, but the browser comes back through a
 * separate one, which also has to work without a session.
 */
import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import { pageOrigin } from '../base/http/requestGuard';
import type { ApiEnv, Workspace } from '../context';
import {
  addServer,
  describeServer,
  findServer,
  listServers,
  listServersInSteps,
  type McpServer,
  updateServerSetup,
  updateServerState,
} from '../integrations/connectors/mcpServers';
import { CALLBACK_PATH, finishSignIn, startSignIn } from '../integrations/connectors/oauthSignIn';
import { parseSetup } from '../integrations/connectors/parseSetup';
import { checkServer, tryServer } from '../integrations/connectors/serverRequests';
import { hasFullRights } from '../people/access';
import { authenticate } from '../people/authenticate';
import { requireBot } from '../workspaces/bots/bots';
import { requireBelowLimit } from '../workspaces/settings/limits';

/**
 * A name has 1 to 64 characters: one letter and up to 63 more. `git-hub_2` passes, while `2git`
 * and `Git` do not.
 */
const SERVER_NAME = /^[a-z][a-z0-9_-]{0,63}$/;

const describeSaved = (w: Workspace, server: McpServer) => ({
  ok: true,
  name: server.name,
  enabled: server.enabled,
  server: describeServer(w, server),
});

/**
 * The callback to which a service redirects the browser after the sign-in. Without a session the
 * page shows that the sign-in failed.
 */
export const mcpSignInCallback = new Hono<ApiEnv>().get(
  CALLBACK_PATH.replace('/api', ''),
  async (c) => {
    const w = c.var.workspace;
    // Without a session the account is undefined, and `finishSignIn` still returns an address for
    // the redirect.
    return c.redirect(await finishSignIn(w, c.req.query(), authenticate(w, c)?.accountId));
  },
);

export const mcp = new Hono<ApiEnv>()
  .get('/mcp/servers', async (c) => {
    const w = c.var.workspace;
    const servers = await listServersInSteps(w);
    // One server whose setup is null is enough. Otherwise the spread below adds nothing, and
    // `signInsLocked` is absent from the answer instead of false.
    const isLocked = servers.some(({ setup }) => setup === null);
    return c.json({
      servers: servers.map((server) => describeServer(w, server, hasFullRights(c.var.caller))),
      ...(isLocked && { signInsLocked: 'keys' }),
    });
  })
  .post('/mcp/servers', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const name = input.text('name');
    if (!SERVER_NAME.test(name)) {
      throw input.bad('name', 'must be lower-case letters, digits, “-” or “_”, a letter first');
    }
    // The count does not include the new server yet, so this check has to come before `addServer`.
    requireBelowLimit(w, 'maxMcpServers', listServers(w).length);
    return c.json(describeSaved(w, addServer(w, name, parseSetup(w, input))), 201);
  })
  .put('/mcp/servers/:name', async (c) => {
    const w = c.var.workspace;
    const { name, setup } = findServer(w, c.req.param('name'));
    const input = await readInput(c);
    const isEnabled = input.flag('enabled');
    // The saved setup is passed along with the input, which has no counterpart when a server is
    // added.
    updateServerSetup(w, name, parseSetup(w, input, setup), isEnabled);
    // This belongs between saving and trying: a connection that is still open was made with the
    // earlier setup.
    w.connections.close(w.accountId, name);
    await tryServer(w, name);
    // The server is read again, because the values from the first lookup are older than the update
    // and the attempt.
    return c.json(describeSaved(w, findServer(w, name)));
  })
  .patch('/mcp/servers/:name', async (c) => {
    const w = c.var.workspace;
    const { name } = findServer(w, c.req.param('name'));
    const enabled = (await readInput(c)).flag('enabled');
    // The state is saved before the server is tried or closed. The answer repeats the flag and
    // does not say how the attempt went.
    updateServerState(w, name, { enabled });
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
  .get('/bots/:id/mcp-servers', async (c) => {
    const w = c.var.workspace;
    const { mcpServers } = requireBot(w, c.req.param('id')).settings;
    // A bot without a list gets all enabled servers, while an empty list gives it none. With the
    // list `['a']` and the enabled servers `a` and `b`, only `a` is on. A disabled server is off
    // even if it is listed.
    const servers = (await listServersInSteps(w)).map(({ name, enabled }) => ({
      name,
      on: enabled && (mcpServers?.includes(name) ?? true),
    }));
    return c.json({ servers });
  });
