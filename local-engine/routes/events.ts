import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { Hono } from 'hono';
import { Refusal } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { identify } from '../people/sessions';

export const events = new Hono<ApiEnv>().get('/events', (c) => {
  const { workspace: w, caller } = c.var;
  if (w.events.isClosed) throw new Refusal(503, 'no_events', 'The event stream is closed.');
  w.events.open(c.env.outgoing, {
    accountId: w.accountId,
    sessionId: caller.sessionId,
    isWelcome: () => identify(w, c.req.header('cookie')) !== null,
    since: c.req.query('since') ?? c.req.header('last-event-id'),
    tellRunning: () => w.turns.tellAgain(w.accountId),
  });
  return RESPONSE_ALREADY_SENT;
});
