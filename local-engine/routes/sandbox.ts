import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Hono } from 'hono';
import { sendBuiltFile } from '../base/http/builtFile';
import type { ApiEnv, Engine } from '../context';
import { sharePages } from './sharePages';

/** The built pages and libraries lie beside the built engine. */
const folder = join(dirname(fileURLToPath(import.meta.url)), '..', 'sandbox');

const file = /^\/(canvas\.v[23]\.html|v1\/(lib\/(fonts\/)?)?[\w-]+\.(js|css|woff2))$/;

const files = new Hono<ApiEnv>().get('*', (c) => {
  const { path } = c.req;
  return sendBuiltFile(c, folder, file.test(path) && path, {
    'x-content-type-options': 'nosniff',
    'cache-control': path.startsWith('/v1/lib/') ? 'max-age=86400' : 'no-cache',
    // Apps have no origin of their own, so their libraries must be open to every page.
    'access-control-allow-origin': '*',
    'cross-origin-resource-policy': 'cross-origin',
    // Also a page opened by itself, outside the client's frame, gets no origin.
    'content-security-policy': 'sandbox allow-scripts',
    // A content policy leaves out calls between browsers and the connections that browsers open in
    // advance; where this header is known it covers them.
    'connection-allowlist': '(response-origin)',
  });
});

/** Pages that run what bots wrote, apart from the app's origin. */
export const sandbox = (engine: Engine): Hono<ApiEnv> =>
  new Hono<ApiEnv>().route('/s', sharePages(engine)).route('/', files);
