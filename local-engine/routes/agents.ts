import { type Context, Hono, type Next } from 'hono';
import { readInput } from '../base/http/input';
import { notFound, Refusal } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { listInstances } from '../reach/models/providers';
import type { Agents } from '../reach/played/agents';

type Agent = NonNullable<ReturnType<Agents['find']>>;
type Call = Context<ApiEnv>;

/** Answers for an agent; every other provider is left to the calls that follow. */
const ofAgent =
  (answer: (c: Call, agent: Agent) => object | Promise<object>) => async (c: Call, next: Next) => {
    const agent = c.var.workspace.agents.find(c.req.param('id') ?? '');
    if (!agent) return next();
    return c.json({ ok: true, ...(await answer(c, agent)) });
  };

function needFlow(c: Call, flowId: string | undefined) {
  const flow = c.var.workspace.agents.flow(flowId ?? '');
  if (!flow) throw notFound('sign_in');
  return flow;
}

function describeFlow(c: Call, flowId: string) {
  const { agent, phase } = needFlow(c, flowId);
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

/** The calls of the agents that a test can offer. */
export const agents = new Hono<ApiEnv>()
  .post(
    '/instances/:id/:action{check|refresh-models}',
    ofAgent(() => ({})),
  )
  .post('/instances/:accounts{(?:claude|chatgpt|antigravity)-accounts}', async (c) => {
    const w = c.var.workspace;
    const name = (await readInput(c)).text('displayName', { max: 80 });
    const added = w.agents.add(c.req.param('accounts').replace('-accounts', ''), name);
    if (!added) throw notFound('provider');
    return c.json({ instanceId: added.id, instances: listInstances(w) }, 201);
  })
  .post(
    '/instances/:id/install',
    ofAgent(async (c, agent) => {
      await c.var.workspace.agents.install(agent);
      return { instances: listInstances(c.var.workspace) };
    }),
  )
  .get(
    '/instances/:id/install',
    ofAgent((c) => c.var.workspace.agents.progress()),
  )
  .patch(
    '/instances/:id',
    ofAgent(async (c, agent) => {
      (await readInput(c)).text('cli', { max: 1000 });
      agent.isInstalled = true;
      return { instances: listInstances(c.var.workspace) };
    }),
  )
  .get('/cli-candidates', (c) => {
    const name = c.req.query('name');
    return c.json({ candidates: name === 'kiro-cli' ? [`/opt/${name}`] : [] });
  })
  .post('/cli-test', async (c) => {
    const ok = (await readInput(c)).text('cli', { max: 1000 }).startsWith('/opt/');
    return c.json(ok ? { ok, version: '1.4.2' } : { ok, message: 'There is no such program.' });
  })
  .post(
    '/instances/:id/auth/start',
    ofAgent((c, agent) => describeFlow(c, c.var.workspace.agents.start(agent))),
  )
  .get(
    '/instances/:id/auth/status',
    ofAgent((c) => describeFlow(c, c.req.query('flowId') ?? '')),
  )
  .get('/instances/:id/auth/page', (c) => {
    const { agents } = c.var.workspace;
    const flow = needFlow(c, c.req.query('flowId'));
    if (flow.agent.way === 'device-code' || flow.agent.way === 'browser') {
      agents.end(flow, 'succeeded');
    }
    return c.text(agents.open(flow));
  })
  .post(
    '/instances/:id/auth/complete',
    ofAgent(async (c) => {
      const input = await readInput(c);
      const flow = needFlow(c, input.text('flowId'));
      const sent = input.optionalText('code') ?? input.text('callbackUrl', { max: 2000 });
      if (!sent.endsWith(flow.code)) {
        throw new Refusal(400, 'code_refused', 'The provider does not know this code.', 'code');
      }
      c.var.workspace.agents.end(flow, 'succeeded');
      return {};
    }),
  )
  .post(
    '/instances/:id/auth/cancel',
    ofAgent(async (c) => {
      const flow = needFlow(c, (await readInput(c)).text('flowId'));
      c.var.workspace.agents.end(flow, 'cancelled');
      return {};
    }),
  )
  .post(
    '/instances/:id/auth/terminal',
    ofAgent(() => ({})),
  )
  .get(
    '/instances/:id/auth/terminal',
    ofAgent((_, agent) => {
      agent.isSignedIn = true;
      return { signedIn: true };
    }),
  )
  .post(
    '/instances/:id/auth/sign-out',
    ofAgent((_, agent) => {
      agent.isSignedIn = false;
      return {};
    }),
  );
