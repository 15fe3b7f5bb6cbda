/*
 * Stands in for the live browser view of a bot, so that tests can control what the page sees and
 * check what it sends. After attach, the page's browser requests go to a small local server. A
 * request for the live view opens an event stream that brings the starting state and a picture,
 * while other requests carry actions to be recorded. Both sides share the id of the controlling
 * viewer, which decides the control state sent to the page.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from '@playwright/test';

type Action = Record<string, unknown> & { type: string };

/** Two small pictures that represent a page of 1280 × 800. */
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
 * Simulates the browser of every bot: it shows two pictures and records the user's actions. All
 * other requests reach the engine.
 */
export class SimulatedBotBrowser {
  readonly actions: Action[] = [];
  /** The viewer id of each connection. A viewer that reconnects keeps its id. */
  readonly viewerIds: string[] = [];
  /**
   * Empty while nobody is in control.
   */
  private controllingViewer = '';
  /**
   * Only the latest connection is kept. Events go to that one alone.
   */
  private stream: ServerResponse | null = null;
  private readonly server = createServer((request, response) =>
    this.handleRequest(request, response),
  );

  async attach(page: Page): Promise<void> {
    // Port 0 lets the system pick a free port, which can be read only once the server is
    // listening.
    await new Promise<void>((resolve) => this.server.listen(0, '127.0.0.1', resolve));
    const { port } = this.server.address() as AddressInfo;
    // The path and query are kept, because the handler reads the action and the viewer id from
    // them.
    await page.route(/\/api\/bots\/[^/]+\/browser\//, (route) => {
      const { pathname, search } = new URL(route.request().url());
      return route.continue({ url: `http://127.0.0.1:${port}${pathname}${search}` });
    });
  }

  close(): void {
    // The event stream never ends by itself and would keep the server from closing.
    this.server.closeAllConnections();
    this.server.close();
  }

  sendEvent(event: string, data: object): void {
    // Without a stream the event is dropped. The blank line at the end completes an event in the
    // stream format.
    this.stream?.write(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`);
  }

  showPicture(picture: 0 | 1): void {
    this.sendEvent('frame', { seq: 1 + picture, format: 'png', data: pictures[picture] });
  }

  /** Closes the connection, as when a laptop goes to sleep. */
  disconnect(): void {
    this.stream?.destroy();
  }

  private sendControlState(): void {
    const isHeld = this.controllingViewer !== '';
    this.sendEvent('control', { held: isHeld, owned: isHeld, controlling: isHeld });
  }

  private async handleRequest(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://played');
    if (pathname.endsWith('/live')) {
      const viewerId = searchParams.get('resume') ?? `viewer ${this.viewerIds.length + 1}`;
      this.viewerIds.push(viewerId);
      // A viewer that returns with its old id keeps control; a viewer with another id finds it
      // released.
      if (this.controllingViewer !== viewerId) this.controllingViewer = '';
      response.writeHead(200, { 'content-type': 'text/event-stream' });
      this.stream = response;
      this.sendEvent('ready', { viewerId });
      this.sendEvent('status', { viewportWidth: 1280, viewportHeight: 800 });
      this.sendEvent('url', { url: 'https://garden.example/' });
      this.sendControlState();
      this.showPicture(0);
      return;
    }
    const action = JSON.parse(await readBody(request)) as Action;
    if (action.type === 'take') this.controllingViewer = String(action.viewerId);
    if (action.type === 'release') this.controllingViewer = '';
    // The new state is sent on the stream before the action itself is answered.
    if (action.type === 'take' || action.type === 'release') this.sendControlState();
    // A request may carry a batch: one with three events adds three entries, a single action adds
    // itself. Acknowledgements are left out, so tests see only what the user did.
    const events = (action.events as Action[] | undefined) ?? [action];
    if (action.type !== 'ack') this.actions.push(...events);
    response.writeHead(200, { 'content-type': 'application/json' });
    response.end('{}');
  }
}
