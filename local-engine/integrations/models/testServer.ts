import { createServer } from 'node:http';
import { TestListener } from '../../base/http/testListener';

export interface RecordedRequest {
  path: string;
  headers: Record<string, unknown>;
  /** The parsed JSON body. Empty if the body is not JSON. */
  body: Record<string, unknown>;
  /** The unparsed body. */
  text: string;
  /** Resolves when the connection is closed. */
  closed: Promise<void>;
}

/**
 * What a test returns for a request: a string or bytes are sent as they are, an object as JSON, a
 * number as a status. A `Response` has both status and body, and a `URL` redirects.
 */
type Reply = string | object | number | URL | undefined;

/**
 * A server for which a test decides each response. If the test returns nothing, the status is
 * 404.
 */
export class TestServer extends TestListener {
  readonly requests: RecordedRequest[] = [];

  static async start(
    answer: (recorded: RecordedRequest) => Reply | Promise<Reply>,
  ): Promise<TestServer> {
    const server = createServer(async (request, response) => {
      let text = '';
      for await (const piece of request) text += piece;
      const { url = '', headers } = request;
      const closed = new Promise<void>((resolve) => response.once('close', resolve));
      const recorded = {
        path: url,
        headers,
        body: text.startsWith('{') ? JSON.parse(text) : {},
        text,
        closed,
      };
      test.requests.push(recorded);
      const reply = (await answer(recorded)) ?? 404;
      if (reply instanceof URL) return response.writeHead(307, { location: reply.href }).end();
      if (reply instanceof Response) {
        const type = reply.headers.get('content-type') ?? '';
        const isStream = type.startsWith('text/event-stream');
        response.writeHead(reply.status, { 'content-type': isStream ? type : 'application/json' });
        return response.end(await reply.text());
      }
      response.statusCode = typeof reply === 'number' ? reply : 200;
      if (typeof reply === 'string' || reply instanceof Uint8Array) return response.end(reply);
      response.setHeader('content-type', 'application/json');
      response.end(typeof reply === 'number' ? '{}' : JSON.stringify(reply));
    });
    const test = new TestServer(server);
    return test.listen();
  }
}
