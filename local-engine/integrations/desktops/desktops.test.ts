/*
 * Drives the live-screen and rented-computer routes of a test engine against a VNC server on
 * loopback. A test calls `start` first, which fills the shared `engine` and `desktop` that
 * `afterEach` takes down. `connect` posts for a path and a ticket, `watch` turns them into an open
 * VNC session, and `pressKey` and `readPixel` write raw messages to it. Input that gets through
 * shows up in `desktop.received`, so the tests compare that list to learn what the engine passed
 * on.
 */
import { afterEach, expect, test } from 'vitest';
import { type ClientOptions, WebSocket } from 'ws';
import { TestEngine } from '../../testEngine';
import { ByteReader } from './byteReader';
import { TestDesktop } from './testDesktop';

let engine: TestEngine;
let desktop: TestDesktop;
afterEach(async () => {
  await engine.remove();
  desktop.stop();
});

/**
 * `answer` is the hex response that the desktop expects to its challenge; without it, the desktop
 * asks for no password. `password` is what the engine knows, so the two can be made to disagree.
 */
async function start(answer?: string, password?: string): Promise<void> {
  desktop = await TestDesktop.start(answer);
  const found = { host: '127.0.0.1', port: desktop.port };
  engine = await TestEngine.start({ desktop: found, phonePages: ['https://phone.test'] });
  if (!password) return;
  engine.engine.settings.desktop = { ...found, password };
}

const LIVE = '/api/live-screen/primary';
const post = <Body = Record<string, string>>(path: string, body: object = {}) =>
  engine.call<Body>('POST', path, body);

interface ViewerTicket {
  path: string;
  wsTicket: string;
}

interface Viewer {
  socket: WebSocket;
  reader: ByteReader;
  closed: Promise<number>;
}

/** Connects like the client's viewer and completes the VNC handshake. */
async function watch(
  { path, wsTicket }: ViewerTicket,
  options: ClientOptions = {},
): Promise<Viewer> {
  // A browser's WebSocket cannot set headers of its own, so the ticket travels as a second
  // subprotocol.
  const protocols = ['binary', `tolva.ticket.${wsTicket}`];
  const socket = new WebSocket(engine.url.replace('http', 'ws') + path, protocols, {
    ...options,
    headers: { cookie: engine.ownerCookie, ...options.headers },
  });
  const reader = new ByteReader();
  // Listening starts before the socket opens, so the desktop's greeting cannot slip by unread.
  socket.on('message', (data: Buffer) => reader.push(data));
  // Created up front, so that a test can still get the close code after the socket has closed.
  const closed = new Promise<number>((resolve) => socket.on('close', resolve));
  // If the engine refuses the upgrade, `ws` emits an error whose message contains the HTTP status.
  // The tests match on that `403`.
  await new Promise((resolve, reject) => socket.on('open', resolve).on('error', reject));
  expect((await reader.read(12)).toString()).toBe('RFB 003.008\n');
  socket.send(Buffer.from('RFB 003.008\n'));
  // One sign-in type is offered: 1, no password. The engine has already dealt with the desktop's
  // own password.
  expect([...(await reader.read(2))]).toEqual([1, 1]);
  socket.send(Buffer.from([1]));
  await reader.read(4);
  socket.send(Buffer.from([0]));
  // Width and height take 4 bytes, the pixel format 16 and the name length 4, so the name starts
  // at 24.
  expect((await reader.read(28)).subarray(24).toString()).toBe('Test');
  return { socket, reader, closed };
}

/**
 * Type 4, the "pressed" flag, two bytes of padding, then a 32-bit key code. Only its lowest byte
 * is filled, so `key` must stay below 256.
 */
const pressKey = ({ socket }: Viewer, key: number) =>
  socket.send(Buffer.from([4, 1, 0, 0, 0, 0, 0, key]));

/**
 * Requests the whole picture and returns its first pixel. The desktop answers in order, so it has
 * handled all earlier messages by then.
 */
async function readPixel({ socket, reader }: Viewer): Promise<number[]> {
  // The 0 after the type asks for the full picture instead of changes. The width is 1 * 256 + 64 =
  // 320.
  socket.send(Buffer.from([3, 0, 0, 0, 0, 0, 1, 64, 0, 200]));
  // The update header has 4 bytes and the rectangle header 12. This viewer has not asked for the
  // screen size, so no other rectangle comes before the pixels.
  await reader.read(16);
  const pixels = await reader.read(320 * 200 * 4);
  return [...pixels.subarray(0, 3)];
}

/**
 * Without a lease, the viewer may only watch.
 */
const connect = async (lease: object = {}) =>
  (await post<ViewerTicket>(`${LIVE}/connect`, lease)).body;

test('only the lease holder can control a desktop, and a ticket opens only one socket', async () => {
  await start();
  const connection = await connect();
  const passiveViewer = await watch(connection);
  // This key must be dropped: the check of `received` further down does not list it.
  pressKey(passiveViewer, 1);
  expect(await readPixel(passiveViewer)).toEqual([40, 160, 90]);
  await expect(watch(connection)).rejects.toThrow('403');
  // Each call gets a fresh ticket, so a 403 comes from the origin or the query and not from a used
  // ticket.
  const watchFrom = async (origin: string, query = '') => {
    const { path, wsTicket } = await connect();
    const headers = { 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'websocket' };
    return watch({ path: path + query, wsTicket }, { origin, headers });
  };
  const { ticket } = (await post('/api/auth/stream-ticket')).body;
  // The refused attempt must leave the stream ticket usable, since the allowed origin succeeds
  // with it below.
  await expect(watchFrom('https://evil.test', `?ticket=${ticket}`)).rejects.toThrow('403');
  await expect(watchFrom('https://phone.test')).rejects.toThrow('403');
  await watchFrom('https://phone.test', `?ticket=${ticket}`);

  const { lease } = (await post<{ lease: object }>(`${LIVE}/lease`, { requestId: 'a' })).body;
  // Repeating a `requestId` returns the lease already granted, while a different one counts as a
  // rival.
  expect(await post(`${LIVE}/lease`, { requestId: 'a' })).toMatchObject({ body: { lease } });
  expect(await post(`${LIVE}/lease`, { requestId: 'b' })).toMatchObject({
    status: 409,
    body: { code: 'lease_held' },
  });
  const controller = await watch(await connect(lease));
  pressKey(controller, 2);
  // A pointer event with a ninth button, which is one byte longer.
  controller.socket.send(Buffer.from([5, 0x81, 0, 10, 0, 20, 1]));
  await readPixel(controller);
  expect(desktop.received).toEqual(['key 2', 'press 10,20']);

  expect((await post(`${LIVE}/release`, lease)).status).toBe(200);
  // Sent after the release, so it must not reach the desktop: the list keeps its two entries.
  pressKey(controller, 3);
  expect(await controller.closed).toBe(4001);
  expect(desktop.received).toHaveLength(2);
});

test('an expired lease stops the input, and the bot waits until control is returned', async () => {
  await start();
  const bot = await engine.mainBot();
  await engine.call('PATCH', `/api/bots/${bot.id}`, { computer: 'local' });
  const { lease } = (await post<{ lease: object }>(`${LIVE}/lease`, { requestId: 'a' })).body;
  const controller = await watch(await connect(lease));
  // These steps need a lease of more than 40 s and at most 51 s. At 80 s only the heartbeat has
  // kept it alive; 11 s later, 51 s after the heartbeat, it has run out.
  engine.engine.clock.advance(40_000);
  expect((await post(`${LIVE}/lease/heartbeat`, lease)).status).toBe(200);
  engine.engine.clock.advance(40_000);
  expect((await engine.call('GET', LIVE)).body).toMatchObject({ lease: { owner: 'other' } });
  engine.engine.clock.advance(11_000);
  expect(await controller.closed).toBe(4002);
  expect(await post(`${LIVE}/lease/heartbeat`, lease)).toMatchObject({
    body: { code: 'lease_expired' },
  });
  // The expired lease stays in place, so bots remain paused until a release or the ten-minute
  // limit in `ScreenControl`.
  expect((await engine.call('GET', LIVE)).body).toMatchObject({
    lease: { owner: 'paused', agentState: 'paused', expiresAt: null },
  });

  await engine.send('steps');
  const { body } = await engine.call<{ bots: { id: string; threadId: string }[] }>(
    'GET',
    '/api/bots',
  );
  // The test has not set the second bot's computer to `local`, so the lease does not hold it up
  // and its tool runs.
  const { id, threadId } = body.bots[1] as (typeof body.bots)[0];
  await post(`/api/bots/${id}/messages`, { text: 'steps', threadId, sendId: 'elsewhere' });
  expect((await engine.waitUntilIdle(threadId)).some(({ tool }) => tool?.ok)).toBe(true);
  // The main bot's turn is still open but has not used a tool.
  expect(engine.engine.turns.get(bot.threadId)).toBeDefined();
  expect((await engine.messages()).some(({ tool }) => tool)).toBe(false);
  // This works on an expired lease, because `release` rejects only a claim that does not match the
  // current lease.
  await post(`${LIVE}/release`, lease);
  const messages = await engine.waitUntilIdle();
  expect(messages.some(({ tool }) => tool?.ok)).toBe(true);
  expect(messages.some(({ reasoning }) => reasoning?.includes('You have control'))).toBe(true);
});

// The test challenge encrypted by OpenSSL with the password "secret".
const SECRET = '752440ee2bfcc2a0d9013fd20371e23b';

// The wrong password fails at the desktop's reply, the absent one before the engine even chooses
// password sign-in.
test.each([
  ['secret', 200, undefined],
  ['wrong', 502, 'desktop_wrong_password'],
  [undefined, 502, 'desktop_needs_password'],
])('checks the desktop password: %s', async (password, status, code) => {
  await start(SECRET, password);
  const answer = await post(`${LIVE}/connect`);
  expect([answer.status, answer.body.code]).toEqual([status, code]);
});

/**
 * In a PNG, 8 bytes of signature and 8 of chunk header come before the width and height.
 */
const readSize = (png: Buffer) => [png.readUInt32BE(16), png.readUInt32BE(20)];

test('one session controls a rented computer until that session ends', async () => {
  await start();
  const path = '/api/computers/c1/screen';
  const { sid, wsTicket } = (await post(`${path}/sessions`)).body as Record<string, string>;
  const viewer = await watch({ path: `${path}/ws/${sid}`, wsTicket: wsTicket as string });
  // The session has no lease yet, so this key is dropped. Key 2 passes on the same socket once the
  // session has taken control.
  pressKey(viewer, 1);
  await post(`${path}/sessions/${sid}/lease`, { requestId: 'a' });
  expect((await post(`${path}/sessions/other/lease`, { requestId: 'b' })).status).toBe(409);
  pressKey(viewer, 2);
  await readPixel(viewer);
  expect(desktop.received).toEqual(['key 2']);
  const picture = await engine.fetch(`/api/computers/c1/latest-frame`);
  expect(picture.headers.get('content-type')).toBe('image/png');
  expect(readSize(Buffer.from(await picture.arrayBuffer()))).toEqual([320, 200]);
  const takeOver = () => post(`${path}/sessions/other/lease`, { requestId: 'b' });
  viewer.socket.close();
  await viewer.closed;
  // The engine may notice the closed socket a little later, so the request is repeated until the
  // lease is free.
  await expect.poll(async () => (await takeOver()).status).toBe(200);
});

test('a user disconnected from a rented computer keeps control until it is released', async () => {
  await start();
  const path = '/api/computers/c1/screen/sessions';
  const { sid, wsTicket = '' } = (await post(path)).body;
  const viewer = await watch({ path: `/api/computers/c1/screen/ws/${sid}`, wsTicket });
  await post(`${path}/${sid}/lease`, { requestId: 'a' });
  desktop.disconnectAll();
  expect(await viewer.closed).toBe(1011);
  const takeOver = async () => (await post(`${path}/other/lease`, { requestId: 'b' })).status;
  // Gives a mistaken release time to happen; an immediate 409 would prove little.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(await takeOver()).toBe(409);
  await post(`${path}/${sid}/release`);
  expect(await takeOver()).toBe(200);
});

test('reports an unreachable desktop and a missing one', async () => {
  await start();
  desktop.stop();
  expect(await post(`${LIVE}/connect`)).toMatchObject({ body: { code: 'desktop_unreachable' } });
  // With no saved desktop and none in the settings, there is no screen to offer.
  engine.engine.settings.desktop = undefined;
  expect((await engine.call('GET', LIVE)).body).toMatchObject({
    sessionState: 'unavailable',
    reason: 'no_active_screen',
  });
});

test('saves a desktop only if it responds, and never returns its password', async () => {
  await start(SECRET);
  const { port } = desktop;
  // Clears the fallback from the settings, so that the results below depend on the saved desktop
  // alone.
  engine.engine.settings.desktop = undefined;
  const saveDesktop = (fields: object) => engine.call('PUT', `${LIVE}/desktop`, fields);
  const cases = [
    [{ address: 'a b' }, 'desktop_bad_address'],
    [{ address: `${port}`, password: 'wrong' }, 'desktop_wrong_password'],
  ] as const;
  for (const [fields, code] of cases) expect((await saveDesktop(fields)).body.code).toBe(code);
  expect((await engine.call('GET', LIVE)).body.sessionState).toBe('unavailable');

  expect((await saveDesktop({ address: `${port}`, password: 'secret' })).status).toBe(200);
  const { body } = await engine.call('GET', `${LIVE}/desktop`);
  // `toEqual` fails on an additional field that has a value, so a returned password would be
  // noticed.
  expect(body).toEqual({ address: `127.0.0.1:${port}` });
  // Shows that the saved password is used: the desktop demands one, yet the viewer is offered a
  // session without.
  await watch(await connect());
  await engine.call('DELETE', `${LIVE}/desktop`);
  expect((await engine.call('GET', LIVE)).body.sessionState).toBe('unavailable');
});
