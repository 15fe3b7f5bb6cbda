/*
 * Runs a small HTTP server inside the test that takes the place of the bots' browser endpoints.
 * `playIn` starts it and diverts the page's requests to it. A `/live` request stays open as an
 * event stream, through which the test sends pictures and events, while other requests are
 * recorded as actions. Both kinds can change who holds control, and the page learns of it through
 * a `control` event.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from '@playwright/test';

type Action = Record<string, unknown> & { type: string };

/** Two pictures of a page of 1280 × 800, in small. */
const pictures = [
  'iVBORw0KGgoAAAANSUhEUgAAABAAAAAKCAIAAAAy3EnLAAAAE0lEQVR4nGPQjfIiCTGMahiaGgD6LoKhTgUiCgAAAABJRU5ErkJggg==',
  'iVBORw0KGgoAAAANSUhEUgAAABAAAAAKCAIAAAAy3EnLAAAAFElEQVR4nGM4sSqPJMQwqmFoagAAZvssECFKAuYAAAAASUVORK5CYII=',
];

async function readBody(request: IncomingMessage): Promise<string> {
  let text = '';
  for await (const piece of request) text += piece;
  return text;
}

/**
 * The browser of every bot, played by the test: it shows two pictures and writes down what the user
 * does in it. All other calls reach the engine.
 */
export class PlayedBrowser {
  /**
   * Everything except `ack`, in order of arrival, with batches taken apart.
   */
  readonly done: Action[] = [];
  /** How each viewer came: the same one again, or a new one. */
  readonly viewers: string[] = [];
  /**
   * The id of the viewer in control, or empty if nobody is.
   */
  private holder = '';
  /**
   * The latest stream only. Before the first viewer comes it is null, and `say` does nothing.
   */
  private line: ServerResponse | null = null;
  private readonly server = createServer((request, response) => this.answer(request, response));

  async playIn(page: Page): Promise<void> {
    // Port 0 lets the system pick a free one, which is known only once the server listens.
    await new Promise<void>((resolve) => this.server.listen(0, '127.0.0.1', resolve));
    const { port } = this.server.address() as AddressInfo;
    await page.route(/\/api\/bots\/[^/]+\/browser\//, (route) => {
      const { pathname, search } = new URL(route.request().url());
      return route.continue({ url: `http://127.0.0.1:${port}${pathname}${search}` });
    });
  }

  close(): void {
    // A live stream does not end by itself, so `close` alone would keep waiting for it.
    this.server.closeAllConnections();
    this.server.close();
  }

  say(event: string, data: object): void {
    this.line?.write(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`);
  }

  show(picture: 0 | 1): void {
    this.say('frame', { seq: 1 + picture, format: 'png', data: pictures[picture] });
  }

  /** The line breaks, as when a laptop closes. */
  cut(): void {
    this.line?.destroy();
  }

  private tellControl(): void {
    const isHeld = this.holder !== '';
    this.say('control', { held: isHeld, owned: isHeld, controlling: isHeld });
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://played');
    if (pathname.endsWith('/live')) {
      // Numbers count visits, not people: if "viewer 1" resumes once, the next newcomer is "viewer
      // 3".
      const viewerId = searchParams.get('resume') ?? `viewer ${this.viewers.length + 1}`;
      this.viewers.push(viewerId);
      // Whoever resumes keeps control, but a different viewer ends it.
      if (this.holder !== viewerId) this.holder = '';
      response.writeHead(200, { 'content-type': 'text/event-stream' });
      // Set before the first `say`, which would otherwise write to the previous stream.
      this.line = response;
      this.say('ready', { viewerId });
      this.say('status', { viewportWidth: 1280, viewportHeight: 800 });
      this.say('url', { url: 'https://garden.example/' });
      this.tellControl();
      this.show(0);
      return;
    }
    const action = JSON.parse(await readBody(request)) as Action;
    if (action.type === 'take') this.holder = String(action.viewerId);
    if (action.type === 'release') this.holder = '';
    if (action.type === 'take' || action.type === 'release') this.tellControl();
    const events = (action.events as Action[] | undefined) ?? [action];
    if (action.type !== 'ack') this.done.push(...events);
    response.writeHead(200, { 'content-type': 'application/json' });
    response.end('{}');
  }
}
