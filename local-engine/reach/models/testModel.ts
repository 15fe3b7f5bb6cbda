import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { TestListener } from '../../base/http/testListener';
import { countAsked, countReally, findFault, type Rules } from './testMaker';

interface Call {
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

/** A server that speaks the chat protocol and says what a test has written for it. */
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
    this.keys.push(request.headers.authorization);
    if (request.url?.endsWith('/models')) {
      response.setHeader('content-type', 'application/json');
      response.end(JSON.stringify({ object: 'list', data: this.models }));
      return;
    }
    if (!request.url?.endsWith('/chat/completions')) {
      response.writeHead(404).end();
      return;
    }
    let body = '';
    for await (const piece of request) body += piece;
    const asked: Asked & { max_tokens?: number } = JSON.parse(body);
    const isRefused = this.key !== null && request.headers.authorization !== `Bearer ${this.key}`;
    // Who wants a single word only tries the key.
    if (isRefused || asked.max_tokens === 1) {
      response.statusCode = isRefused ? 401 : 200;
      answer(response, { text: 'Yes' });
      return;
    }
    this.asked.push(asked);
    const fault = findFault(asked, this.rules ?? {});
    if (fault && !this.rules)
      throw new Error(`${fault}\n${JSON.stringify(asked.messages, null, 1)}`);
    if (fault) this.faults.push(fault);
    const written: Reply = fault
      ? { status: 400, error: fault }
      : (this.replies.shift() ?? this.think(asked));
    const reply = this.rules ? { usage: countUsage(asked, written), ...written } : written;
    await reply.after;
    if (reply.isSilent && !reply.text) return;
    if (reply.isDropped) {
      response.destroy();
      return;
    }
    if (reply.status) {
      const headers = { 'content-type': 'application/json', ...reply.headers };
      response.writeHead(reply.status, headers);
      response.end(JSON.stringify({ error: { message: reply.error ?? 'refused' } }));
    } else if (asked.stream) stream(response, reply);
    else answer(response, reply);
  }
}

/** One answer takes 120 tokens, unless its test says otherwise. */
const usualFor = (read = 100) => ({
  prompt_tokens: read,
  completion_tokens: 20,
  total_tokens: read + 20,
});

function countUsage(asked: Asked, { text = '', thought = '', calls = [] }: Reply): object {
  const [prompt, completion] = [
    countAsked(asked),
    countReally(text + thought + JSON.stringify(calls)),
  ];
  const total = prompt + completion;
  return { prompt_tokens: prompt, completion_tokens: completion, total_tokens: total };
}

function answer(response: ServerResponse, { text = '' }: Reply): void {
  const message = { role: 'assistant', content: text };
  response.setHeader('content-type', 'application/json');
  response.end(JSON.stringify({ choices: [{ index: 0, message, finish_reason: 'stop' }] }));
}

function stream(
  response: ServerResponse,
  { text = '', thought, calls = [], finish, isCut, isSilent, read, usage = usualFor(read) }: Reply,
): void {
  const send = (delta: object, finish: string | null = null) => {
    const choices = [{ index: 0, delta, finish_reason: finish }];
    response.write(`data: ${JSON.stringify({ id: 'one', model: 'small', choices })}\n\n`);
  };
  response.writeHead(200, { 'content-type': 'text/event-stream' });
  if (thought) send({ reasoning_content: thought });
  for (const piece of text.match(/.{1,7}/gsu) ?? []) send({ content: piece });
  if (isSilent) return;
  if (isCut) {
    response.write('\n', () => setTimeout(() => response.destroy(), 50));
    return;
  }
  calls.forEach(({ name, arguments: text }, index) => {
    const call = { index, id: `call-${name}-${index}`, type: 'function' };
    send({ tool_calls: [{ ...call, function: { name, arguments: '' } }] });
    send({ tool_calls: [{ index, function: { arguments: text } }] });
  });
  send({}, finish ?? (calls.length > 0 ? 'tool_calls' : 'stop'));
  if (usage) response.write(`data: ${JSON.stringify({ choices: [], usage })}\n\n`);
  response.end('data: [DONE]\n\n');
}
