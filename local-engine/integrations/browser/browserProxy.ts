import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { AddressBlockedError, connectToHost, type EgressPolicy } from './blockedAddresses';

const MAX_FAILURES = 100;

const networkErrors: Record<string, string> = {
  ENOTFOUND: 'There is no site with this name.',
  EAI_AGAIN: 'This computer has no connection to the internet.',
  ENETUNREACH: 'This computer has no connection to the internet.',
};

const describeError = (error: unknown): string =>
  error instanceof AddressBlockedError
    ? error.message
    : (networkErrors[(error as NodeJS.ErrnoException).code ?? ''] ??
      'Nothing answers at this address.');

/** `text` is not escaped: only the engine's own texts may be passed. */
const renderErrorPage = (text: string) =>
  `<!doctype html><meta name="viewport" content="width=device-width"><style>body{display:grid;place-items:center;min-height:90vh;margin:5vh 8vw;font:20px/1.5 system-ui,sans-serif;text-align:center;color:#55524a}</style><p>${text}</p>`;

const getHostAndPort = ({ hostname, port, protocol }: URL) => ({
  host: hostname.replace(/^\[|\]$/g, ''),
  port: Number(port || (protocol === 'https:' ? 443 : 80)),
});

/**
 * The HTTP proxy that all traffic of the browser goes through. It checks every address before it
 * connects.
 */
export class BrowserProxy {
  private readonly server = createServer(
    (request, response) => void this.forward(request, response),
  );
  private readonly open = new Set<Duplex>();
  private readonly failures = new Map<string, string>();

  private constructor(private readonly getEgressPolicy: () => EgressPolicy) {
    this.server.on('connect', (asked, socket, head) => void this.tunnel(asked, socket, head));
  }

  /** The policy is read again for every connection, so that changed settings apply at once. */
  static async open(getPolicy: () => EgressPolicy): Promise<BrowserProxy> {
    const proxy = new BrowserProxy(getPolicy);
    await new Promise<void>((resolve) => proxy.server.listen(0, '127.0.0.1', resolve));
    return proxy;
  }

  get address(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  /**
   * Returns why the browser could not connect to the host of this address the last time, or
   * undefined if it could.
   */
  findFailure(url: string): string | undefined {
    if (!URL.canParse(url)) return undefined;
    const { host, port } = getHostAndPort(new URL(url));
    return this.failures.get(`${host}:${port}`);
  }

  close(): void {
    this.server.close();
    this.server.closeAllConnections();
    for (const socket of this.open) socket.destroy();
  }

  private async connect(host: string, port: number): Promise<Duplex> {
    const address = `${host}:${port}`;
    this.failures.delete(address);
    try {
      const socket = await connectToHost(host, port, this.getEgressPolicy());
      this.open.add(socket.once('close', () => this.open.delete(socket)));
      return socket.on('error', () => {});
    } catch (error) {
      if (this.failures.size > MAX_FAILURES) this.failures.clear();
      this.failures.set(address, describeError(error));
      throw error;
    }
  }

  /** Handles CONNECT requests for https pages and web sockets. The traffic stays encrypted. */
  private async tunnel(request: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
    this.open.add(socket.once('close', () => this.open.delete(socket)));
    socket.on('error', () => {});
    let target: Duplex;
    try {
      const { host, port } = getHostAndPort(new URL(`https://${request.url}`));
      target = await this.connect(host, port);
    } catch {
      socket.end('HTTP/1.1 502 Not reached\r\n\r\n');
      return;
    }
    socket.write('HTTP/1.1 200 Connected\r\n\r\n');
    if (head.length > 0) target.write(head);
    await pipeline(socket, target, socket).catch(() => {});
  }

  private async forward(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      const url = new URL(incoming.url ?? '');
      const { host, port } = getHostAndPort(url);
      const target = await this.connect(host, port);
      const { connection, 'proxy-connection': _, ...headers } = incoming.headers;
      const outgoing = request({
        createConnection: () => target,
        method: incoming.method,
        path: url.pathname + url.search,
        headers,
      });
      const [reply] = await Promise.all([
        new Promise<IncomingMessage>((resolve, reject) => {
          outgoing.once('response', resolve).once('error', reject);
        }),
        pipeline(incoming, outgoing),
      ]);
      response.writeHead(reply.statusCode ?? 502, reply.statusMessage, reply.rawHeaders);
      await pipeline(reply, response);
    } catch (error) {
      if (response.headersSent) {
        response.destroy();
        return;
      }
      response.writeHead(502, { 'content-type': 'text/html; charset=utf-8' });
      response.end(renderErrorPage(this.getEgressPolicy().translate(describeError(error))));
    }
  }
}
