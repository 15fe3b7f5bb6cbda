import nodePath from 'node:path';
import { Hono } from 'hono';
import type { ApiEnv } from '../../context';
import { readBrowserLanguage } from './htmlPage';
import { sendStaticFile } from './staticFile';
import { wrongAddressPage } from './wrongAddressPage';

/** Routes that the client handles itself. Every other path must name a file. */
const CLIENT_ROUTES = /^\/(?:$|i\/|invite\/bot\/|g\/|pair(?:-mac)?(?:$|\/)|bots(?:$|\/))/i;

/** Text files without an extension. */
const LEGAL_FILES = ['/LICENSE', '/THIRD_PARTY_NOTICES'];

/**
 * Returns the file of the build that an address names. On Windows, `\` separates folders too, so
 * the path functions of the system must remove `..` before the path gets its `/` back.
 */
export function findFile(address: string, { extname, normalize, sep } = nodePath): string | null {
  let path: string;
  try {
    path = normalize(decodeURIComponent(address)).replaceAll(sep, '/');
  } catch {
    return null;
  }
  // Routes come first, because an invite code may contain a dot like a file name.
  if (CLIENT_ROUTES.test(path)) return '/index.html';
  const isHidden = path.split('/').some((part) => part.startsWith('.'));
  return (extname(path) !== '' && !isHidden) || LEGAL_FILES.includes(path) ? path : null;
}

/**
 * Serves the built client. Files with a hash in their name never change; browsers check all
 * others for changes. Apart from the client itself, only `frameAncestors` may show it in a frame.
 */
export function serveClient(folder: string, frameAncestors: string[]): Hono<ApiEnv> {
  return new Hono<ApiEnv>().get('*', async (c) => {
    const file = findFile(c.req.path);
    const response = await sendStaticFile(c, folder, file, {
      'cache-control': file?.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
      'content-security-policy': ["frame-ancestors 'self'", ...frameAncestors].join(' '),
    });
    const isPage = c.req.header('accept')?.includes('text/html');
    if (response.status !== 404 || !isPage) return response;
    return c.html(wrongAddressPage(readBrowserLanguage(c)), 404);
  });
}
