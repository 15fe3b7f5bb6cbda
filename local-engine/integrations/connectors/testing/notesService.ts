import { createHash, randomUUID } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { TestListener } from '../../../base/http/testListener';
import { type Notes, notesServer } from './notesServer.mjs';

type Fields = Record<string, string | undefined>;

interface Options {
  /**
   * Who has access: everyone, clients with this key, or clients that have signed in. With "silent
   * sign-in" the OAuth endpoints have their default paths and are not announced.
   */
  lock?: 'none' | 'sign-in' | 'silent sign-in' | { key: string };
  extraTools?: number;
}

/**
 * The notes server over HTTP, with a strict OAuth provider: it requires PKCE and replaces the
 * refresh token each time. The use of an old refresh token ends the sign-in.
 */
export class NotesService extends TestListener {
  readonly notes: Notes = [];
  readonly requests: { method?: string; path: string; headers: IncomingMessage['headers'] }[] = [];
  callCount = 0;
  readonly tokenRequests: Fields[] = [];
  readonly clients: Record<string, unknown>[] = [];
  private needsInitialize = true;
  private readonly codes = new Map<string, Fields>();
  private token = '';
  private refreshToken = '';
  private scope = '';
  /** Answers to requests for tokens, instead of the usual ones. */
  tokenAnswer?: { status: number; body: string };
  /** A scope that every tool call needs. */
  neededScope = '';

  private constructor(
    server: Server,
    private readonly options: Options,
  ) {
    super(server);
  }

  static async start(options: Options = {}): Promise<NotesService> {
    const server = createServer();
    const service = new NotesService(server, options);
    server.on('request', (request, response) => void service.handle(request, response));
    return service.listen();
  }

  override get url(): string {
    return `${this.origin}/mcp`;
  }

  /** Simulates a restart: clients have to initialize a new session. */
  forgetSessions(): void {
    this.needsInitialize = true;
  }

  expireToken(): void {
    this.token = randomUUID();
  }

  revokeRefreshToken(): void {
    this.refreshToken = randomUUID();
  }

  private async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname: path, searchParams } = new URL(request.url ?? '/', this.origin);
    const { method, headers } = request;
    this.requests.push({ method, path, headers });
    let body = '';
    for await (const piece of request) body += piece;
    const json = (value: object, status = 200) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(value));

    if (path === '/mcp') return this.handleMcp(request, response, body);
    const { lock = 'none' } = this.options;
    if (lock === 'none' || typeof lock === 'object') return void json({}, 404);
    if (lock === 'silent sign-in' && path.startsWith('/.well-known/')) return void json({}, 404);
    if (path.startsWith('/.well-known/')) return void json(this.describe(path));
    if (path === '/register') {
      const client = { ...JSON.parse(body), client_id: `client-${this.clients.length + 1}` };
      this.clients.push(client);
      return void json(client, 201);
    }
    if (path === '/authorize') {
      const parameters = Object.fromEntries(searchParams);
      this.scope = parameters.scope ?? '';
      const code = randomUUID();
      this.codes.set(code, parameters);
      const back = new URL(parameters.redirect_uri ?? '');
      back.searchParams.set('code', code);
      back.searchParams.set('state', parameters.state ?? '');
      response.writeHead(302, { location: back.href }).end();
      return;
    }
    if (path === '/token') {
      const given = Object.fromEntries(new URLSearchParams(body));
      this.tokenRequests.push(given);
      if (this.tokenAnswer) {
        response.writeHead(this.tokenAnswer.status).end(this.tokenAnswer.body);
        return;
      }
      return void (this.acceptsTokenRequest(given)
        ? json(this.newTokens())
        : json({ error: 'invalid_grant' }, 400));
    }
    json({}, 404);
  }

  private describe(path: string): object {
    const { origin } = this;
    if (path.includes('protected-resource')) {
      return { resource: this.url, authorization_servers: [origin], scopes_supported: ['all'] };
    }
    return {
      issuer: origin,
      authorization_endpoint: `${origin}/authorize`,
      token_endpoint: `${origin}/token`,
      registration_endpoint: `${origin}/register`,
      response_types_supported: ['code'],
      code_challenge_methods_supported: ['S256'],
      token_endpoint_auth_methods_supported: ['none', 'client_secret_post'],
    };
  }

  private acceptsTokenRequest({
    grant_type: type,
    code = '',
    code_verifier: proof = '',
    ...given
  }: Fields) {
    if (type === 'refresh_token') {
      if (given.refresh_token === this.refreshToken) return true;
      this.refreshToken = '';
      return false;
    }
    const parameters = this.codes.get(code);
    this.codes.delete(code);
    const challenge = createHash('sha256').update(proof).digest('base64url');
    return (
      parameters?.code_challenge === challenge && parameters.redirect_uri === given.redirect_uri
    );
  }

  private newTokens(): object {
    this.token = `token-${randomUUID()}`;
    this.refreshToken = randomUUID();
    return { access_token: this.token, token_type: 'Bearer', refresh_token: this.refreshToken };
  }

  private async handleMcp(request: IncomingMessage, response: ServerResponse, body: string) {
    const { lock = 'none', extraTools } = this.options;
    const key = typeof lock === 'object' ? lock.key : this.token;
    if (lock !== 'none' && (!key || request.headers.authorization !== `Bearer ${key}`)) {
      const place = `${this.origin}/.well-known/oauth-protected-resource/mcp`;
      const wanted = `Bearer resource_metadata="${place}"`;
      response.writeHead(401, lock === 'sign-in' ? { 'www-authenticate': wanted } : {}).end();
      return;
    }
    if (request.method !== 'POST') return void response.writeHead(405).end();
    const message = JSON.parse(body);
    if (message.method === 'initialize') this.needsInitialize = false;
    if (this.needsInitialize) return void response.writeHead(404).end('No such session');
    const isCall = message.method === 'tools/call';
    if (isCall && this.neededScope && !this.scope.split(' ').includes(this.neededScope)) {
      const wanted = `Bearer error="insufficient_scope", scope="${this.neededScope}"`;
      return void response.writeHead(403, { 'www-authenticate': wanted }).end();
    }
    if (isCall) this.callCount += 1;
    const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined });
    const server = notesServer(this.notes, extraTools);
    response.on('close', () => void server.close());
    await server.connect(transport);
    await transport.handleRequest(request, response, message);
  }
}
