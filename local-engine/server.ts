import type { Server } from 'node:http';
import { serve } from '@hono/node-server';
import { type Context, Hono, type MiddlewareHandler } from 'hono';
import { compress } from 'hono/compress';
import { WebSocketServer } from 'ws';
import { telegramWebOrigins } from '../src/engine/telegramWeb';
import { lastingTrouble, passingTrouble } from './base/database/trouble';
import { wayOf } from './base/http/door';
import { isFromForeignPage, isPhonePage, isSandboxPath, siteOf } from './base/http/guard';
import { clientPages } from './base/http/pages';
import { Refusal } from './base/http/refusal';
import { senderOf } from './base/http/sender';
import { keepLanguage, type Language } from './base/words/language';
import { hearTimeZone } from './base/words/timeZone';
import { type ApiEnv, type Engine, workspaceOf } from './context';
import { door } from './people/access';
import { watchForProxy } from './people/hiddenAskers';
import { needCaller } from './people/identify';
import { noteInvite } from './rooms/visitor';
import { stagingMint } from './routes/connectorMint';
import { control } from './routes/control';
import { api, openApi } from './routes/index';
import { sandbox } from './routes/sandbox';
import { webhookDoor } from './routes/webhookDoor';
import { TestRules } from './testRules';

const phonesOnly = `Only phones may open this Tolva here.
At its computer, under Settings, Devices, switch on "My other computers".`;

/** The page names one language. What the browser asks for itself, such as pictures, lists its own. */
function languageOfPage(c: Context): Language | undefined {
  const spoken = c.req.header('accept-language');
  return spoken === 'en' || spoken === 'ru' ? spoken : undefined;
}

/** The whole server as one function from request to answer. */
export function createServer(engine: Engine): Hono<ApiEnv> {
  const { clientFolder, telegramBot } = engine.settings;
  const rules = new TestRules();
  const letCallerIn: MiddlewareHandler<ApiEnv> = async (c, next) => {
    const caller = needCaller(engine, c);
    c.set('caller', caller);
    if (caller.sessionId && c.env.outgoing) engine.openCalls.add(caller.sessionId, c.env.outgoing);
    const workspace = workspaceOf(engine, caller.accountId);
    c.set('workspace', workspace);
    workspace.language = languageOfPage(c);
    if (workspace.language) keepLanguage(workspace, workspace.language);
    if (c.req.method !== 'GET') hearTimeZone(workspace, c.req.header('x-tolva-time-zone'));
    await next();
  };
  const calls = new Hono<ApiEnv>()
    .use(async (c, next) => {
      c.set('workspace', { ...workspaceOf(engine, ''), language: languageOfPage(c) });
      await next();
    })
    .route('/', openApi)
    .use(letCallerIn)
    .route('/', api);

  const app = new Hono<ApiEnv>();
  // Phones and other houses ask over slow lines. Files and streams go out as they are.
  app.use('/api/*', compress({ contentTypeFilter: /^application\/json/ }));
  app.use(async (c, next) => {
    await next();
    c.header('x-content-type-options', 'nosniff');
    c.header('cross-origin-resource-policy', 'same-origin');
  });
  if (engine.settings.isTest) {
    app.use('/api/*', (c, next) => rules.apply(c, next));
    app.route('/__control', control(engine, rules));
  }
  app.route('/api', calls);
  app.use('/__tolva-staging/*', letCallerIn, door('computer'));
  app.route('/__tolva-staging', stagingMint);
  app.all('/api/*', (c) => {
    throw new Refusal(404, 'no_such_call', `The engine has no call ${c.req.method} ${c.req.path}.`);
  });
  app.route('/hooks', webhookDoor(engine));
  app.on('GET', ['/i/:token', '/invite/bot/:token', '/g/:token'], noteInvite(engine));
  app.route('/', clientPages(clientFolder, telegramBot ? telegramWebOrigins : []));

  const apart = sandbox(engine);
  const server = new Hono<ApiEnv>().all('*', async (c) => {
    if (wayOf(c.env.incoming.socket) === 'tailscale') {
      const isWelcome = await engine.outside.mayEnterTailnet(senderOf(c));
      if (!isWelcome) return c.text(phonesOnly, 403);
    }
    const host = c.req.header('host');
    const site = siteOf(host, engine.settings.hosts);
    if (!site) throw new Refusal(403, 'foreign_host', 'The engine does not answer to this name.');
    if (site === 'sandbox' || isSandboxPath(c.req.path)) return apart.fetch(c.req.raw, c.env);
    watchForProxy(engine, c);
    const isForeign = isFromForeignPage({
      method: c.req.method,
      host,
      origin: c.req.header('origin'),
      fetchSite: c.req.header('sec-fetch-site'),
      fetchMode: c.req.header('sec-fetch-mode'),
    });
    if (isForeign) {
      if (!isPhonePage(c, engine.settings.phonePages)) {
        throw new Refusal(403, 'foreign_origin', 'Another page may not ask the engine.');
      }
      // Streams write their answer past the framework, and sockets have none.
      c.env.outgoing?.setHeader('access-control-allow-origin', c.req.header('origin') ?? '');
      c.env.outgoing?.setHeader('vary', 'origin');
    }
    return app.fetch(c.req.raw, c.env);
  });
  for (const part of [server, app]) part.onError(answerError);
  return server;
}

/** Opens the server to this machine alone. Fails when the port is taken. */
export function listen(engine: Engine): Promise<Server> {
  const { settings } = engine;
  return new Promise((resolve, reject) => {
    const { port } = settings;
    const sockets = new WebSocketServer({
      noServer: true,
      handleProtocols: () => 'binary',
      maxPayload: 2 * 1024 * 1024,
    });
    const options = {
      fetch: createServer(engine).fetch,
      port,
      hostname: '127.0.0.1',
      websocket: { server: sockets },
    };
    const server = serve(options, (address) => {
      // Port 0 is any free one.
      settings.port = address.port;
      engine.outside.start(server);
      resolve(server);
    }) as Server;
    // Longer than browsers keep a connection, so that none is closed under a request.
    server.keepAliveTimeout = 90_000;
    server.on('error', reject);
  });
}

function answerError(error: Error): Response {
  const refusal = error instanceof Refusal ? error : passingTrouble(error);
  if (refusal) return Response.json(refusal.toBody(), { status: refusal.status });
  const isGone = (error as NodeJS.ErrnoException).code === 'ECONNRESET';
  if (!isGone) console.error(error);
  const body = lastingTrouble(error)?.toBody() ?? {
    error: 'The engine failed at this. Its terminal says why.',
    code: 'engine_failed',
  };
  return Response.json(body, { status: 500 });
}
