/*
 * Runs the client against a stubbed fetch, partly through endpoint functions that take it as their
 * argument. One test covers state that a bot list request leaves on the client, the other the
 * sign-out callback.
 */
import { expect, it, vi } from 'vitest';
import { getBots } from '../endpoints/conversation';
import { getRoutines } from '../endpoints/routines';
import { EngineClient } from './EngineClient';
import { stubFetch } from './testing/stubFetch';

it('keeps the follow-up queues of the bot list, and its request method works unbound', async () => {
  stubFetch({ body: { bots: [], botQueuedMessages: { t: [] } } });
  const client = new EngineClient();
  expect(await getBots(client)).toEqual([]);
  expect(client.lastQueued579).toEqual({ t: [] });
  // Taking the method off the client loses its this value, which callers may do when passing it
  // on.
  const { request } = client;
  expect(await request('/api/bots')).toHaveProperty('bots');
});

it('calls the current onAuthLost listener when a request returns 401', async () => {
  stubFetch({ status: 401 });
  const client = new EngineClient();
  // Assigned after construction on purpose: the client looks up the listener when a request fails,
  // not when it is created.
  client.onAuthLost = vi.fn();
  await expect(getRoutines(client)).rejects.toMatchObject({ status: 401 });
  expect(client.onAuthLost).toHaveBeenCalledOnce();
});
