// @vitest-environment jsdom

import { describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import {
  cancelPairing,
  createPairing,
  getDevices,
  pairingCancelRequest,
  sendFeedback,
} from './devices';

const api = new EngineClient();

describe('devices', () => {
  it('lists each device once, sessions first, with its trust details', async () => {
    // The replies match the order of the requests: first the sessions, then the paired devices. A
    // session may name its ID "id" or "sessionId".
    const sent = stubFetch(
      { body: { current: 's1', sessions: [{ id: 's1' }, { sessionId: 's2', label: 'Mac' }, {}] } },
      {
        body: {
          devices: [
            { id: 's2', label: 'Double' },
            { id: 'd1', requiresTrust: true, code: 'composio', trustedAt: null },
            { id: 'd2', isNew: false, requiresTrust: true, trustedAt: 7 },
          ],
        },
      },
    );
    const devices = await getDevices(api);
    expect(sent.map(({ path }) => path)).toEqual(['/api/auth/sessions', '/api/tolva-devices']);
    // "s2" is in both lists and keeps the label "Mac" from its session. The empty session is
    // dropped, and one without a label gets a default.
    expect(devices).toMatchObject([
      { id: 's1', label: 'Tolva device', current: true },
      { id: 's2', label: 'Mac', current: false },
      { id: 'd1', isNew: true, pairingCode: 'composio', trustedAt: null },
      { id: 'd2', trustedAt: 7 },
    ]);
    expect(devices).toHaveLength(4);
    // "d1" counts as new because it requires trust and has none yet. "d2" is trusted already, so
    // the field stays unset.
    expect(devices[3]?.isNew).toBeUndefined();
    expect(devices[0]).not.toHaveProperty('trustedAt');
  });

  it.each([404, 501])(
    'lists only the sessions when the device list returns status %i',
    async (status) => {
      // The sessions may also arrive as a bare array, without the surrounding object.
      stubFetch({ body: [{ id: 's' }] }, { status });
      expect(await getDevices(api)).toHaveLength(1);
    },
  );

  // Only 404 and 501 mean that the list does not exist. Hiding a status such as 500 would make
  // paired devices seem to be gone.
  it('rejects when the device list fails with another status', async () => {
    stubFetch({ body: [{ id: 's' }] }, { status: 500 });
    await expect(getDevices(api)).rejects.toMatchObject({ status: 500 });
  });
});

describe('pairing codes', () => {
  // "admin" always brings "client" along, and an unknown scope falls back to "client". The
  // lifetime is kept from 1000 to 180,000 ms, so 500 is raised and 600,000 is cut. A lifetime of 0
  // is left out of the request.
  it.each([
    [undefined, { scopes: ['client'] }],
    [
      { scopes: ['admin'], ttlMs: 500 },
      { scopes: ['admin', 'client'], ttlMs: 1000 },
    ],
    [
      { scopes: ['root'], ttlMs: 600_000 },
      { scopes: ['client'], ttlMs: 180_000 },
    ],
    [
      { label: 'TV', ttlMs: 0 },
      { scopes: ['client'], label: 'TV' },
    ],
  ])('requests a code with the options %j', async (options, body) => {
    const sent = stubFetch({ body: { id: 'p', code: '4711' } });
    expect(await createPairing(api, options)).toMatchObject({ id: 'p', code: '4711', url: null });
    expect(sent[0]?.body).toEqual(body);
  });

  it('cancels a code with POST on the cloud host and DELETE elsewhere', async () => {
    expect(pairingCancelRequest('a/b', true)).toEqual({
      path: '/api/auth/pairing/a%2Fb/revoke',
      method: 'POST',
      body: '{}',
    });
    const sent = stubFetch({});
    // No host is passed here, so the current address decides, and the test page does not count as
    // the cloud host.
    await cancelPairing(api, 'a/b');
    expect(sent).toMatchObject([{ path: '/api/auth/pairing/a%2Fb', init: { method: 'DELETE' } }]);
  });
});

it('sends "tolva-web" as the source of feedback', async () => {
  const sent = stubFetch({});
  await sendFeedback(api, 'Hi');
  expect(sent[0]?.body).toEqual({ text: 'Hi', source: 'tolva-web' });
});
