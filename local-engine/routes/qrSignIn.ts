import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import { userAgentOf } from '../base/http/remoteAddress';
import { requireOwnScript } from '../base/http/requestGuard';
import type { ApiEnv } from '../context';
import { approveQrSignIn, collectQrSignIn, startQrSignIn } from '../people/computerQrSignIn';
import { getDeviceOrigin } from './linkOrigins';
import { describeNewSession } from './session';

/** Called by the computer that wants to sign in. */
export const qrSignIn = new Hono<ApiEnv>()
  .post('/cloud-auth/qr/start', (c) =>
    c.json({ ...startQrSignIn(c.var.workspace, userAgentOf(c)), origin: getDeviceOrigin(c) }),
  )
  .get('/cloud-auth/qr/status', (c) => {
    // Otherwise a link could sign a visitor in to another person's account.
    requireOwnScript(c);
    const w = c.var.workspace;
    const opened = collectQrSignIn(w, c.req.query('id') ?? '');
    return c.json(
      opened ? { status: 'approved', ...describeNewSession(c, opened) } : { status: 'pending' },
    );
  });

/** Called by the phone, which is signed in already. */
export const qrApproval = new Hono<ApiEnv>().post('/cloud-auth/qr/approve', async (c) => {
  const { workspace: w, caller } = c.var;
  const token = (await readInput(c)).text('token', { max: 256 });
  approveQrSignIn(w, caller, token);
  return c.json({ ok: true });
});
