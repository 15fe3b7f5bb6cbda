/*
 * Tells the client whether upgrade requests can be sent, and passes valid ones on to the waitlist
 * integration. The answer "sent" is written only after that call has resolved, so an error thrown
 * there takes its place.
 */
import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { sendWaitlistRequest } from '../integrations/waitlist';

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

export const upgrades = new Hono<ApiEnv>()
  .get('/tolva-upgrades/catalog', (c) =>
    // The client contains the list of packages.
    c.json({ packages: [], takesRequests: Boolean(c.var.workspace.settings.waitlistUrl) }),
  )
  .post('/tolva-upgrades/waitlist', async (c) => {
    const input = await readInput(c);
    const email = input.text('email', { max: 254 }).trim();
    if (!EMAIL.test(email)) throw input.bad('email', 'must be an email address');
    const planId = input.text('planId', { max: 64 });
    const source = input.oneOf('source', ['settings_plan', 'offline_banner']);
    await sendWaitlistRequest(c.var.workspace, { email, planId, source });
    return c.json({ notified: true, delivery_status: 'sent' });
  });
