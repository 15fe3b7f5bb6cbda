import { expect, it, vi } from 'vitest';
import { accountEndpoints } from '../endpoints/account';
import { contentEndpoints } from '../endpoints/content';
import { conversationEndpoints } from '../endpoints/conversation';
import { firstEndpoints } from '../endpoints/first';
import { providerEndpoints } from '../endpoints/providers';
import { signInEndpoints } from '../signIn';
import { EngineClient } from './EngineClient';
import { stubFetch } from './testing/stubFetch';

it('has methods that work when handed on alone', async () => {
  stubFetch({ body: { bots: [], botQueuedMessages: { t: [] } } });
  const client = new EngineClient();
  const { getBots, request } = client;
  expect(await getBots()).toEqual([]);
  expect(client.lastQueued579).toEqual({ t: [] });
  expect(await request('/api/bots')).toHaveProperty('bots');
});

it('reports a lost authorisation to the listener of the moment', async () => {
  stubFetch({ status: 401 });
  const client = new EngineClient();
  client.onAuthLost = vi.fn();
  await expect(client.getRoutines()).rejects.toMatchObject({ status: 401 });
  expect(client.onAuthLost).toHaveBeenCalledOnce();
});

it('gets each method from one file only', () => {
  const names = [
    firstEndpoints,
    signInEndpoints,
    conversationEndpoints,
    providerEndpoints,
    accountEndpoints,
    contentEndpoints,
    { request: 0, send590: 0, requestBlob: 0, onAuthLost: 0 },
  ].flatMap(Object.keys);
  expect(names.filter((name, place) => names.indexOf(name) !== place)).toEqual([]);
});
