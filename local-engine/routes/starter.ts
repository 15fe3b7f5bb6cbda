/*
 * Serves the HTTP routes for free messages: a catalog with one model, the current status, a
 * sign-in in two steps, and a shorter status under a second path. The catalog answers softly when
 * there is no allowance, while the other routes go through requireAllowance, which stops them with
 * an error. The full status is built in one place, so the status route and the end of the sign-in
 * answer with the same fields.
 */
import { Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import type { ApiEnv, Workspace } from '../context';
import { isConnected, listProviders } from '../integrations/models/providers';
import {
  type Allowance,
  describeAllowance,
  readAllowance,
} from '../integrations/starter/allowance';
import { starterInstance } from '../integrations/starter/starterInstance';
import { completeStarterSignIn, startStarterSignIn } from '../integrations/starter/starterSignIn';

const { instanceId, displayName, models } = starterInstance;

/**
 * The plan depends on isSignedIn alone. The other entitlement fields, apart from the account ID,
 * are constants.
 */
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

/**
 * Returns an allowance that can be used now. None at all gives 404, a paused one 503, so clients
 * can tell "not offered" from "not at the moment".
 */
function requireAllowance(w: Workspace): Allowance {
  const allowance = readAllowance(w);
  if (!allowance) {
    throw new ApiError(404, 'starter_unavailable', 'This engine does not offer free messages.');
  }
  if (allowance.isPaused) {
    const code = 'starter_accounting_unavailable';
    throw new ApiError(503, code, 'Free messages are paused.');
  }
  return allowance;
}

export const starter = new Hono<ApiEnv>()
  // If the engine offers no free messages, the client makes no further calls.
  .get('/tolva-starter/catalog', (c) => {
    const allowance = readAllowance(c.var.workspace);
    // This refusal is a normal answer with status 200, not an error. A paused allowance still gets
    // the full catalog, because isPaused is not looked at here.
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
    return c.json(describeStatus(w, requireAllowance(w)));
  })
  .post('/tolva-starter/auth/start', async (c) => {
    const w = c.var.workspace;
    // Called for its errors: without a usable allowance the request ends before its body is read.
    requireAllowance(w);
    const input = await readInput(c);
    input.oneOf('method', ['email_otp']);
    return c.json(await startStarterSignIn(w, input.text('email', { max: 254 }).trim()));
  })
  .post('/tolva-starter/auth/complete', async (c) => {
    const w = c.var.workspace;
    requireAllowance(w);
    const input = await readInput(c);
    completeStarterSignIn(w, input.text('flowId'), input.text('code').trim());
    // The allowance is read again here, because one read before the sign-in could still name the
    // anonymous plan.
    return c.json({ status: describeStatus(w, requireAllowance(w)) });
  })
  .get('/starter/v1/status', (c) => {
    const w = c.var.workspace;
    const { dailyResetAtUtc } = describeAllowance(w, requireAllowance(w));
    // One connected provider is enough.
    const isOwn = listProviders(w).some(isConnected);
    return c.json({ resets_at: dailyResetAtUtc, telegram_paired: false, byo_connected: isOwn });
  });
