// @vitest-environment jsdom
import { expect, it, test } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import * as api from './packagesApi';

// The two answers are used in turn. A failed request gives the source "builtin", while an empty
// list from the engine still counts as "server", although its packages are filled in from the
// built-in ones too.
it('offers the built-in setups when the engine has no list', async () => {
  stubFetch({ status: 500 }, { body: { packages: [] } });
  expect(await api.listPackages()).toMatchObject({ source: 'builtin', packages: { length: 3 } });
  expect(await api.listPackages()).toMatchObject({ source: 'server', packages: { length: 3 } });
});

it('starts a setup with a request id and the time zone of the user', async () => {
  const sent = stubFetch({ body: { progressPct: 20 } });
  // The answer holds nothing but the progress, so the package id and the status "applying" must
  // come from the call itself.
  const status = await api.applyPackage('c:1', 'concierge-watchdog', 'pkg_1');
  expect(status).toMatchObject({ packageId: 'concierge-watchdog', status: 'applying' });
  // A colon is allowed in an id but has to be encoded in the path.
  expect(sent[0]).toMatchObject({
    path: '/api/computers/c%3A1/package/apply',
    body: { packageId: 'concierge-watchdog', requestId: 'pkg_1', timezone: expect.any(String) },
  });
  // The same request id goes into the body and into this header.
  expect(sent[0]?.headers.get('idempotency-key')).toBe('pkg_1');
});

// Covers each kind of input check. Most calls reject with a code, whereas resumeHandover resolves
// to an outcome and folderFileUrl returns null. The last line proves that every check ran before a
// request was sent.
it('sends no request for an invalid id or path', async () => {
  const sent = stubFetch({});
  const file = new File(['x'], 'a/b');
  const computer = { computerId: 'a/b', generation: null };
  await expect(api.restartSafely(computer)).rejects.toMatchObject({ code: 'bad_id', status: 400 });
  await expect(api.readPackageStatus('..')).rejects.toMatchObject({ code: 'bad_id' });
  await expect(api.restoreSnapshot('c', 'a/b', 'rb_1')).rejects.toMatchObject({ code: 'bad_id' });
  await expect(api.resumeRoutine('c', '')).rejects.toMatchObject({ code: 'bad_id' });
  await expect(api.listFolder('c', '/etc')).rejects.toMatchObject({ code: 'bad_path' });
  await expect(api.uploadToFolder('c', '', file)).rejects.toMatchObject({ code: 'bad_path' });
  // A bad handover id is answered before the try block, but a bad computer id throws inside it and
  // ends up as the general error.
  expect(await api.resumeHandover('c', 'a/b', 'ho_1')).toBe('forbidden');
  expect(await api.resumeHandover('a/b', 'h', 'ho_1')).toBe('error');
  expect(api.folderFileUrl('c', './')).toBeNull();
  expect(sent).toHaveLength(0);
});

// The rows cover the default, the lower limit and the upper limit.
test.each([
  [{}, 15_000],
  [{ estimatedReadyMs: 1000 }, 3000],
  [{ estimatedReadyMs: 500_000 }, 120_000],
])(
  'for the restart response %j, expects the computer to be ready after %i ms',
  async (body, estimatedReadyMs) => {
    const sent = stubFetch({ body });
    const computer = { computerId: 'c', generation: 4 };
    expect(await api.restartSafely(computer)).toEqual({ estimatedReadyMs });
    expect(sent[0]?.body).toMatchObject({ generation: 4 });
  },
);

// In the first row the mode arrives in the status field. The link in the second row begins with
// the right host name but continues it, so it is dropped; the missing mode then reads as
// server_ip.
test.each([
  [{ status: 'tailscale_exit' }, { mode: 'tailscale_exit', authUrl: null }],
  [{ authUrl: 'https://login.tailscale.com.evil.example/a' }, { mode: 'server_ip', authUrl: null }],
  [
    { mode: 'server_ip', authUrl: 'https://login.tailscale.com/a/1' },
    { mode: 'server_ip', authUrl: 'https://login.tailscale.com/a/1' },
  ],
])('accepts only a sign-in link of the right host: %j', async (body, result) => {
  stubFetch({ body });
  expect(await api.switchNetworkExit('c', 'connect')).toEqual(result);
});

// Success needs no body. A used handover is recognized by the status 409 or by its code, whichever
// status comes with that code. A broken connection is reported as an outcome and doesn't reject.
test.each([
  [{ status: 204 }, 'resumed'],
  [{ status: 409 }, 'already_used'],
  [{ status: 400, body: { code: 'HANDOVER_ALREADY_USED' } }, 'already_used'],
  [{ status: 404 }, 'forbidden'],
  [{ status: 500 }, 'error'],
  [new Error('cut'), 'error'],
])('reports a handover answered with %j as %s', async (answer, outcome) => {
  stubFetch(answer);
  expect(await api.resumeHandover('c', 'h', 'ho_1')).toBe(outcome);
});

// "9lives" is not accepted as a code, and the second body has none, so both get the code for the
// status 409. The third row shows that the error field can supply the code as well.
test.each([
  [{ status: 409, body: { code: '9lives' } }, 'conflict'],
  [{ status: 409, body: 'no JSON' }, 'conflict'],
  [{ status: 422, body: { error: 'Tier_not_supported' } }, 'Tier_not_supported'],
])('reports the error response %j with the code %s', async (answer, code) => {
  stubFetch(answer);
  await expect(api.switchNetworkExit('c', 'connect')).rejects.toMatchObject({ code });
});
