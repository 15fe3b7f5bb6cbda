/*
 * Plays a live voice service for tests, with HTTP requests and WebSocket connections served on one
 * port. Both are recorded in `asked` in the order they arrive, and whatever a socket sends is
 * parsed as JSON into `told`. A request with an SDP offer is answered through the callback given
 * to `start`, the only way to build an instance. `tell` speaks to the engine over the newest
 * socket.
 */
import { createServer, type IncomingHttpHeaders, type Server } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import { TestListener } from '../../base/http/testListener';

interface Session {
  model: string;
  instructions: string;
  audio: { output: { voice: string } };
}

interface Asked {
  path: string;
  headers: IncomingHttpHeaders;
  sdp?: string;
  session?: Session;
}

/** A voice service as its public description says it; the test is who answers the call. */
export class TestLiveService extends TestListener {
  readonly asked: Asked[] = [];
  /** What came over the engine's own line. */
  readonly told: Record<string, unknown>[] = [];
  /**
   * Each new connection replaces it. Until the first one it is null, and `tell` then sends
   * nothing.
   */
  line: WebSocket | null = null;

  private constructor(
    server: Server,
    private readonly lines: WebSocketServer,
  ) {
    super(server);
  }

  static async start(answer: (offer: string) => string | Promise<string>) {
    const server = createServer(async (request, response) => {
      const pieces: Buffer[] = [];
      for await (const piece of request) pieces.push(piece as Buffer);
      const { url: path = '', headers } = request;
      const type = headers['content-type'] ?? '';
      // Wrapping the bytes in a `Response` lends its parsers to the server. The content type has
      // to go along, because it carries the boundary between the parts of a form.
      const body = new Response(Buffer.concat(pieces), { headers: { 'content-type': type } });
      const asked: Asked = { path, headers };
      // Recorded before the body is parsed, so even a request with an unreadable form is seen. The
      // same object gets its `sdp` or `session` afterwards.
      service.asked.push(asked);
      if (type.startsWith('multipart/')) {
        const form = await body.formData();
        asked.sdp = String(form.get('sdp'));
        asked.session = JSON.parse(String(form.get('session')));
      } else if (type === 'application/sdp') asked.sdp = await body.text();
      else asked.session = (await body.json().catch(() => ({}))).session;
      // Without an offer there is no call to answer, so `answer` is not asked.
      if (asked.sdp === undefined) return response.end(JSON.stringify({ value: 'pass-1' }));
      response.writeHead(201, { location: '/v1/realtime/calls/rtc_1' });
      response.end(await answer(asked.sdp));
    });
    const lines = new WebSocketServer({ server });
    const service = new TestLiveService(server, lines);
    lines.on('connection', (socket, { url: path = '', headers }) => {
      service.asked.push({ path, headers });
      service.line = socket;
      socket.on('message', (data) => service.told.push(JSON.parse(String(data))));
    });
    return service.listen();
  }

  /** Tells the engine what happens in the call. */
  tell(type: string): void {
    this.line?.send(JSON.stringify({ type }));
  }

  override async stop(): Promise<void> {
    // Sockets that are still open could keep the server from closing, so they are cut first.
    for (const line of this.lines.clients) line.terminate();
    await super.stop();
  }
}
