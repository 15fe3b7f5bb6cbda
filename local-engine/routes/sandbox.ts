import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Hono } from 'hono';
import { sendStaticFile } from '../base/http/staticFile';
import type { ApiEnv, Engine } from '../context';
import { sharePages } from './sharePages';

/** The build puts the sandbox pages and libraries beside the engine. */
const folder = join(dirname(fileURLToPath(import.meta.url)), '..', 'sandbox');

const allowedFile = /^\/(canvas\.v[23]\.html|v1\/(lib\/(fonts\/)?)?[\w-]+\.(js|css|woff2))$/;

const files = new Hono<ApiEnv>().get('*', (c) => {
  const { path } = c.req;
  return sendStaticFile(c, folder, allowedFile.test(path) && path, {
    'x-content-type-options': 'nosniff',
    'cache-control': path.startsWith('/v1/lib/') ? 'max-age=86400' : 'no-cache',
    // Sandboxed apps have no origin, so their libraries must be readable from every page.
    'access-control-allow-origin': '*',
    'cross-origin-resource-policy': 'cross-origin',
    // Also applies when the page is opened directly, outside the client's frame.
    'content-security-policy': 'sandbox allow-scripts',
    // A content security policy does not cover WebRTC and preconnects. This header does, in
    // browsers that support it.
    'connection-allowlist': '(response-origin)',
  });
});

/** Serves pages that run code written by bots, apart from the origin of the app. */
export const sandbox = (engine: Engine): Hono<ApiEnv> =>
  new Hono<ApiEnv>().route('/s', sharePages(engine)).route('/', files);
