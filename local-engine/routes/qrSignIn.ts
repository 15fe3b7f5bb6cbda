import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import { agentOf } from '../base/http/sender';
import type { ApiEnv } from '../context';
import { approveQrSignIn, collectQrSignIn, startQrSignIn } from '../people/qrSignIn';
import { deviceOrigin } from './originElsewhere';
import { giveSession } from './session';

/** The side of the computer that nobody is signed in on. */
export const qrSignIn = new Hono<ApiEnv>()
  .post('/cloud-auth/qr/start', (c) =>
    c.json({ ...startQrSignIn(c.var.workspace, agentOf(c)), origin: deviceOrigin(c) }),
  )
  .get('/cloud-auth/qr/status', (c) => {
    // A link from elsewhere must not put somebody into an account that is not theirs.
    if (c.req.header('sec-fetch-mode') === 'navigate') {
      throw new Refusal(403, 'not_a_page', 'This is no page to open.');
    }
    const w = c.var.workspace;
    const opened = collectQrSignIn(w, c.req.query('id') ?? '');
    return c.json(
      opened ? { status: 'approved', ...giveSession(c, opened) } : { status: 'pending' },
    );
  });

/** The side of the phone. */
export const qrApproval = new Hono<ApiEnv>().post('/cloud-auth/qr/approve', async (c) => {
  const { workspace: w, caller } = c.var;
  const token = (await readInput(c)).text('token', { max: 256 });
  approveQrSignIn(w, caller, token);
  return c.json({ ok: true });
});
