/*
 * Plays the installing and signing in of command-line agents over HTTP, with the state held by the
 * workspace's simulatedAgents. Most routes go through withAgent, which looks up the agent by the
 * id in the path and changes or describes it. A sign-in runs as a flow: starting it yields a
 * flowId, and the status, page, complete and cancel routes find the flow by that id. Signing in by
 * terminal needs no flow and sets the agent's state directly.
 */
import { type Context, Hono, type Next } from 'hono';
import { ApiError, notFound } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { listInstances } from '../integrations/models/providers';
import type { SimulatedAgents } from '../integrations/simulated/simulatedAgents';

type Agent = NonNullable<ReturnType<SimulatedAgents['find']>>;
type Call = Context<ApiEnv>;

/**
 * Handles requests for a simulated agent. The same paths also serve model providers: for those
 * the next handler responds.
 */
const withAgent =
  (answer: (c: Call, agent: Agent) => object | Promise<object>) => async (c: Call, next: Next) => {
    const agent = c.var.workspace.simulatedAgents.find(c.req.param('id') ?? '');
    // The body has not been read at this point, so the next handler finds the request untouched.
    if (!agent) return next();
    // The answer is spread last, so a field `ok` in it would win over the true given here.
    return c.json({ ok: true, ...(await answer(c, agent)) });
  };

function requireSignInFlow(c: Call, flowId: string | undefined) {
  const flow = c.var.workspace.simulatedAgents.flow(flowId ?? '');
  if (!flow) throw notFound('sign_in');
  return flow;
}

function describeFlow(c: Call, flowId: string) {
  const { agent, phase } = requireSignInFlow(c, flowId);
  // Built on the address of the request, so the link leads back to the host and port that the
  // client used.
  const page = new URL(`/api/instances/${agent.id}/auth/page?flowId=${flowId}`, c.req.url);
  return {
    auth: {
      flowId,
      phase,
      kind: agent.way,
      authorizationUrl: page.href,
      ...(agent.way === 'device-code' && { userCode: flowId.slice(0, 8).toUpperCase() }),
    },
  };
}

/** Routes for agents that run as command-line programs. This engine offers them only in tests. */
export const agents = new Hono<ApiEnv>()
  .post(
    '/instances/:id/:action{check|refresh-models}',
    withAgent(() => ({})),
  )
  .post('/instances/:accounts{(?:claude|chatgpt|antigravity)-accounts}', async (c) => {
    const w = c.var.workspace;
    const name = (await readInput(c)).text('displayName', { max: 80 });
    // The path names the provider: 'claude-accounts' becomes 'claude'.
    const added = w.simulatedAgents.add(c.req.param('accounts').replace('-accounts', ''), name);
    if (!added) throw notFound('provider');
    return c.json({ instanceId: added.id, instances: listInstances(w) }, 201);
  })
  .post(
    '/instances/:id/install',
    withAgent(async (c, agent) => {
      // Waits for the install to end, so that the list returned below already shows its result.
      await c.var.workspace.simulatedAgents.install(agent);
      return { instances: listInstances(c.var.workspace) };
    }),
  )
  .get(
    '/instances/:id/install',
    withAgent((c) => c.var.workspace.simulatedAgents.readInstallProgress()),
  )
  .patch(
    '/instances/:id',
    withAgent(async (c, agent) => {
      (await readInput(c)).text('cli', { max: 1000 });
      // The given path is not kept: any value that passes the input check makes the agent count as
      // installed.
      agent.isInstalled = true;
      return { instances: listInstances(c.var.workspace) };
    }),
  )
  .get('/cli-candidates', (c) => {
    const name = c.req.query('name');
    return c.json({ candidates: name === 'kiro-cli' ? [`/opt/${name}`] : [] });
  })
  .post('/cli-test', async (c) => {
    // Fits the candidates above: '/opt/kiro-cli' passes, '/usr/bin/kiro-cli' does not.
    const ok = (await readInput(c)).text('cli', { max: 1000 }).startsWith('/opt/');
    return c.json(ok ? { ok, version: '1.4.2' } : { ok, message: 'There is no such program.' });
  })
  .post(
    '/instances/:id/auth/start',
    withAgent((c, agent) => describeFlow(c, c.var.workspace.simulatedAgents.startSignIn(agent))),
  )
  .get(
    '/instances/:id/auth/status',
    withAgent((c) => describeFlow(c, c.req.query('flowId') ?? '')),
  )
  .get('/instances/:id/auth/page', (c) => {
    const { simulatedAgents } = c.var.workspace;
    // The flow alone decides here; the id in the path is not compared, and an unknown flow gives
    // an error instead of going on to the next handler.
    const flow = requireSignInFlow(c, c.req.query('flowId'));
    // For these two ways, opening the page is itself the consent. Other ways stay open until the
    // complete route gets a code.
    if (flow.agent.way === 'device-code' || flow.agent.way === 'browser') {
      simulatedAgents.endSignIn(flow, 'succeeded');
    }
    return c.text(simulatedAgents.openSignInPage(flow));
  })
  .post(
    '/instances/:id/auth/complete',
    withAgent(async (c) => {
      const input = await readInput(c);
      const flow = requireSignInFlow(c, input.text('flowId'));
      // The user may send the bare code or the whole address to which the provider led them.
      const sent = input.optionalText('code') ?? input.text('callbackUrl', { max: 2000 });
      // Comparing the end serves both forms: a code 'abc' matches 'abc' as well as '…?code=abc'.
      if (!sent.endsWith(flow.code)) {
        throw new ApiError(400, 'code_refused', 'The provider does not know this code.', 'code');
      }
      c.var.workspace.simulatedAgents.endSignIn(flow, 'succeeded');
      return {};
    }),
  )
  .post(
    '/instances/:id/auth/cancel',
    withAgent(async (c) => {
      const flow = requireSignInFlow(c, (await readInput(c)).text('flowId'));
      c.var.workspace.simulatedAgents.endSignIn(flow, 'cancelled');
      return {};
    }),
  )
  .post(
    '/instances/:id/auth/terminal',
    withAgent(() => ({})),
  )
  .get(
    '/instances/:id/auth/terminal',
    withAgent((_, agent) => {
      // Reading this route is what completes the sign-in by terminal; no flow is ended.
      agent.isSignedIn = true;
      return { signedIn: true };
    }),
  )
  .post(
    '/instances/:id/auth/sign-out',
    withAgent((_, agent) => {
      agent.isSignedIn = false;
      return {};
    }),
  );
