import { type Context, Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import { pageOrigin } from '../base/http/requestGuard';
import type { ApiEnv } from '../context';
import { decidePairing, pollPairing, startPairing } from '../integrations/computers/bridgePairing';

/** Only tests can simulate the desktop app that requests a code. */
function requireTestWorkspace(c: Context<ApiEnv>) {
  const w = c.var.workspace;
  if (w.settings.isTest) return w;
  throw new ApiError(501, 'not_enabled', 'This engine does not give out codes for computers.');
}

/** Links a computer by a code that its user confirms in the browser. */
export const bridge = new Hono<ApiEnv>()
  .post('/cloud-auth/mac-bridge/device-start', async (c) => {
    const w = requireTestWorkspace(c);
    const input = await readInput(c);
    const label = input.text('label', { max: 80 });
    const appVersion = input.optionalText('appVersion', { max: 40 }) ?? null;
    const pairing = startPairing(w, { label, appVersion });
    return c.json({
      ...pairing,
      pollIntervalSec: w.settings.isFast ? 0.2 : 2,
      verificationUrl: `${pageOrigin(c)}/pair-mac?code=${pairing.userCode}`,
    });
  })
  .post('/cloud-auth/mac-bridge/device-poll', async (c) => {
    const w = requireTestWorkspace(c);
    const found = pollPairing(w, (await readInput(c)).text('deviceCode'));
    if (found === 'pending') return c.json({ status: found }, 202);
    return typeof found === 'string' ? c.json({ error: found }, 400) : c.json(found);
  })
  .post('/cloud-auth/mac-bridge/device-approve', async (c) => {
    const w = requireTestWorkspace(c);
    const input = await readInput(c);
    decidePairing(w, input.text('userCode', { max: 20 }), !input.optionalFlag('refuse'));
    return c.json({ ok: true });
  });
