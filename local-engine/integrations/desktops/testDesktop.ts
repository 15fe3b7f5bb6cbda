/*
 * Plays the server side of VNC on a loopback port, with one `serve` loop for each connection.
 * After the handshake, the loop passes each viewer message to `handleMessage`, which records input
 * and answers picture requests. The connections share one pixel buffer, so a click by one viewer
 * shows in the pictures of the others.
 */
import type { AddressInfo } from 'node:net';
import { createServer, type Server, type Socket } from 'node:net';
import { ByteReader } from './byteReader';
import { readViewerMessage } from './viewerMessages';

const WIDTH = 320;
/**
 * Must stay below 256, because the messages write it as a zero byte followed by this value.
 */
const HEIGHT = 200;
const SCREEN_SIZE_ENCODING = -308;
const CHALLENGE = Buffer.from('0123456789abcdef');

type Colour = [number, number, number];

/** A VNC desktop for tests. It is green, with a red mark at each click. */
export class TestDesktop {
  /** The received input, such as "key 97" and "press 10,20". */
  readonly received: string[] = [];
  private readonly viewers = new Set<Socket>();
  private readonly pixels = Buffer.alloc(WIDTH * HEIGHT * 4);
  /**
   * Viewers that asked for changes only. They get a picture at the next click.
   */
  private readonly waiting = new Set<Socket>();
  /** The viewers that want to know the size of the screen. They get it with each picture. */
  private readonly sizeReaders = new Set<Socket>();

  private constructor(
    private readonly server: Server,
    /** The expected response to the challenge. Without it, no password is needed. */
    private readonly expectedResponse: string | undefined,
  ) {
    this.paint(0, 0, WIDTH, HEIGHT, [40, 160, 90]);
  }

  static async start(answer?: string): Promise<TestDesktop> {
    const server = createServer();
    // Port 0 lets the system pick a free port, which `port` reads back.
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    const desktop = new TestDesktop(server, answer);
    server.on('connection', (socket) => {
      desktop.viewers.add(socket);
      socket.on('error', () => {});
      desktop.serve(socket).catch(() => socket.destroy());
    });
    return desktop;
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  disconnectAll(): void {
    for (const socket of this.viewers) socket.destroy();
  }

  stop(): void {
    // `close` only stops new connections, so the existing ones are destroyed first.
    this.disconnectAll();
    this.server.close();
  }

  private paint(left: number, top: number, width: number, height: number, colour: Colour): void {
    // Clips the area to the screen. A mark whose left edge is -5 and whose width is 16 fills
    // columns 0 to 10.
    for (let y = Math.max(0, top); y < Math.min(HEIGHT, top + height); y += 1) {
      for (let x = Math.max(0, left); x < Math.min(WIDTH, left + width); x += 1) {
        this.pixels.set([...colour, 0], (y * WIDTH + x) * 4);
      }
    }
  }

  private async serve(socket: Socket): Promise<void> {
    const reader = new ByteReader();
    socket.on('data', (piece) => reader.push(piece));
    socket.on('close', () => reader.end());
    socket.write('RFB 003.008\n');
    await reader.read(12);
    // One sign-in type is offered: 2 with a password, 1 without.
    socket.write(Buffer.from([1, this.expectedResponse ? 2 : 1]));
    await reader.read(1);
    if (this.expectedResponse) {
      socket.write(CHALLENGE);
      const isRight = (await reader.read(16)).toString('hex') === this.expectedResponse;
      if (!isRight) {
        // A result of 1 means failure; a reason of two characters follows, with its length in
        // front.
        socket.end(Buffer.from([0, 0, 0, 1, 0, 0, 0, 2, 0x6e, 0x6f]));
        return;
      }
    }
    // Four zero bytes report a successful sign-in.
    socket.write(Buffer.alloc(4));
    await reader.read(1);
    const name = Buffer.from('Test');
    // Sizes are 16-bit, high byte first: 320 becomes 1 and 64.
    const size = Buffer.from([WIDTH >> 8, WIDTH & 255, 0, HEIGHT]);
    // 32 bits per pixel, red first: the format that browsers can draw directly.
    const format = Buffer.from([32, 24, 0, 1, 0, 255, 0, 255, 0, 255, 0, 8, 16, 0, 0, 0]);
    socket.write(Buffer.concat([size, format, Buffer.from([0, 0, 0, name.length]), name]));
    // Ends only by an exception, on which `start` destroys the socket.
    while (true) this.handleMessage(socket, (await readViewerMessage(reader)).bytes);
  }

  private handleMessage(socket: Socket, bytes: Buffer): void {
    const type = bytes.readUInt8();
    if (type === 2) {
      // The encodings are 4 bytes each and follow the type, a padding byte and a 16-bit count.
      for (let at = 4; at < bytes.length; at += 4) {
        if (bytes.readInt32BE(at) === SCREEN_SIZE_ENCODING) this.sizeReaders.add(socket);
      }
    }
    if (type === 3) {
      const isFirst = bytes.readUInt8(1) === 0;
      if (isFirst) this.sendPicture(socket);
      else this.waiting.add(socket);
    }
    // Only pressing is recorded; the release of a key has 0 in this byte.
    if (type === 4 && bytes.readUInt8(1) === 1) this.received.push(`key ${bytes.readUInt32BE(4)}`);
    // The lowest bit is the left button. Moving with it held down counts as another press.
    if (type === 5 && bytes.readUInt8(1) & 1) {
      const [x, y] = [bytes.readUInt16BE(2), bytes.readUInt16BE(4)];
      this.received.push(`press ${x},${y}`);
      // The mark is centred on the click: at 10,20 it covers columns 2 to 17 and rows 12 to 27.
      this.paint(x - 8, y - 8, 16, 16, [220, 40, 40]);
      for (const viewer of this.waiting) this.sendPicture(viewer);
      this.waiting.clear();
    }
  }

  private sendPicture(socket: Socket): void {
    const area = [0, 0, 0, 0, WIDTH >> 8, WIDTH & 255, 0, HEIGHT];
    const encoding = Buffer.alloc(4);
    encoding.writeInt32BE(SCREEN_SIZE_ENCODING);
    const oneScreen = [1, 0, 0, 0, 0, 0, 0, 1, ...area, 0, 0, 0, 0];
    // The size goes in a rectangle of its own before the picture, which raises the count in `head`
    // to 2. Viewers that did not ask for it get the picture alone.
    const size = this.sizeReaders.has(socket) ? [...area, ...encoding, ...oneScreen] : [];
    const head = [0, 0, 0, size.length > 0 ? 2 : 1, ...size, ...area, 0, 0, 0, 0];
    socket.write(Buffer.concat([Buffer.from(head), this.pixels]));
  }
}
