import { createServer } from 'node:http';
import { TestListener } from '../../base/http/testListener';

export interface Asked {
  path: string;
  headers: Record<string, unknown>;
  /** The parsed JSON body, if there was one. */
  body: Record<string, unknown>;
  /** The body as it came. */
  text: string;
  /** Whoever asks waits no more. */
  closed: Promise<void>;
}

/** Text and bytes are sent as they are, an object as JSON, a number as a status, both as a response. An
 * address leads elsewhere. */
type Reply = string | object | number | URL | undefined;

/** A server of which a test decides each answer. What gets none is not there. */
export class TestServer extends TestListener {
  readonly asked: Asked[] = [];

  static async start(answer: (asked: Asked) => Reply | Promise<Reply>): Promise<TestServer> {
    const server = createServer(async (request, response) => {
      let text = '';
      for await (const piece of request) text += piece;
      const { url = '', headers } = request;
      const closed = new Promise<void>((resolve) => response.once('close', resolve));
      const asked = {
        path: url,
        headers,
        body: text.startsWith('{') ? JSON.parse(text) : {},
        text,
        closed,
      };
      test.asked.push(asked);
      const reply = (await answer(asked)) ?? 404;
      if (reply instanceof URL) return response.writeHead(307, { location: reply.href }).end();
      if (reply instanceof Response) {
        response.writeHead(reply.status, { 'content-type': 'application/json' });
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
