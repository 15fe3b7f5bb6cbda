/*
 * Tests share links over HTTP against a running engine, from their creation until they are revoked
 * or expire. `share` creates a link through the API, and `openLink` visits it as a stranger would,
 * without a session. The tests use one engine and one clock, which two of them move forward by
 * hours. So a test should create its own links and not count on those of an earlier one.
 */
import { type IncomingHttpHeaders, request } from 'node:http';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openRoom, type RoomClient } from '../rooms/testRoom';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
beforeAll(async () => {
  // The extra host is for the test that opens a link under the client's own host name.
  tolva = await TestEngine.start({ hosts: ['tolva.test'] });
});
afterAll(() => tolva.remove());

/**
 * Has quotes and tags to show the escaping, and an icon attribute that makes the engine add a
 * library.
 */
const page = '<h1 title="x">Trip</h1><i data-lucide="sun"></i>';

/**
 * Given fields override the defaults. A failed creation ends the test here, so tests that expect a
 * refusal call the API directly.
 */
async function share(fields: object = {}) {
  const body = { title: 'Trip', html: page, ttl: '24h', brandMode: 'tolva', ...fields };
  type Made = { share: { id: string; expiresAt: number } };
  const answer = await tolva.call<Made>('POST', '/api/canvas/share', body);
  expect(answer.status).toBe(200);
  return answer.body.share;
}

function openLink(id: string, pin?: string, host = `sandbox.localhost:${tolva.port}`) {
  return new Promise<{ status: number; text: string; headers: IncomingHttpHeaders }>(
    (resolve, reject) => {
      const call = request(
        {
          port: tolva.port,
          host: '127.0.0.1',
          path: `/s/${id}`,
          method: pin === undefined ? 'GET' : 'POST',
          headers: {
            host,
            'content-type': 'application/x-www-form-urlencoded',
          },
        },
        async (answer) => {
          let text = '';
          for await (const piece of answer) text += piece;
          resolve({ status: answer.statusCode ?? 0, text, headers: answer.headers });
        },
      );
      call.on('error', reject);
      call.end(pin === undefined ? undefined : new URLSearchParams({ pin }).toString());
    },
  );
}

test('a share link opens its page until it is revoked', async () => {
  const { id } = await share({ title: '<Trip>', brandMode: 'vantrel' });
  const open = await openLink(id);
  expect(open.status).toBe(200);
  expect(open.text).toContain('&lt;Trip&gt;');
  expect(open.text).toContain('Vantrel Concierge');
  // The page is escaped in the `srcdoc` of the frame, together with the library that it uses.
  expect(open.text).toContain('&lt;h1 title=&quot;x&quot;&gt;');
  expect(open.text).not.toContain('<h1');
  expect(open.text).toContain('lib/lucide.js');
  expect(open.headers['content-security-policy']).toContain('sandbox allow-scripts');
  expect(open.headers).toMatchObject({ 'cache-control': 'no-store' });
  // Opening a link must not give the visitor a cookie, and other sites must not be able to read
  // the page through CORS.
  expect(open.headers['set-cookie']).toBeUndefined();
  expect(open.headers['access-control-allow-origin']).toBeUndefined();

  expect((await tolva.call('POST', `/api/canvas/share/${id}/revoke`, {})).body).toEqual({
    status: 'revoked',
  });
  const closed = await openLink(id);
  expect(closed.status).toBe(404);
  // An id that never existed must give the very same text as the revoked link, so that a visitor
  // cannot tell whether there was a page.
  expect(await openLink('never-made')).toMatchObject({ status: 404, text: closed.text });
  expect((await tolva.call('POST', '/api/canvas/share/never-made/revoke', {})).status).toBe(404);
});

test('a page shared on the client’s host is sandboxed and can load only its libraries', async () => {
  const { id } = await share();
  const { headers } = await openLink(id, undefined, 'tolva.test');
  const policy = headers['content-security-policy'];
  // This host also serves the client, so the page must not run with its origin. The `sandbox`
  // directive sees to that even when the link is opened directly, outside a frame.
  expect(policy).toMatch(/; sandbox allow-scripts$/);
  expect(policy).toContain('connect-src http://tolva.test/v1/ data: blob:;');
  // `'self'` would open this whole host to the shared page, and not just the path that is named
  // above.
  expect(policy).not.toContain("'self'");
});

test('a PIN protects a shared page, and the number of attempts is limited', async () => {
  const { id } = await share({ pin: 'Oslo7' });
  const asked = await openLink(id);
  expect(asked.status).toBe(200);
  expect(asked.text).not.toContain('Trip');
  // The PIN is case-sensitive. This wrong try also counts towards the limit below.
  expect((await openLink(id, 'oslo7')).status).toBe(403);
  // Spaces around the PIN are removed before the check, so a pasted PIN works.
  expect((await openLink(id, ' Oslo7 ')).text).toContain('Trip');

  // Parallel attempts are limited like consecutive ones.
  const guesses = await Promise.all(
    Array.from({ length: 15 }, (_, at) => openLink(id, `guess${at}`)),
  );
  // With 'oslo7' above, this makes ten wrong tries that were answered as wrong. The other six of
  // the 15 guesses are stopped by the limit. If the tries were counted only after the check,
  // parallel guesses could all get through.
  expect(guesses.filter(({ status }) => status === 403)).toHaveLength(9);
  // While the limit holds, even the right PIN is refused. Otherwise a guesser could simply go on
  // and would still notice a hit.
  expect((await openLink(id, 'Oslo7')).status).toBe(429);
  tolva.engine.clock.advance(6 * 3600_000);
  expect((await openLink(id, 'Oslo7')).status).toBe(200);
});

test('a share link expires after its lifetime', async () => {
  const { id } = await share();
  // Reads the status from the owner's list, because the link itself answers 404 and does not tell
  // why.
  const statusOf = async () => {
    type List = { shares: { id: string; status: string }[] };
    const { body } = await tolva.call<List>('GET', '/api/canvas/shares');
    return body.shares.find((one) => one.id === id)?.status;
  };
  expect(await statusOf()).toBe('active');
  tolva.engine.clock.advance(24 * 3600_000);
  expect((await openLink(id)).status).toBe(404);
  // An expired link stays in the owner's list, although visitors can no longer open it.
  expect(await statusOf()).toBe('expired');
});

test.each([
  ['a page of 512 KB', { html: 'я'.repeat(256 * 1024) }, 200],
  ['a page above 512 KB', { html: `${'я'.repeat(256 * 1024)}!` }, 413],
  ['a page of control characters', { html: '\0'.repeat(512 * 1024) }, 200],
  ['a PIN that is too short', { pin: '123' }, 400],
  ['an unknown lifetime', { ttl: '1y' }, 400],
])('validates the page size, PIN and lifetime of a share link: %s', async (_, fields, status) => {
  const body = { title: '', html: page, ttl: '7d', brandMode: 'tolva', ...fields };
  expect((await tolva.call('POST', '/api/canvas/share', body)).status).toBe(status);
});

test('only an admin can create, list and revoke the share links of a room', async () => {
  const { owner, guests } = await openRoom(tolva, ['ada@example.test']);
  const [ada] = guests as [RoomClient];
  const { roomId } = owner;
  const body = { title: 'Trip', html: page, ttl: '30d', brandMode: 'tolva', roomId };
  expect(await ada.person.call('POST', '/api/canvas/share', body)).toMatchObject({
    status: 403,
    body: { code: 'not_room_admin' },
  });
  const { id, expiresAt } = await share({ roomId, ttl: '30d' });
  const list = `/api/canvas/shares?roomId=${roomId}`;
  expect((await ada.person.call('GET', list)).status).toBe(403);
  const revoke = `/api/canvas/share/${id}/revoke`;
  // The guest tries it with the room and without it. Leaving out the room must not get around the
  // check for admins.
  for (const roomFields of [{ roomId }, {}]) {
    expect((await ada.person.call('POST', revoke, roomFields)).status).not.toBe(200);
  }
  // Shows that the refused attempts had no effect, which their status alone would not prove.
  expect((await openLink(id)).status).toBe(200);
  expect((await tolva.call('GET', list)).body.shares).toMatchObject([{ id, status: 'active' }]);
  const { apps } = (await tolva.call<{ apps: { id: string }[] }>('GET', '/api/published-apps'))
    .body;
  expect(apps.map((app) => app.id)).toContain(id);
  await tolva.call('POST', revoke, { roomId });
  expect((await openLink(id)).status).toBe(404);

  const clientRoom = await tolva.call<{ room: { id: string } }>('POST', '/api/rooms', {
    trustTier: 'client_scoped',
  });
  const short = await share({ roomId: clientRoom.body.room.id, ttl: '30d' });
  // Rounding absorbs the moments that may pass between creating a link and this check, so 29.9999
  // days still count as 30.
  const days = (end: number) => Math.round((end - tolva.engine.clock.now()) / (24 * 3600_000));
  // Both links were requested for 30 days. The room with the `client_scoped` tier shortens its
  // link to 14, while the first room keeps the full time.
  expect([days(expiresAt), days(short.expiresAt)]).toEqual([30, 14]);
});
