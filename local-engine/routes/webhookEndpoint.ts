/*
 * Authenticates calls from other programs, filters them, limits them per webhook and starts a run
 * for the rest. Two maps in memory connect the calls: one holds the accepted calls of the last
 * minute, the other counts refusals until they are reported. A refused caller learns at once how
 * long to wait, while the user gets one collected notice about a second later.
 */
import { Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { readBody } from '../base/http/input';
import { startTriggeredRun } from '../bot/routineRuns/triggeredRuns';
import type { ApiEnv, Engine, Workspace } from '../context';
import { isArchived } from '../workspaces/bots/bots';
import { matchesEventTypes, parseWebhookCall } from '../workspaces/routines/webhookCall';
import {
  authenticateWebhook,
  isDelivered,
  saveDelivery,
  type Webhook,
} from '../workspaces/routines/webhooks';
import { reportIncident } from '../workspaces/threads/incidents';

const MAX_BYTES = 256 * 1024;
const MINUTE = 60_000;
const MAX_CALLS_PER_MINUTE = 30;
/**
 * The names in braces match the keys of `values` in reportRefusedCall.
 */
const REFUSED_CALLS =
  '**{name}** was called more than {limit} times in a minute. Calls refused: {count}.\n\nThe senders were told when to try again.';

/**
 * The delivery id is kept with the time so that an event sent again does not count twice.
 */
interface CountedCall {
  at: number;
  deliveryId: string | undefined;
}

/**
 * Other programs call this route to start a bot. It needs no session, only the secret of the
 * webhook.
 */
export function webhookEndpoint(engine: Engine): Hono<ApiEnv> {
  const lastCalls = new Map<string, CountedCall[]>();
  const refusedCalls = new Map<string, number>();

  /** Counts a call. If there were too many, returns the seconds until the next one is accepted. */
  function countCall(webhookId: string, deliveryId: string | undefined): number {
    const now = engine.clock.now();
    // The absolute difference also drops times far ahead of the clock, which can remain after the
    // clock was set back. They would otherwise count until the clock caught up.
    const calls = (lastCalls.get(webhookId) ?? []).filter(({ at }) => Math.abs(now - at) < MINUTE);
    // Services send an event again when the response takes too long.
    if (deliveryId && calls.some((call) => call.deliveryId === deliveryId)) return 0;
    const [first] = calls;
    if (first && calls.length >= MAX_CALLS_PER_MINUTE) {
      // With the oldest call at 0 s and the clock at 20 s, the wait is 0 + 60 - 20 = 40 seconds.
      // Rounding up gives at least 1, which matters because 0 means accepted. The minimum keeps
      // the wait within 60 if the oldest time lies ahead of the clock.
      return Math.ceil((Math.min(first.at, now) + MINUTE - now) / 1000);
    }
    // Only accepted calls are stored, so a caller who keeps trying does not push back its own
    // waiting time.
    lastCalls.set(webhookId, [...calls, { at: now, deliveryId }]);
    return 0;
  }

  /** Tells the user, with one write a second at most. */
  function reportRefusedCall(w: Workspace, { id, name }: Webhook): void {
    const count = refusedCalls.get(id) ?? 0;
    refusedCalls.set(id, count + 1);
    // A count above zero means that a report is already on its way, and this refusal has just been
    // added to it.
    if (count > 0) return;
    const report = () => {
      // The count is read when the report is written, not when it is planned: three refusals
      // within the second give one notice with 3.
      const values = { name, limit: MAX_CALLS_PER_MINUTE, count: refusedCalls.get(id) ?? 0 };
      const cause = `refusedCalls:${id}`;
      reportIncident(w, { cause, text: REFUSED_CALLS, values, isCounted: true });
    };
    const reportSoon = async () => {
      await w.db.retryUntilStored(report).catch(console.error);
      // Also reached after a failed write, so the next refusal can plan a new report.
      refusedCalls.delete(id);
    };
    // unref lets the process exit without waiting for this timer.
    setTimeout(reportSoon, 1000).unref();
  }

  return new Hono<ApiEnv>().post('/:id', async (c) => {
    // The body is read unparsed, because a signature is checked against it as it was sent.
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
    // Comes before counting, so repeated and unwanted events use up none of the 30 calls.
    if (isRepeated || !matchesEventTypes(webhook.eventTypes, call)) {
      return c.json({ ok: true, started: false });
    }
    const seconds = countCall(webhook.id, deliveryId);
    if (seconds > 0) {
      reportRefusedCall(w, webhook);
      const error = `Too many calls. Try again in ${seconds} seconds.`;
      const headers = { 'retry-after': String(seconds) };
      return c.json({ error, code: 'too_many_calls' }, 429, headers);
    }
    const event = { name: types.at(-1) ?? webhook.name, text, isJson };
    // Passed on as a function, so the delivery is recorded only when the run is about to start. Of
    // two copies that both passed the check above, only the one that records the id first counts
    // as new.
    const isFirst = () => deliveryId === undefined || saveDelivery(w, webhook.id, deliveryId);
    const run = await startTriggeredRun(w, webhook, event, isFirst);
    return c.json({ ok: true, started: run !== undefined }, 202);
  });
}
