/*
 * Checks the flow control between a desktop and its viewer in both directions, and how the end of
 * the desktop's connection reaches the viewer. Two tests run a whole engine between a local VNC
 * server and a real web socket, and measure how much data piles up when one side stops reading.
 * The last one calls the handlers of `serveViewer` directly, with fake sockets and timers, to
 * control when the desktop counts as asleep.
 */
import { EventEmitter, once } from 'node:events';
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { TestEngine } from '../../testEngine';
import { ByteReader } from './byteReader';
import { serveViewer } from './desktopViewer';

const MB = 1024 * 1024;

let tolva: TestEngine | undefined;
let server: Server | undefined;
afterEach(async () => {
  vi.useRealTimers();
  await tolva?.remove();
  server?.close();
  [tolva, server] = [undefined, undefined];
});

/** Starts an engine with a desktop that needs no password, and returns a function that connects. */
async function startDesktop(serve: (socket: Socket) => Promise<unknown>) {
  server = createServer((socket) => {
    // Sends the desktop's side of the handshake at once, without waiting for replies: the version,
    // one security type that needs no password, and a successful result.
    socket.on('error', () => {}).write('RFB 003.008\n\x01\x01\0\0\0\0');
    serve(socket).catch(() => {});
  });
  await new Promise<void>((resolve) => server?.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const engine = await TestEngine.start({ desktop: { host: '127.0.0.1', port } });
  tolva = engine;
  const { body } = await engine.call('POST', '/api/live-screen/primary/connect', {});
  return async () => {
    const protocols = ['binary', `tolva.ticket.${body.wsTicket}`];
    const page = new WebSocket(`${engine.url.replace('http', 'ws')}${body.path}`, protocols, {
      headers: { cookie: engine.ownerCookie },
    });
    const reader = new ByteReader(page);
    page.on('message', (bytes: Buffer) => reader.push(bytes));
    await once(page, 'open');
    page.send(Buffer.from('RFB 003.008\n\x01\x01'));
    // Takes the engine's version, security types and result off the stream, so that the next read
    // begins with the desktop's own data.
    await reader.read(12 + 2 + 4);
    return { page, reader };
  };
}

async function waitUntilStable(read: () => number): Promise<number> {
  // Returns once two readings 500 ms apart are equal. The start value of -1 forces at least one
  // wait.
  for (let last = -1; last !== read(); await wait(500)) last = read();
  return read();
}

test('a desktop sends no more than its viewer takes, and a slow viewer misses nothing', async () => {
  const picture = Buffer.from(Uint32Array.from({ length: MB / 4 }, (_, index) => index).buffer);
  const offeredMb = 200;
  let sentMb = 0;
  const connect = await startDesktop(async (socket) => {
    for (; sentMb < offeredMb; sentMb += 1) {
      // Waiting for `drain` makes `sentMb` follow what the connection takes, and not what fills
      // this process's memory.
      if (!socket.write(picture)) await once(socket, 'drain');
    }
  });
  expect(await waitUntilStable(() => sentMb)).toBeLessThan(50);
  const { page, reader } = await connect();
  // The viewer is connected now, but nobody reads from its `ByteReader`, which pauses the web
  // socket. The desktop must therefore still be held back.
  expect(await waitUntilStable(() => sentMb)).toBeLessThan(50);
  for (let count = 0; count < offeredMb; count += 1) {
    expect((await reader.read(MB)).equals(picture)).toBe(true);
  }
  page.close();
});

test('a viewer sends no more than its desktop takes, and learns at once when it closes', async () => {
  let desktop: Socket | undefined;
  const connect = await startDesktop(async (socket) => {
    desktop = socket.pause();
  });
  const { page } = await connect();
  // Lists of picture formats, which every viewer may send.
  const message = Buffer.alloc(4 + 4 * 65_535);
  // Type 2 with a count of 65,535 formats of 4 bytes each makes a message of 256 KiB, so 200 of
  // them are 50 MB.
  message.set([2, 0, 255, 255]);
  for (let count = 0; count < 200; count += 1) page.send(message);
  expect(await waitUntilStable(() => page.bufferedAmount)).toBeGreaterThan(10 * MB);
  const closed = once(page, 'close').then(([code]) => code);
  // A paused web socket would not notice the close frame, so it has to read again first.
  page.resume();
  desktop?.resetAndDestroy();
  // If the close does not arrive within 20 seconds, the race gives `undefined` and the test fails.
  expect(await Promise.race([closed, wait(20_000)])).toBe(1011);
});

test('a desktop counts as asleep only if its viewer is not behind, and its end reaches the viewer', async () => {
  vi.useFakeTimers();
  const socket = Object.assign(new EventEmitter(), {
    write: vi.fn(),
    resume: vi.fn(),
    destroy: vi.fn(),
    resetAndDestroy: vi.fn(() => socket.emit('close')),
  });
  const page = {
    bufferedAmount: 0,
    send: vi.fn(),
    close: vi.fn(),
    isPaused: false,
    pause() {
      this.isPaused = true;
    },
    resume() {
      this.isPaused = false;
    },
  };
  const rights = { canControl: () => true, getCloseReason: () => null };
  const connection = { socket, reader: new ByteReader() };
  const events = serveViewer(connection as never, rights);
  const send = (text: string) => {
    const data = Uint8Array.from(Buffer.from(text)).buffer;
    events.onMessage?.({ data } as MessageEvent, {} as never);
    return vi.advanceTimersByTimeAsync(1000);
  };
  events.onOpen?.({} as Event, { raw: page } as never);
  await send('RFB 003.008\n\x01\x01');
  const pictureRequest = '\x03\0\0\0\0\0\0\x01\0\x01';
  // The heartbeat sends no ping before the viewer's first picture request, so without this the
  // desktop could never count as asleep.
  await send(pictureRequest);
  // Unsent bytes mean that the viewer is behind. Each check then marks the desktop as alive, so a
  // minute of silence does not reset it.
  page.bufferedAmount = 1;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(socket.resetAndDestroy).not.toHaveBeenCalled();

  page.bufferedAmount = 0;
  // The ping goes out 4 seconds after the last mark, so it has been unanswered for 2 seconds when
  // the first key arrives. That key is held and the relay stops reading, so the later keys pause
  // the page.
  await vi.advanceTimersByTimeAsync(6000);
  const keyPress = '\x04\x01\0\0\0\0\0a';
  for (let count = 0; count < 3; count += 1) await send(keyPress);
  expect(page.isPaused).toBe(true);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(socket.resetAndDestroy).toHaveBeenCalled();
  // The reset emits `close`, which ends the viewer's reader and so resumes the page. Otherwise the
  // page could not receive the reply to its close.
  expect(page.isPaused).toBe(false);
  events.onClose?.({ code: 1000 } as CloseEvent, {} as never);
});
