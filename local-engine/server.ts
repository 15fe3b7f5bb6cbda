import type { Server } from 'node:http';
import { createAdaptorServer, type HttpBindings } from '@hono/node-server';
import { type Context, Hono, type MiddlewareHandler } from 'hono';
import { compress } from 'hono/compress';
import { WebSocketServer } from 'ws';
import { telegramWebOrigins } from '../src/engine/telegramWeb';
import { asPermanentError, asTemporaryError } from './base/database/databaseErrors';
import { ApiError } from './base/http/apiError';
import { listenAtLocalhost } from './base/http/listenAtLocalhost';
import { remoteAddressOf } from './base/http/remoteAddress';
import { remoteNetworkOf } from './base/http/remoteListener';
import {
  findSite,
  isCrossOriginRequest,
  isPhoneAppPage,
  isSandboxPath,
} from './base/http/requestGuard';
import { serveClient } from './base/http/serveClient';
import { type Language, saveLanguage } from './base/texts/language';
import { saveTimeZone } from './base/texts/timeZone';
import { type ApiEnv, type Engine, workspaceOf } from './context';
import { requirePermission } from './people/access';
import { requireCaller } from './people/authenticate';
import { resumeWork } from './resumeWork';
import { inviteCookieMiddleware } from './rooms/inviteCookie';
import { stagingMint } from './routes/connectorMint';
import { api, publicApi } from './routes/index';
import { sandbox } from './routes/sandbox';
import { control } from './routes/testControls';
import { webhookEndpoint } from './routes/webhookEndpoint';
import { TestRules } from './testRules';

const phonesOnlyMessage = `Only phones may open this Tolva here. On its computer, under Settings, Devices, switch on “My other computers (Tailscale)”.

Этот Tolva открывается здесь только с телефонов. Включите на его компьютере «Мои другие компьютеры (Tailscale)»: Настройки, Устройства.`;

/**
 * Returns the language of the page that sent the request. The client's own requests name exactly
 * one language. Other requests, such as those for pictures, carry the browser's list of languages
 * and are ignored here.
 */
function readPageLanguage(c: Context): Language | undefined {
  const spoken = c.req.header('accept-language');
  return spoken === 'en' || spoken === 'ru' ? spoken : undefined;
}

/** Creates the app that handles all HTTP requests, to the API and for the client's files. */
export function createServer(engine: Engine): Hono<ApiEnv> {
  const { clientFolder, telegramBot } = engine.settings;
  const rules = new TestRules();
  const authenticate: MiddlewareHandler<ApiEnv> = async (c, next) => {
    const caller = requireCaller(engine, c);
    c.set('caller', caller);
    const device = caller.sessionId ?? caller.ownerBrowser;
    if (device && c.env.outgoing) engine.openRequests.add(device, c.env.outgoing);
    const workspace = workspaceOf(engine, caller.accountId);
    c.set('workspace', workspace);
    workspace.language = readPageLanguage(c);
    if (workspace.language) saveLanguage(workspace, workspace.language);
    if (c.req.method !== 'GET') saveTimeZone(workspace, c.req.header('x-tolva-time-zone'));
    await next();
  };
  const calls = new Hono<ApiEnv>()
    .use(async (c, next) => {
      c.set('workspace', { ...workspaceOf(engine, ''), language: readPageLanguage(c) });
      await next();
    })
    .route('/', publicApi)
    .use(authenticate)
    .route('/', api);

  const app = new Hono<ApiEnv>();
  // Compresses JSON responses, because other devices may have slow connections. Files and streams
  // are sent uncompressed.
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
  app.use('/__tolva-staging/*', authenticate, requirePermission('computer'));
  app.route('/__tolva-staging', stagingMint);
  app.all('/api/*', (c) => {
    throw new ApiError(
      404,
      'no_such_call',
      `The engine has no call ${c.req.method} ${c.req.path}.`,
    );
  });
  app.route('/hooks', webhookEndpoint(engine));
  app.on('GET', ['/i/:token', '/invite/bot/:token', '/g/:token'], inviteCookieMiddleware(engine));
  app.route('/', serveClient(clientFolder, telegramBot ? telegramWebOrigins : []));

  const sandboxApp = sandbox(engine);
  const server = new Hono<ApiEnv>().all('*', async (c) => {
    if (remoteNetworkOf(c.env.incoming.socket) === 'tailscale') {
      const isWelcome = await engine.remoteAccess.canEnterTailnet(remoteAddressOf(c));
      if (!isWelcome) return c.text(phonesOnlyMessage, 403);
    }
    const host = c.req.header('host');
    const site = findSite(host, engine.settings.hosts);
    if (!site) throw new ApiError(403, 'foreign_host', 'The engine does not answer to this name.');
    if (site === 'sandbox' || isSandboxPath(c.req.path)) return sandboxApp.fetch(c.req.raw, c.env);
    const isForeign = isCrossOriginRequest({
      method: c.req.method,
      host,
      origin: c.req.header('origin'),
      fetchSite: c.req.header('sec-fetch-site'),
      fetchMode: c.req.header('sec-fetch-mode'),
    });
    if (isForeign) {
      if (!isPhoneAppPage(c, engine.settings.phonePages)) {
        throw new ApiError(403, 'foreign_origin', 'Other pages may not use the engine.');
      }
      // Sets the CORS headers on the Node.js response, because event streams do not use the
      // response of the framework. Sockets have no response.
      c.env.outgoing?.setHeader('access-control-allow-origin', c.req.header('origin') ?? '');
      c.env.outgoing?.setHeader('vary', 'origin');
    }
    return app.fetch(c.req.raw, c.env);
  });
  for (const part of [server, app]) part.onError(createErrorResponse);
  return server;
}

/**
 * Starts the server, reachable from this computer only, and then the engine's work. Rejects if the
 * port is in use.
 */
export async function listen(engine: Engine): Promise<Server> {
  const { settings } = engine;
  const sockets = new WebSocketServer({
    noServer: true,
    handleProtocols: () => 'binary',
    maxPayload: 2 * 1024 * 1024,
  });
  const { fetch } = createServer(engine);
  const server = createAdaptorServer({
    // A new message must not overtake those that have waited since the last process.
    fetch: async (request, env) => {
      await isWorking;
      return fetch(request, env as HttpBindings);
    },
    websocket: { server: sockets },
  }) as Server;
  // Longer than browsers keep idle connections, so that the server never closes one that a new
  // request uses.
  server.keepAliveTimeout = 90_000;
  const isWorking = listenAtLocalhost(server, settings.port, engine.shutdownSignal).then((port) => {
    settings.port = port;
    resumeWork(engine);
  });
  await isWorking;
  engine.remoteAccess.start(server);
  return server;
}

function createErrorResponse(error: Error): Response {
  const refusal = error instanceof ApiError ? error : asTemporaryError(error);
  if (refusal) return Response.json(refusal.toBody(), { status: refusal.status });
  const isGone = (error as NodeJS.ErrnoException).code === 'ECONNRESET';
  if (!isGone) console.error(error);
  const body = asPermanentError(error)?.toBody() ?? {
    error: 'Something went wrong in the engine. Its terminal says why.',
    code: 'engine_failed',
  };
  return Response.json(body, { status: 500 });
}
