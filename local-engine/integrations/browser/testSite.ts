import dns from 'node:dns/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { syncBuiltinESMExports } from 'node:module';
import { type AddressInfo, createServer as createSocketServer } from 'node:net';

type Answer = string | ((asked: IncomingMessage, answer: ServerResponse) => void);

/** By their paths. A path may begin with the name of a host, such as `pay.example/card`. */
export type Pages = Record<string, Answer>;

/** A small web site on this computer that records its requests. */
export class TestSite {
  readonly requests: { method: string; path: string; body: string }[] = [];

  private constructor(
    readonly server: Server,
    private readonly pages: Pages,
  ) {}

  static async open(pages: Pages): Promise<TestSite> {
    const server = createServer((request, response) => void site.respond(request, response));
    const site = new TestSite(server, pages);
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    return site;
  }

  urlOf(path: string): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}${path}`;
  }

  close(): void {
    this.server.close();
    this.server.closeAllConnections();
  }

  private async respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    let body = '';
    for await (const piece of request) body += piece.toString('latin1');
    const path = request.url ?? '';
    if (path !== '/favicon.ico') this.requests.push({ method: request.method ?? '', path, body });
    const [file = ''] = path.split('?');
    const page = this.pages[request.headers.host + file] ?? this.pages[file];
    if (typeof page === 'function') return page(request, response);
    response.setHeader('content-type', 'text/html; charset=utf-8');
    response.end(page ?? '<title>Nothing</title>');
  }
}

/** An address of the internet that is kept for examples, so nobody has it. */
const PUBLIC_ADDRESS = '203.0.113.7';

const exampleSites = /\.(example|github\.io|local)$|^duckduckgo\.com$/;

/** From then on, names such as `shop.example` exist, and lie neither here nor in the own network. */
function findExampleSites(): void {
  const { lookup } = dns;
  if (lookup.name === 'lookupExample') return;
  dns.lookup = async function lookupExample(host: string, options: object) {
    return exampleSites.test(host)
      ? [{ address: PUBLIC_ADDRESS, family: 4 }]
      : lookup(host, options);
  } as typeof lookup;
  syncBuiltinESMExports();
}

/** A proxy for the settings of the browser that leads every address to the same site. */
export class TestInternet {
  site: TestSite | undefined;
  private readonly server = createSocketServer((socket) => {
    socket.on('error', () => {});
    // The two requests of SOCKS: how to sign in, and where to connect to.
    socket.once('data', () => {
      socket.write(Uint8Array.of(5, 0));
      socket.once('data', () => {
        socket.write(Uint8Array.of(5, 0, 0, 1, 0, 0, 0, 0, 0, 0));
        this.site?.server.emit('connection', socket);
      });
    });
  });

  static async open(): Promise<TestInternet> {
    findExampleSites();
    const internet = new TestInternet();
    await new Promise<void>((resolve) => internet.server.listen(0, '127.0.0.1', resolve));
    return internet;
  }

  get proxy(): string {
    return `socks5://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  close(): void {
    this.server.close();
    this.site?.close();
  }
}
