import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { sendWish } from '../reach/waitlist';

const mail = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

export const upgrades = new Hono<ApiEnv>()
  .get('/tolva-upgrades/catalog', (c) =>
    // The client knows the packages itself.
    c.json({ packages: [], takesRequests: Boolean(c.var.workspace.settings.waitlistUrl) }),
  )
  .post('/tolva-upgrades/waitlist', async (c) => {
    const input = await readInput(c);
    const email = input.text('email', { max: 254 }).trim();
    if (!mail.test(email)) throw input.bad('email', 'must be an e-mail address');
    const planId = input.text('planId', { max: 64 });
    const source = input.oneOf('source', ['settings_plan', 'offline_banner']);
    await sendWish(c.var.workspace, { email, planId, source });
    return c.json({ notified: true, delivery_status: 'sent' });
  });
