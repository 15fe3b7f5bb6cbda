/*
 * Runs a local HTTP and WebSocket server that gives fixed answers and records what it is sent.
 * `start` ties both servers to one instance. Each HTTP request is first put into `requests`, then
 * `answer` picks the body, or null for a 404. The signed address it hands out leads back to this
 * same server, where the new connection becomes `line`; from then on `sendMessage` can reach the
 * page and `received` fills up.
 */
import { createServer, type IncomingMessage, type Server } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import { TestListener } from '../../base/http/testListener';

type Json = Record<string, unknown>;

interface RecordedRequest {
  path: string;
  key: unknown;
  body: Json;
}

/**
 * A request without a body gives an empty object, since `JSON.parse` would throw on an empty text.
 */
async function readJson(request: IncomingMessage): Promise<Json> {
  let text = '';
  for await (const piece of request) text += piece;
  return text ? JSON.parse(text) : {};
}

/**
 * Fakes the voice agents of Gemini and ElevenLabs, according to their public descriptions: the
 * requests that create a session, and the WebSocket of the call. The test sends the messages of
 * the agent.
 */
export class TestVoiceAgents extends TestListener {
  readonly requests: RecordedRequest[] = [];
  /** Messages that the page has sent through its WebSocket. */
  readonly received: Json[] = [];
  line: WebSocket | null = null;
  lineAddress = '';
  /** Agents that the user has deleted. */
  readonly deleted = new Set<string>();
  private agents = 0;

  private constructor(
    server: Server,
    private readonly lines: WebSocketServer,
  ) {
    super(server);
  }

  static async start(): Promise<TestVoiceAgents> {
    const server = createServer(async (request, response) => {
      const { url: path = '', headers } = request;
      const key = headers['xi-api-key'] ?? headers['x-goog-api-key'];
      // The body is awaited before the push, so a request appears in the list only once it has
      // arrived in full.
      agents.requests.push({ path, key, body: await readJson(request) });
      const answer = agents.answer(path);
      response.writeHead(answer ? 200 : 404, { 'content-type': 'application/json' });
      response.end(JSON.stringify(answer ?? { detail: 'No such agent.' }));
    });
    const lines = new WebSocketServer({ server });
    const agents = new TestVoiceAgents(server, lines);
    lines.on('connection', (socket, { url = '' }) => {
      // A later connection takes the place of the earlier one as `line`, yet messages from both
      // still end up in `received`.
      Object.assign(agents, { line: socket, lineAddress: url });
      socket.on('message', (data) => agents.received.push(JSON.parse(String(data))));
    });
    return agents.listen();
  }

  sendMessage(message: object): void {
    this.line?.send(JSON.stringify(message));
  }

  override async stop(): Promise<void> {
    // An open WebSocket keeps a Node server from finishing its close, so the connections are cut
    // first.
    for (const line of this.lines.clients) line.terminate();
    await super.stop();
  }

  private answer(path: string): Json | null {
    if (path === '/auth_tokens') return { name: 'auth_tokens/pass-1' };
    if (path === '/convai/tools') return { id: 'tool-1' };
    if (path === '/convai/agents/create') {
      // The count only goes up, so the ids run `agent-1`, `agent-2` and so on, and a deleted id is
      // not given out again.
      this.agents += 1;
      return { agent_id: `agent-${this.agents}` };
    }
    // A path that ends in `get-signed-url?agent_id=agent-1` gives `agent-1`. Other paths leave the
    // id empty and, like deleted agents, lead to null.
    const [, agentId = ''] = /get-signed-url\?agent_id=(.+)$/.exec(path) ?? [];
    if (agentId === '' || this.deleted.has(agentId)) return null;
    const line = this.url.replace('http', 'ws');
    return { signed_url: `${line}/v1/convai/conversation?agent_id=${agentId}&signature=s1` };
  }
}
