import { extname, normalize } from 'node:path';
import { Hono } from 'hono';
import type { ApiEnv } from '../../context';
import { sendBuiltFile } from './builtFile';

/** Addresses that the client itself reads; all others must be files. */
const PAGE = /^\/(?:$|i\/|invite\/bot\/|g\/|pair(?:-mac)?(?:$|\/)|bots(?:$|\/))/i;

/** Texts that are known by their bare names. */
const LEGAL = ['/LICENSE', '/THIRD_PARTY_NOTICES'];

function readPath(path: string): string | null {
  try {
    return normalize(decodeURIComponent(path));
  } catch {
    return null;
  }
}

function findFile(path: string): string | null {
  // First, since the code of an invite may hold a full stop like the name of a file.
  if (PAGE.test(path)) return '/index.html';
  const isHidden = path.split('/').some((part) => part.startsWith('.'));
  return (extname(path) !== '' && !isHidden) || LEGAL.includes(path) ? path : null;
}

/** The built client. Files with a hash in their name never change; all others are asked for anew.
 * Besides itself only `framers` may frame it. */
export function clientPages(folder: string, framers: string[]): Hono<ApiEnv> {
  return new Hono<ApiEnv>().get('*', (c) => {
    const path = readPath(c.req.path);
    const file = path && findFile(path);
    return sendBuiltFile(c, folder, file, {
      'cache-control': file?.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
      'content-security-policy': ["frame-ancestors 'self'", ...framers].join(' '),
    });
  });
}
