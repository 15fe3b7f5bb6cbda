import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { TestListener } from '../../base/http/testListener';
import type { TestProtocol, TokenCounts } from './testProtocol';
import { protocolAt } from './testProtocols';
import {
  countRequestTokens,
  countTokens,
  findRequestError,
  type ProviderRules,
  providerRules,
} from './testProviderRules';

export interface ToolCall {
  name: string;
  /** The arguments as JSON. */
  arguments: string;
}

export const toolCall = (name: string, input: object): ToolCall => ({
  name,
  arguments: JSON.stringify(input),
});

/** The response to one request. */
export interface Reply {
  text?: string;
  thought?: string;
  calls?: ToolCall[];
  status?: number;
  headers?: Record<string, string>;
  error?: string;
  /** The response starts with status 200, and the error follows its text. */
  isLate?: boolean;
  /** The finish reason, if it is not the usual one. */
  finish?: string;
  /** The connection breaks after the text. */
  isCut?: true;
  /** The number of input tokens that the server reports. */
  read?: number;
  /** Delays the response until the promise resolves. */
  after?: Promise<void>;
  /** The server sends nothing after the text, but keeps the connection open. */
  isSilent?: true;
  /** The connection breaks before the first word. */
  isDropped?: true;
  /** The usage that the server reports. Null reports none. */
  usage?: object | null;
}

export interface ModelRequest {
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

/**
 * A model server that supports the protocols of all providers and sends the replies that a test
 * has written.
 */
export class TestModel extends TestListener {
  readonly requests: ModelRequest[] = [];
  readonly keys: (string | undefined)[] = [];
  replies: Reply[] = [];
  /** Creates the reply when `replies` is empty. */
  createReply = (_request: ModelRequest): Reply => ({ text: 'Nothing was written for me.' });
  /** The only key that is accepted. The model list is public. */
  key: string | null = null;
  /**
   * With rules, the server rejects what a strict provider would reject, and counts tokens like
   * one.
   */
  rules: ProviderRules | null = null;
  /** Errors of the requests that the rules have rejected. */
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
    const maxTokens =
      body.max_tokens ?? body.max_output_tokens ?? body.generationConfig?.maxOutputTokens;
    // A request for a single token is a key check. It gets a fixed answer and is not recorded.
    if (isRefused || maxTokens === 1) {
      response.statusCode = isRefused ? 401 : 200;
      sendJson(response, protocol.answer('Yes', defaultUsage));
      return;
    }
    // Google's protocol has the name of the model in the URL.
    const [, modelName] = /models\/([^:]+):/.exec(url) ?? [];
    const parsed = protocol.read({ model: modelName, ...body });
    this.requests.push(parsed);
    const usualRules = url.endsWith('/chat/completions') ? providerRules.plain : {};
    const fault = findRequestError(parsed, this.rules ?? usualRules, url, text);
    if (fault && !this.rules)
      throw new Error(`${fault}\n${JSON.stringify(parsed.messages, null, 1)}`);
    if (fault) this.faults.push(fault);
    const reply: Reply = fault
      ? { status: 400, error: fault }
      : (this.replies.shift() ?? this.createReply(parsed));
    await reply.after;
    if (reply.isSilent && !reply.text) return;
    if (reply.isDropped) {
      response.destroy();
      return;
    }
    const counted = this.rules
      ? this.count(parsed, reply)
      : { ...defaultUsage, read: reply.read ?? 100 };
    if (reply.status) {
      const headers = { 'content-type': 'application/json', ...reply.headers };
      response.writeHead(reply.status, headers);
      response.end(JSON.stringify({ error: { message: reply.error ?? 'refused' } }));
    } else if (parsed.stream || url.includes(':stream'))
      streamReply(response, protocol, reply, counted);
    else sendJson(response, protocol.answer(reply.text ?? '', counted));
  }

  /**
   * Counts tokens as a provider does. Messages that the previous request began with count as
   * cached.
   */
  private count(parsed: ModelRequest, { text = '', thought = '', calls = [] }: Reply): TokenCounts {
    const before = this.requests.at(-2);
    const isSame = (one: ModelRequest['messages'][number], index: number) =>
      JSON.stringify(one) === JSON.stringify(before?.messages[index]);
    const changed = parsed.messages.findIndex((one, index) => !isSame(one, index));
    const known = changed < 0 ? parsed.messages : parsed.messages.slice(0, changed);
    return {
      read: countRequestTokens(parsed),
      known: known.length > 0 ? countRequestTokens({ ...parsed, messages: known }) : 0,
      written: countTokens(text + thought + JSON.stringify(calls)),
    };
  }
}

/** Every reply uses 120 tokens, unless its test says otherwise. */
const defaultUsage: TokenCounts = { read: 100, known: 0, written: 20 };

function sendJson(response: ServerResponse, body: object): void {
  response.setHeader('content-type', 'application/json');
  response.end(JSON.stringify(body));
}

function streamReply(
  response: ServerResponse,
  protocol: TestProtocol,
  reply: Reply,
  counted: TokenCounts,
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
  if (reply.isLate) send({ error: { message: reply.error } });
  else end.forEach(send);
  response.end('data: [DONE]\n\n');
}
