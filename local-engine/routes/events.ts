/*
 * Opens a caller's event stream across the listed workspaces. `w.events.open` gets the raw Node
 * response, and the returned marker tells the server adapter not to send one of its own.
 */
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import type { ApiEnv } from '../context';
import { listWorkspaceIds } from '../people/listWorkspaceIds';
import { isSignedIn } from '../people/sessions';

export const events = new Hono<ApiEnv>().get('/events', (c) => {
  const { workspace: w, caller } = c.var;
  if (w.events.isClosed) throw new ApiError(503, 'no_events', 'The event stream is closed.');
  const workspaceIds = listWorkspaceIds(w);
  w.events.open(c.env.outgoing, {
    workspaceIds,
    person: w.person,
    isHidden: c.req.query('hidden') !== undefined,
    session: caller.sessionId,
    // Passed as a function so that the sign-in can be checked again while the stream is open.
    isAuthorized: () => isSignedIn(w, caller),
    since: c.req.query('since') ?? c.req.header('last-event-id'),
    listRunningTurns: () => workspaceIds.flatMap((id) => w.turns.replayEvents(id)),
  });
  return RESPONSE_ALREADY_SENT;
});
