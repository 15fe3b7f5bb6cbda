import { extname, normalize } from 'node:path';
import { Hono } from 'hono';
import type { ApiEnv } from '../../context';
import { sendStaticFile } from './staticFile';

/** Routes that the client handles itself. Every other path must name a file. */
const CLIENT_ROUTES = /^\/(?:$|i\/|invite\/bot\/|g\/|pair(?:-mac)?(?:$|\/)|bots(?:$|\/))/i;

/** Text files without an extension. */
const LEGAL_FILES = ['/LICENSE', '/THIRD_PARTY_NOTICES'];

function decodePath(path: string): string | null {
  try {
    return normalize(decodeURIComponent(path));
  } catch {
    return null;
  }
}

function findFile(path: string): string | null {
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
  return new Hono<ApiEnv>().get('*', (c) => {
    const path = decodePath(c.req.path);
    const file = path && findFile(path);
    return sendStaticFile(c, folder, file, {
      'cache-control': file?.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
      'content-security-policy': ["frame-ancestors 'self'", ...frameAncestors].join(' '),
    });
  });
}
