import { Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { readBody } from '../base/http/input';
import { startTriggeredRun } from '../bot/routineRuns/triggeredRuns';
import type { ApiEnv, Engine } from '../context';
import { isArchived } from '../workspaces/bots/bots';
import { matchesEventTypes, parseWebhookCall } from '../workspaces/routines/webhookCall';
import { authenticateWebhook, isDelivered, saveDelivery } from '../workspaces/routines/webhooks';

const MAX_BYTES = 256 * 1024;
const MINUTE = 60_000;
const MAX_CALLS_PER_MINUTE = 30;

/**
 * Other programs call this route to start a bot. It needs no session, only the secret of the
 * webhook.
 */
export function webhookEndpoint(engine: Engine): Hono<ApiEnv> {
  const lastCalls = new Map<string, number[]>();

  function countCall(id: string): void {
    const now = engine.clock.now();
    const calls = (lastCalls.get(id) ?? []).filter((at) => at > now - MINUTE);
    if (calls.length >= MAX_CALLS_PER_MINUTE) {
      throw new ApiError(429, 'too_many_calls', 'Too many calls. Wait a minute.');
    }
    lastCalls.set(id, [...calls, now]);
  }

  return new Hono<ApiEnv>().post('/:id', async (c) => {
    const body = await readBody(c, MAX_BYTES);
    const opened = authenticateWebhook(engine, c.req.param('id'), {
      secret: /^Bearer (\S+)$/i.exec(c.req.header('authorization') ?? '')?.[1],
      signature: c.req.header('x-hub-signature-256')?.replace(/^sha256=/, ''),
      body,
    });
    // The response is the same for an unknown webhook and a wrong secret.
    if (!opened) throw new ApiError(401, 'wrong_secret', 'The secret is missing or wrong.');
    const { w, webhook } = opened;
    if (!webhook.enabled || isArchived(w, webhook.botId))
      throw new ApiError(403, 'switched_off', 'This webhook is switched off.');

    const call = parseWebhookCall(body, (name) => c.req.header(name));
    const { deliveryId, types, text, isJson } = call;
    const isRepeated = deliveryId !== undefined && isDelivered(w, webhook.id, deliveryId);
    if (isRepeated || !matchesEventTypes(webhook.eventTypes, call)) {
      return c.json({ ok: true, started: false });
    }
    countCall(webhook.id);
    const event = { name: types.at(-1) ?? webhook.name, text, isJson };
    const isFirst = () => deliveryId === undefined || saveDelivery(w, webhook.id, deliveryId);
    const run = await startTriggeredRun(w, webhook, event, isFirst);
    return c.json({ ok: true, started: run !== undefined }, 202);
  });
}
