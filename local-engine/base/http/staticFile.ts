/*
 * Answers a request with a file from a folder: first the `.br` copy if the browser takes it, then
 * the plain file, then a 404 in plain text. A path of null or false skips both reads and goes
 * straight to the 404.
 */
import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { Context } from 'hono';

const contentTypes: Record<string, string> = {
  '': 'text/plain; charset=utf-8',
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
  '.ttf': 'font/ttf',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
};

/**
 * Every failed read counts as a missing file, also that of a folder. An empty file still gives a
 * Buffer, which is truthy, so it is sent with 200.
 */
const readOrNull = (path: string): Promise<Buffer | null> => readFile(path).catch(() => null);

/** Sends a file of the build, or its compressed copy if there is one and the browser accepts it. */
export async function sendStaticFile(
  c: Context,
  folder: string,
  path: string | null | false,
  headers: Record<string, string>,
): Promise<Response> {
  const acceptsBrotli = /\bbr\b/.test(c.req.header('accept-encoding') ?? '');
  const compressed = path && acceptsBrotli && (await readOrNull(join(folder, `${path}.br`)));
  const content = compressed || (path && (await readOrNull(join(folder, path))));
  if (!path || !content) return c.text('There is nothing at this address.', 404);
  // The type comes from the path without `.br`, so a compressed `app.js` is still sent as
  // JavaScript. The caller's headers come last and win over these.
  return c.body(new Uint8Array(content), 200, {
    'content-type': contentTypes[extname(path)] ?? 'application/octet-stream',
    vary: 'accept-encoding',
    ...(compressed && { 'content-encoding': 'br' }),
    ...headers,
  });
}
