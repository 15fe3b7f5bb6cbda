/*
 * Serves a handful of pages over HTTP on the loopback address and records each request but those
 * for the favicon, so that a test can look at what was sent. A page is HTML text or a function
 * that writes the response itself.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

type Answer = string | ((asked: IncomingMessage, answer: ServerResponse) => void);

/** A few pages on this computer, and what was asked of them. */
export class TestSite {
  readonly asked: { method: string; path: string; body: string }[] = [];

  private constructor(
    private readonly server: Server,
    private readonly pages: Record<string, Answer>,
  ) {}

  static async open(pages: Record<string, Answer>): Promise<TestSite> {
    const server = createServer((asked, answer) => void site.answer(asked, answer));
    const site = new TestSite(server, pages);
    // Port 0 lets the system pick a free one, which `at` can read only once the server listens.
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    return site;
  }

  /** The address of a page. */
  at(path: string): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}${path}`;
  }

  close(): void {
    this.server.close();
    this.server.closeAllConnections();
  }

  private async answer(asked: IncomingMessage, answer: ServerResponse): Promise<void> {
    let body = '';
    // Latin-1 turns each byte into one character, so binary bodies survive and pieces may be cut
    // anywhere.
    for await (const piece of asked) body += piece.toString('latin1');
    const path = asked.url ?? '';
    if (path !== '/favicon.ico') this.asked.push({ method: asked.method ?? '', path, body });
    const page = this.pages[path.replace(/\?.*/, '')];
    if (typeof page === 'function') return page(asked, answer);
    answer.setHeader('content-type', 'text/html; charset=utf-8');
    answer.end(page ?? '<title>Nothing</title>');
  }
}
