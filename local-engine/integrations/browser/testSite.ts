import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

type Answer = string | ((asked: IncomingMessage, answer: ServerResponse) => void);

/** A small web site on this computer that records its requests. */
export class TestSite {
  readonly requests: { method: string; path: string; body: string }[] = [];

  private constructor(
    private readonly server: Server,
    private readonly pages: Record<string, Answer>,
  ) {}

  static async open(pages: Record<string, Answer>): Promise<TestSite> {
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
    const page = this.pages[path.replace(/\?.*/, '')];
    if (typeof page === 'function') return page(request, response);
    response.setHeader('content-type', 'text/html; charset=utf-8');
    response.end(page ?? '<title>Nothing</title>');
  }
}
