/*
 * Serves the built client from one folder through a single catch-all GET route. A request path is
 * decoded and normalized, then taken either as a file or as a page that the client shows itself.
 * Both end in the same read, and whatever finds no content gets a 404.
 */
import { readFile } from 'node:fs/promises';
import { extname, join, normalize } from 'node:path';
import { Hono } from 'hono';
import type { ApiEnv } from '../context';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
};

/** Addresses that the client itself reads; all others must be files. */
const PAGE = /^\/($|i\/|invite\/bot\/|bots|g\/|pair)/;

/**
 * Turns any failed read into null, so a missing file ends in the 404 below instead of an
 * exception.
 */
const readOrNull = (path: string): Promise<Buffer | null> => readFile(path).catch(() => null);

/** The built client. Files with a hash in their name never change; all others are asked for anew. */
export function clientPages(folder: string): Hono<ApiEnv> {
  return new Hono<ApiEnv>().get('*', async (c) => {
    const path = normalize(decodeURIComponent(c.req.path));
    const isHidden = path.split('/').some((part) => part.startsWith('.'));
    const isFile = extname(path) !== '' && !isHidden;
    // For example, /bots/7 has no extension and matches PAGE, so it gets index.html, while /other
    // matches nothing and gets a 404.
    const file = isFile ? path : PAGE.test(path) ? '/index.html' : null;
    const content = file && (await readOrNull(join(folder, file)));
    if (!content) return c.text('There is nothing at this address.', 404);
    return c.body(new Uint8Array(content), 200, {
      'content-type': TYPES[extname(file)] ?? 'application/octet-stream',
      'cache-control': file.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
      'content-security-policy': "frame-ancestors 'self'",
    });
  });
}
