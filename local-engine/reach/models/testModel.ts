import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { TestListener } from '../../base/http/testListener';
import { countAsked, countReally, findFault, makers, type Rules } from './testMaker';
import { protocolAt } from './testProtocols';
import type { Counted, TestProtocol } from './testWire';

export interface Call {
  name: string;
  /** The arguments as they travel. */
  arguments: string;
}

/** What the server answers to one request. */
export interface Reply {
  text?: string;
  thought?: string;
  calls?: Call[];
  status?: number;
  headers?: Record<string, string>;
  error?: string;
  /** Why it ends, if not by itself. */
  finish?: string;
  /** The line breaks off after the text. */
  isCut?: true;
  /** How many tokens the server has read. */
  read?: number;
  /** Waits before the answer, as a slow model does. */
  after?: Promise<void>;
  /** Says nothing any more after its text, and does not end either. */
  isSilent?: true;
  /** The line breaks before the first word. */
  isDropped?: true;
  /** What it reports to have used; nothing at all with null. */
  usage?: object | null;
}

export interface Asked {
  model: string;
  messages: {
    role: string;
    content: unknown;
    tool_calls?: { id: string; function: { name: string; arguments: string } }[];
    tool_call_id?: string;
    reasoning_content?: string;
  }[];
  tools?: { function: { name: string } }[];
  reasoning_effort?: string;
  stream?: boolean;
}

/** A server that speaks the protocols of all makers and says what a test has written for it. */
export class TestModel extends TestListener {
  readonly asked: Asked[] = [];
  readonly keys: (string | undefined)[] = [];
  replies: Reply[] = [];
  /** Answers when none is written any more. */
  think = (_asked: Asked): Reply => ({ text: 'Nothing was written for me.' });
  /** The only key that gets an answer. The list of models is open to everybody. */
  key: string | null = null;
  /** With these it refuses what a strict maker would, and counts tokens as one. */
  rules: Rules | null = null;
  /** What it has refused by its rules. */
  readonly faults: string[] = [];
  models: object[] = [{ id: 'small', context_length: 8000 }, { id: 'large' }, { id: 'text-embed' }];

  static async start(): Promise<TestModel> {
    const server = createServer();
    const model = new TestModel(server);
    server.on('request', (request, response) => void model.handle(request, response));
    return model.listen();
  }

  override get url(): string {
    return `${this.origin}/v1`;
  }

  private async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { url = '', headers } = request;
    const key = headers.authorization ?? headers['x-api-key'] ?? headers['x-goog-api-key'];
    this.keys.push(String(key));
    if (/\/models(\?.*)?$/.test(url)) {
      response.setHeader('content-type', 'application/json');
      response.end(JSON.stringify({ object: 'list', data: this.models }));
      return;
    }
    const protocol = protocolAt(url);
    if (!protocol) {
      response.writeHead(404).end();
      return;
    }
    let text = '';
    for await (const piece of request) text += piece;
    const body = JSON.parse(text);
    const isRefused = this.key !== null && key !== `Bearer ${this.key}`;
    const most =
      body.max_tokens ?? body.max_output_tokens ?? body.generationConfig?.maxOutputTokens;
    // Who wants a single word only tries the key.
    if (isRefused || most === 1) {
      response.statusCode = isRefused ? 401 : 200;
      answer(response, protocol.answer('Yes', usual));
      return;
    }
    // Google's protocol names the model in the address.
    const [, named] = /models\/([^:]+):/.exec(url) ?? [];
    const asked = protocol.read({ model: named, ...body });
    this.asked.push(asked);
    const usualRules = url.endsWith('/chat/completions') ? makers.plain : {};
    const fault = findFault(asked, this.rules ?? usualRules, url, text);
    if (fault && !this.rules)
      throw new Error(`${fault}\n${JSON.stringify(asked.messages, null, 1)}`);
    if (fault) this.faults.push(fault);
    const reply: Reply = fault
      ? { status: 400, error: fault }
      : (this.replies.shift() ?? this.think(asked));
    await reply.after;
    if (reply.isSilent && !reply.text) return;
    if (reply.isDropped) {
      response.destroy();
      return;
    }
    const counted = this.rules ? this.count(asked, reply) : { ...usual, read: reply.read ?? 100 };
    if (reply.status) {
      const headers = { 'content-type': 'application/json', ...reply.headers };
      response.writeHead(reply.status, headers);
      response.end(JSON.stringify({ error: { message: reply.error ?? 'refused' } }));
    } else if (asked.stream || url.includes(':stream')) stream(response, protocol, reply, counted);
    else answer(response, protocol.answer(reply.text ?? '', counted));
  }

  /** Counts as a maker does. It knows again what the request before began with. */
  private count(asked: Asked, { text = '', thought = '', calls = [] }: Reply): Counted {
    const before = this.asked.at(-2);
    const isSame = (one: Asked['messages'][number], index: number) =>
      JSON.stringify(one) === JSON.stringify(before?.messages[index]);
    const changed = asked.messages.findIndex((one, index) => !isSame(one, index));
    const known = changed < 0 ? asked.messages : asked.messages.slice(0, changed);
    return {
      read: countAsked(asked),
      known: known.length > 0 ? countAsked({ ...asked, messages: known }) : 0,
      written: countReally(text + thought + JSON.stringify(calls)),
    };
  }
}

/** One answer takes 120 tokens, unless its test says otherwise. */
const usual: Counted = { read: 100, known: 0, written: 20 };

function answer(response: ServerResponse, body: object): void {
  response.setHeader('content-type', 'application/json');
  response.end(JSON.stringify(body));
}

function stream(
  response: ServerResponse,
  protocol: TestProtocol,
  reply: Reply,
  counted: Counted,
): void {
  const { words, end } = protocol.stream(reply, counted);
  const send = (part: object) => response.write(`data: ${JSON.stringify(part)}\n\n`);
  response.writeHead(200, { 'content-type': 'text/event-stream' });
  words.forEach(send);
  if (reply.isSilent) return;
  if (reply.isCut) {
    response.write('\n', () => setTimeout(() => response.destroy(), 50));
    return;
  }
  end.forEach(send);
  response.end('data: [DONE]\n\n');
}
