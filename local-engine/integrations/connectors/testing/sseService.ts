/*
 * Runs an HTTP service for tests that speaks MCP over server-sent events. A GET opens the stream
 * and stores its transport under a session id; a POST carries that id in `sessionId` and is handed
 * to the same transport. A POST is answered with 410 unless its session is known and has sent
 * `initialize`.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { SSEServerTransport } from '@modelcontextprotocol/sdk/server/sse.js';
import { TestListener } from '../../../base/http/testListener';
import { notesServer } from './notesServer.mjs';

/** The notes server with the older SSE transport. Each session has to begin with a handshake. */
export class SseService extends TestListener {
  private readonly sessions = new Map<string, SSEServerTransport>();
  private readonly initialized = new Set<string>();

  static async start(): Promise<SseService> {
    const server: Server = createServer((request, response) => {
      void service.handle(request, response);
    });
    const service = new SseService(server);
    return service.listen();
  }

  restart(): void {
    // Streams that are open now lose their transport, so a later POST with an old id gets 410 even
    // though `initialized` still holds that id.
    this.sessions.clear();
    this.server.closeAllConnections();
  }

  private async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const id = new URL(request.url ?? '/', this.origin).searchParams.get('sessionId') ?? '';
    if (request.method === 'GET') {
      const transport = new SSEServerTransport('/', response);
      this.sessions.set(transport.sessionId, transport);
      await notesServer([]).connect(transport);
      // Clients reconnect at once.
      response.write('retry: 1\n\n');
      return;
    }
    const transport = this.sessions.get(id);
    let body = '';
    for await (const piece of request) body += piece;
    const message = JSON.parse(body);
    if (message.method === 'initialize') this.initialized.add(id);
    if (!transport || !this.initialized.has(id)) return void response.writeHead(410).end();
    await transport.handlePostMessage(request, response, message);
  }
}
