/*
 * Checks that two heavy loads leave the engine able to answer others: a web socket frame with very
 * many key presses, and a screenshot of a 4K desktop. The first drives `serveViewer` with fake
 * sockets, the second lets `takeScreenshot` connect to a small VNC server on this computer.
 */
import { randomBytes } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import type { WSEvents } from 'hono/ws';
import { expect, test } from 'vitest';
import { expectOthersAnswered } from '../../../src/engine/testSpeed';
import { ByteReader } from './byteReader';
import { serveViewer } from './desktopViewer';
import { takeScreenshot } from './takeScreenshot';

test('a frame full of input does not block the engine', async () => {
  let written = 0;
  const write = ({ length }: Uint8Array) => {
    written += length;
    // Real sockets take longer.
    const end = performance.now() + 0.005;
    // Waits without yielding, so the time spent in each write blocks the event loop as a slow
    // system call would.
    while (performance.now() < end);
  };
  const socket = Object.assign(new EventEmitter(), { write, destroy() {}, resume() {} });
  const page = { send() {}, close() {}, pause() {}, resume() {} };
  const rights = { canControl: () => true, getCloseReason: () => null };
  const connection = { socket, reader: new ByteReader() };
  const events = serveViewer(connection as never, rights) as Required<WSEvents>;
  const send = (bytes: Uint8Array) =>
    events.onMessage({ data: Uint8Array.from(bytes).buffer } as MessageEvent, {} as never);
  events.onOpen({} as Event, { raw: page } as never);
  // The viewer's whole handshake in one frame: 12 bytes of version, the chosen security type and
  // the sharing flag. The single byte written afterwards is the engine's own, which shows that
  // relaying has begun.
  send(Buffer.from('RFB 003.008\n\x01\x00'));
  await expect.poll(() => written).toBe(1);
  // Each key message has 8 bytes, so this makes 200,000 messages. At 5 microseconds per write they
  // take at least a second in total.
  const keys = Buffer.alloc(1_600_000, Buffer.from([4, 1, 0, 0, 0, 0, 0, 1]));
  await expectOthersAnswered(async () => {
    const before = written;
    send(keys);
    await expect.poll(() => written, { timeout: 20_000 }).toBe(before + keys.length);
  });
  events.onClose({ code: 1000 } as CloseEvent, {} as never);
});

test('a picture of a large desktop does not block the engine', async () => {
  const [width, height] = [3840, 2160];
  const pixels = randomBytes(width * height * 4);
  const server = createServer(async (socket) => {
    const reader = new ByteReader();
    socket.on('data', (bytes) => reader.push(bytes)).on('error', () => {});
    socket.write('RFB 003.008\n\x01\x01');
    await reader.read(13);
    // Four zero bytes report a successful sign-in. The desktop's size follows, then 16 bytes of
    // pixel format and an empty name.
    const size = Buffer.alloc(28);
    size.writeUInt16BE(width, 4);
    size.writeUInt16BE(height, 6);
    socket.write(size);
    await reader.read(39);
    // Announces one rectangle at the origin that covers the whole screen. Its encoding stays 0,
    // which means raw pixels, so `width * height * 4` bytes must follow.
    const update = Buffer.alloc(16);
    update.writeUInt16BE(1, 2);
    update.writeUInt16BE(width, 8);
    update.writeUInt16BE(height, 10);
    socket.write(update);
    socket.write(pixels);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  await expectOthersAnswered(() => takeScreenshot({ host: '127.0.0.1', port }));
  server.close();
});
