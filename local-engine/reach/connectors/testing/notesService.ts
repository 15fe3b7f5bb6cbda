/*
 * Serves the notes as an MCP server over HTTP, behind no lock, a fixed key or a small OAuth
 * provider, and records what clients send. Requests enter through `handle`, which passes `/mcp` to
 * `speak` and plays the provider on the other paths. A sign-in goes from `/authorize`, which
 * stores a code, to `/token`, where `accepts` checks it and `newTokens` sets the token that
 * `speak` compares. Token, renewal word and scope exist once for the whole service, so the latest
 * sign-in replaces the one before.
 */
import { createHash, randomUUID } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { TestListener } from '../../../base/http/testListener';
import { type Notes, notesServer } from './notes.mjs';

type Fields = Record<string, string | undefined>;

interface Options {
  /** Who may come in: anybody, whoever has this key, or whoever has signed in. A silent sign-in lies at
   * the usual addresses, and nothing tells of it. */
  lock?: 'none' | 'sign-in' | 'silent sign-in' | { key: string };
  /** How many tools it has besides its own few. */
  more?: number;
}

/** The notes behind an address, with the sign-in of a careful provider: a proof for each code, and a
 * new word for each renewal. Whoever renews with an old one is out. */
export class NotesService extends TestListener {
  readonly notes: Notes = [];
  /**
   * Filled before the lock is checked, so refused requests stand here too.
   */
  readonly asked: { method?: string; path: string; headers: IncomingMessage['headers'] }[] = [];
  /** How many tools were called. */
  calls = 0;
  readonly tokenRequests: Fields[] = [];
  readonly clients: Record<string, unknown>[] = [];
  /**
   * While true, `speak` turns away whatever is not an `initialize`.
   */
  private isNew = true;
  /**
   * From each unused code to the query that asked for it.
   */
  private readonly codes = new Map<string, Fields>();
  private token = '';
  private renewal = '';
  private scope = '';
  /** A right without which no tool can be called. */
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

  /** As after a new start: whoever was connected has to introduce himself again. */
  forgetConnections(): void {
    this.isNew = true;
  }

  /** From now on the present token is too old. */
  forgetToken(): void {
    // No client was given this value, so the next call gets a 401, while the renewal word still
    // works.
    this.token = randomUUID();
  }

  /** Nobody can renew a sign-in any more. */
  forgetRenewal(): void {
    this.renewal = randomUUID();
  }

  private async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname: path, searchParams } = new URL(request.url ?? '/', this.origin);
    const { method, headers } = request;
    this.asked.push({ method, path, headers });
    let body = '';
    // The body is read to its end here, so later steps work on the text and not on the stream.
    for await (const piece of request) body += piece;
    const json = (value: object, status = 200) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(value));

    if (path === '/mcp') return this.speak(request, response, body);
    const { lock = 'none' } = this.options;
    if (lock === 'none' || typeof lock === 'object') return void json({}, 404);
    // Only the descriptions are hidden; `/register`, `/authorize` and `/token` still answer.
    if (lock === 'silent sign-in' && path.startsWith('/.well-known/')) return void json({}, 404);
    if (path.startsWith('/.well-known/')) return void json(this.describe(path));
    if (path === '/register') {
      // `client_id` comes last so that it wins over one in the body. The first client is
      // `client-1`.
      const client = { ...JSON.parse(body), client_id: `client-${this.clients.length + 1}` };
      this.clients.push(client);
      return void json(client, 201);
    }
    if (path === '/authorize') {
      const asked = Object.fromEntries(searchParams);
      // The scope counts from here on, before the code is exchanged for a token.
      this.scope = asked.scope ?? '';
      const code = randomUUID();
      this.codes.set(code, asked);
      const back = new URL(asked.redirect_uri ?? '');
      back.searchParams.set('code', code);
      back.searchParams.set('state', asked.state ?? '');
      // Nobody is asked for consent: the browser goes straight back with the code and the caller's
      // own `state`.
      response.writeHead(302, { location: back.href }).end();
      return;
    }
    if (path === '/token') {
      const given = Object.fromEntries(new URLSearchParams(body));
      this.tokenRequests.push(given);
      // `accepts` has to run first, because `newTokens` overwrites the renewal word it compares
      // with.
      return void (this.accepts(given)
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

  /**
   * Uses up what it checks, so asking twice with the same code fails the second time.
   */
  private accepts({ grant_type: type, code = '', code_verifier: proof = '', ...given }: Fields) {
    if (type === 'refresh_token') {
      if (given.refresh_token === this.renewal) return true;
      // An outdated word ends the sign-in altogether: if R1 was replaced by R2 and R1 comes again,
      // R2 is refused afterwards too.
      this.renewal = '';
      return false;
    }
    const asked = this.codes.get(code);
    // Deleted before the checks, so a wrong proof also costs the code.
    this.codes.delete(code);
    // The S256 method of PKCE: the hash of the verifier has to equal the challenge sent to
    // `/authorize`. An unknown code has no challenge and fails.
    const challenge = createHash('sha256').update(proof).digest('base64url');
    return asked?.code_challenge === challenge && asked.redirect_uri === given.redirect_uri;
  }

  private newTokens(): object {
    this.token = `token-${randomUUID()}`;
    this.renewal = randomUUID();
    return { access_token: this.token, token_type: 'Bearer', refresh_token: this.renewal };
  }

  private async speak(request: IncomingMessage, response: ServerResponse, body: string) {
    const { lock = 'none', more } = this.options;
    const key = typeof lock === 'object' ? lock.key : this.token;
    // Before the first sign-in the token is empty, and an empty key lets nobody in.
    if (lock !== 'none' && (!key || request.headers.authorization !== `Bearer ${key}`)) {
      const place = `${this.origin}/.well-known/oauth-protected-resource/mcp`;
      const wanted = `Bearer resource_metadata="${place}"`;
      // Only the open sign-in names its metadata; with a key or a silent sign-in the 401 comes
      // bare.
      response.writeHead(401, lock === 'sign-in' ? { 'www-authenticate': wanted } : {}).end();
      return;
    }
    if (request.method !== 'POST') return void response.writeHead(405).end();
    const message = JSON.parse(body);
    // Comes before the check below, or an `initialize` would itself be turned away. The 404 tells
    // a client that its session is gone and it must start again.
    if (message.method === 'initialize') this.isNew = false;
    if (this.isNew) return void response.writeHead(404).end('No such session');
    const isCall = message.method === 'tools/call';
    // Compared word by word: the scope "read write" holds "read" but not "rea".
    if (isCall && this.neededScope && !this.scope.split(' ').includes(this.neededScope)) {
      const wanted = `Bearer error="insufficient_scope", scope="${this.neededScope}"`;
      return void response.writeHead(403, { 'www-authenticate': wanted }).end();
    }
    // Counted after the checks, so refused calls leave the number as it is.
    if (isCall) this.calls += 1;
    // Without a session id generator the transport is stateless, so each POST gets its own
    // transport and server. What has to last between them lives in `notes`.
    const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined });
    const server = notesServer(this.notes, more);
    response.on('close', () => void server.close());
    await server.connect(transport);
    // The parsed message goes along because the request's stream is already used up.
    await transport.handleRequest(request, response, message);
  }
}
