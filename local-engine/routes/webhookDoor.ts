/*
 * Turns a POST from another program into a run of a bot. A call passes the checks in a fixed
 * order: size, secret or signature, switched on, not repeated and of a wanted type, and last the
 * number of calls. Therefore only calls that could start a run count towards the limit.
 */
import { Hono } from 'hono';
import { readBody } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import { startHookRun } from '../bot/runs/hookRuns';
import type { ApiEnv, Engine } from '../context';
import { isArchived } from '../homes/bots/bots';
import { isWanted, readWebhookCall } from '../homes/routines/webhookCall';
import { isDelivered, noteDelivery, openWebhook } from '../homes/routines/webhooks';

const MOST_BYTES = 256 * 1024;
const MINUTE = 60_000;
const MOST_A_MINUTE = 30;

/** Where other programs wake a bot. It answers without a sign-in, to whoever knows the secret. */
export function webhookDoor(engine: Engine): Hono<ApiEnv> {
  // Kept in memory by webhook id, so counting starts again with the engine.
  const lastCalls = new Map<string, number[]>();

  function countCall(id: string): void {
    const now = engine.clock.now();
    // The window slides: a call exactly one minute old no longer counts. Refused calls are not
    // stored, so they do not lengthen the wait.
    const calls = (lastCalls.get(id) ?? []).filter((at) => at > now - MINUTE);
    if (calls.length >= MOST_A_MINUTE) {
      throw new Refusal(429, 'too_many_calls', 'Too many calls. Wait a minute.');
    }
    lastCalls.set(id, [...calls, now]);
  }

  return new Hono<ApiEnv>().post('/:id', async (c) => {
    const body = await readBody(c, MOST_BYTES);
    const opened = openWebhook(engine, c.req.param('id'), {
      secret: /^Bearer (\S+)$/i.exec(c.req.header('authorization') ?? '')?.[1],
      signature: c.req.header('x-hub-signature-256')?.replace(/^sha256=/, ''),
      body,
    });
    // The same words for an address that does not exist.
    if (!opened) throw new Refusal(401, 'wrong_secret', 'The secret is missing or wrong.');
    const { w, webhook } = opened;
    if (!webhook.enabled || isArchived(w, webhook.botId))
      throw new Refusal(403, 'switched_off', 'This webhook is switched off.');

    const call = readWebhookCall(body, (name) => c.req.header(name));
    const { deliveryId, types, text, isJson } = call;
    const isRepeated = deliveryId !== undefined && isDelivered(w, webhook.id, deliveryId);
    // Answered as a success, since there is nothing for the sender to repeat.
    if (isRepeated || !isWanted(webhook.eventTypes, call)) {
      return c.json({ ok: true, started: false });
    }
    countCall(webhook.id);
    const happening = { name: types.at(-1) ?? webhook.name, text, isJson };
    // The check above only looks, while this one also records the delivery. It matters when two
    // copies arrive together and both pass the first check.
    const isFirst = () => deliveryId === undefined || noteDelivery(w, webhook.id, deliveryId);
    const run = await startHookRun(w, webhook, happening, isFirst);
    return c.json({ ok: true, started: run !== undefined }, 202);
  });
}
