import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import type { ApiEnv, Workspace } from '../context';
import { isConnected, listProviders } from '../reach/models/providers';
import { type Allowance, describeAllowance, readAllowance } from '../reach/starter/allowance';
import { starterInstance } from '../reach/starter/instance';
import { raiseAllowance, startRaising } from '../reach/starter/signIn';

const { instanceId, displayName, models } = starterInstance;

function describeStatus(w: Workspace, allowance: Allowance) {
  const quota = describeAllowance(w, allowance);
  const plan = allowance.isSignedIn ? 'starter_account' : 'starter_anon';
  return {
    quota,
    instanceId,
    byoAvailable: true,
    entitlement: { accountId: w.accountId, plan, aiMode: 'starter', status: 'active' },
  };
}

function needAllowance(w: Workspace): Allowance {
  const allowance = readAllowance(w);
  if (!allowance) {
    throw new Refusal(404, 'starter_unavailable', 'This engine grants no free messages.');
  }
  if (allowance.isPaused) {
    const code = 'starter_accounting_unavailable';
    throw new Refusal(503, code, 'The free messages have a pause.');
  }
  return allowance;
}

export const starter = new Hono<ApiEnv>()
  // An engine without free messages says so here, and is asked nothing more.
  .get('/tolva-starter/catalog', (c) => {
    const allowance = readAllowance(c.var.workspace);
    if (!allowance) return c.json({ ok: false, refused: true });
    return c.json({
      ok: true,
      catalogVersion: '1',
      limits: allowance.limits,
      models: [
        { id: models.default, displayName, tier: 'starter', available: true, chatOnly: true },
      ],
    });
  })
  .get('/tolva-starter/status', (c) => {
    const w = c.var.workspace;
    return c.json(describeStatus(w, needAllowance(w)));
  })
  .post('/tolva-starter/auth/start', async (c) => {
    const w = c.var.workspace;
    needAllowance(w);
    const input = await readInput(c);
    input.oneOf('method', ['email_otp']);
    return c.json(await startRaising(w, input.text('email', { max: 254 }).trim()));
  })
  .post('/tolva-starter/auth/complete', async (c) => {
    const w = c.var.workspace;
    needAllowance(w);
    const input = await readInput(c);
    raiseAllowance(w, input.text('flowId'), input.text('code').trim());
    return c.json({ status: describeStatus(w, needAllowance(w)) });
  })
  .get('/starter/v1/status', (c) => {
    const w = c.var.workspace;
    const { dailyResetAtUtc } = describeAllowance(w, needAllowance(w));
    const isOwn = listProviders(w).some(isConnected);
    return c.json({ resets_at: dailyResetAtUtc, telegram_paired: false, byo_connected: isOwn });
  });
