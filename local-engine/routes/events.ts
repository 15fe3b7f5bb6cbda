import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { Hono } from 'hono';
import { Refusal } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { homesOf } from '../people/members';
import { isSignedIn } from '../people/sessions';

export const events = new Hono<ApiEnv>().get('/events', (c) => {
  const { workspace: w, caller } = c.var;
  if (w.events.isClosed) throw new Refusal(503, 'no_events', 'The event stream is closed.');
  const homes = homesOf(w);
  w.events.open(c.env.outgoing, {
    homes,
    person: w.person,
    session: caller.sessionId,
    isWelcome: () => isSignedIn(w, caller),
    since: c.req.query('since') ?? c.req.header('last-event-id'),
    tellRunning: () => homes.flatMap((home) => w.turns.tellAgain(home)),
  });
  return RESPONSE_ALREADY_SENT;
});
