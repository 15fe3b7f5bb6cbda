import { createServer, type IncomingHttpHeaders, type Server } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import { TestListener } from '../../base/http/testListener';

interface Session {
  model: string;
  instructions: string;
  audio: { output: { voice: string } };
}

interface RecordedRequest {
  path: string;
  headers: IncomingHttpHeaders;
  sdp?: string;
  session?: Session;
}

/**
 * A fake voice service that follows the public description of the Realtime API. The test provides
 * the answer to a call.
 */
export class TestLiveService extends TestListener {
  readonly requests: RecordedRequest[] = [];
  /** Messages that the engine has sent through its WebSocket. */
  readonly received: Record<string, unknown>[] = [];
  socket: WebSocket | null = null;
  /** Some services do not name the address at which a call can be ended. */
  namesCallAddress = true;

  private constructor(
    server: Server,
    private readonly socketServer: WebSocketServer,
  ) {
    super(server);
  }

  static async start(answer: (offer: string) => string | Promise<string>) {
    const server = createServer(async (request, response) => {
      const pieces: Buffer[] = [];
      for await (const piece of request) pieces.push(piece as Buffer);
      const { url: path = '', headers } = request;
      const type = headers['content-type'] ?? '';
      const body = new Response(Buffer.concat(pieces), { headers: { 'content-type': type } });
      const recorded: RecordedRequest = { path, headers };
      service.requests.push(recorded);
      if (type.startsWith('multipart/')) {
        const form = await body.formData();
        recorded.sdp = String(form.get('sdp'));
        recorded.session = JSON.parse(String(form.get('session')));
      } else if (type === 'application/sdp') recorded.sdp = await body.text();
      else recorded.session = (await body.json().catch(() => ({}))).session;
      if (recorded.sdp === undefined) return response.end(JSON.stringify({ value: 'pass-1' }));
      const location = '/v1/realtime/calls/rtc_1';
      response.writeHead(201, service.namesCallAddress ? { location } : {});
      response.end(await answer(recorded.sdp));
    });
    const lines = new WebSocketServer({ server });
    const service = new TestLiveService(server, lines);
    lines.on('connection', (socket, { url: path = '', headers }) => {
      service.requests.push({ path, headers });
      service.socket = socket;
      socket.on('message', (data) => service.received.push(JSON.parse(String(data))));
    });
    return service.listen();
  }

  /** Sends an event of the call to the engine. */
  sendEvent(type: string, fields: object = {}): void {
    this.socket?.send(JSON.stringify({ type, ...fields }));
  }

  override async stop(): Promise<void> {
    for (const line of this.socketServer.clients) line.terminate();
    await super.stop();
  }
}
