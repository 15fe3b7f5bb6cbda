/*
 * Runs an HTTP proxy on a loopback port and sends the browser's traffic on from there. CONNECT
 * requests go to `tunnel` and plain HTTP requests to `forward`; both get their outgoing socket
 * from the private `reach`, which asks for the current way each time. A failure there is kept
 * under its host and port, so that `whyNot` can explain it after the browser has reported only an
 * error of its own.
 */
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Barred, reach, type Way } from './reach';

/**
 * Checked before a reason is added, so the map is emptied as a whole once it holds 101.
 */
const MOST_REASONS = 100;

const silences: Record<string, string> = {
  ENOTFOUND: 'There is no site of this name.',
  EAI_AGAIN: 'This computer has no connection to the internet.',
  ENETUNREACH: 'This computer has no connection to the internet.',
};

/**
 * A refusal brings its own sentence; other errors are told by their code. ECONNREFUSED, which is
 * not listed, gives the last sentence.
 */
const explain = (error: unknown): string =>
  error instanceof Barred
    ? error.message
    : (silences[(error as NodeJS.ErrnoException).code ?? ''] ?? 'Nothing answers at this address.');

/** What stands where the page would be; the texts are all our own. */
const notePage = (text: string) =>
  `<!doctype html><meta name="viewport" content="width=device-width"><style>body{display:grid;place-items:center;min-height:90vh;margin:5vh 8vw;font:20px/1.5 system-ui,sans-serif;text-align:center;color:#55524a}</style><p>${text}</p>`;

const placeOf = ({ hostname, port, protocol }: URL) => ({
  host: hostname.replace(/^\[|\]$/g, ''),
  port: Number(port || (protocol === 'https:' ? 443 : 80)),
});

/** The browser's only way out: a proxy that looks at every address before it connects. */
export class Gate {
  private readonly server = createServer((asked, answer) => void this.forward(asked, answer));
  /**
   * Sockets of both sides. `closeAllConnections` does not reach those handed over by CONNECT, so
   * `close` destroys them from here.
   */
  private readonly open = new Set<Duplex>();
  private readonly reasons = new Map<string, string>();

  private constructor(private readonly way: () => Way) {
    this.server.on('connect', (asked, socket, head) => void this.tunnel(asked, socket, head));
  }

  /** `way` is asked anew for each connection, so that changed settings hold at once. */
  static async open(way: () => Way): Promise<Gate> {
    const gate = new Gate(way);
    // Port 0 lets the system pick a free one, so `address` can be read only after this.
    await new Promise<void>((resolve) => gate.server.listen(0, '127.0.0.1', resolve));
    return gate;
  }

  get address(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  /** Why a page could not be reached, if it was asked for. */
  whyNot(url: string): string | undefined {
    if (!URL.canParse(url)) return undefined;
    const { host, port } = placeOf(new URL(url));
    return this.reasons.get(`${host}:${port}`);
  }

  close(): void {
    this.server.close();
    this.server.closeAllConnections();
    for (const socket of this.open) socket.destroy();
  }

  private async reach(host: string, port: number): Promise<Duplex> {
    const place = `${host}:${port}`;
    // A place that is reached now must not keep the reason of an earlier failure.
    this.reasons.delete(place);
    try {
      const socket = await reach(host, port, this.way());
      this.open.add(socket.once('close', () => this.open.delete(socket)));
      // Without a listener, an error on the socket would end the whole process.
      return socket.on('error', () => {});
    } catch (error) {
      if (this.reasons.size > MOST_REASONS) this.reasons.clear();
      this.reasons.set(place, explain(error));
      throw error;
    }
  }

  /** Encrypted pages and web sockets: nobody reads what goes through. */
  private async tunnel(asked: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
    this.open.add(socket.once('close', () => this.open.delete(socket)));
    socket.on('error', () => {});
    let outside: Duplex;
    try {
      const { host, port } = placeOf(new URL(`https://${asked.url}`));
      outside = await this.reach(host, port);
    } catch {
      socket.end('HTTP/1.1 502 Not reached\r\n\r\n');
      return;
    }
    socket.write('HTTP/1.1 200 Connected\r\n\r\n');
    // Bytes that came right behind the CONNECT have already been read from the socket; they go
    // first, or the other side would miss the beginning.
    if (head.length > 0) outside.write(head);
    await pipeline(socket, outside, socket).catch(() => {});
  }

  private async forward(asked: IncomingMessage, answer: ServerResponse): Promise<void> {
    try {
      const url = new URL(asked.url ?? '');
      const { host, port } = placeOf(url);
      const outside = await this.reach(host, port);
      const { connection, 'proxy-connection': _, ...headers } = asked.headers;
      const sending = request({
        // The socket is already connected, so the name is not looked up a second time.
        createConnection: () => outside,
        method: asked.method,
        path: url.pathname + url.search,
        headers,
      });
      // An answer may come before the whole body is sent, so its listener is set before the body
      // flows.
      const [reply] = await Promise.all([
        new Promise<IncomingMessage>((resolve, reject) => {
          sending.once('response', resolve).once('error', reject);
        }),
        pipeline(asked, sending),
      ]);
      // The raw list keeps repeated headers, such as several `set-cookie`, apart.
      answer.writeHead(reply.statusCode ?? 502, reply.statusMessage, reply.rawHeaders);
      await pipeline(reply, answer);
    } catch (error) {
      // Once the head is out, no note can replace the page; breaking off shows that the rest is
      // lacking.
      if (answer.headersSent) {
        answer.destroy();
        return;
      }
      answer.writeHead(502, { 'content-type': 'text/html; charset=utf-8' });
      answer.end(notePage(this.way().say(explain(error))));
    }
  }
}
