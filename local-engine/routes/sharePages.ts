import { type Context, Hono } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { detectSandboxLibs } from '../../src/engine/sandbox/libraries';
import type { ApiEnv, Engine } from '../context';
import { findOpenShare, type ShareRow, tryPin } from '../homes/files/shares';
import { appDocument } from '../sandbox/appDocument';
import { appPolicy } from '../sandbox/policy';
import { appPage, closedPage, type Language, pinPage } from './sharePageHtml';

const ownPolicy =
  "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; base-uri 'none'; frame-ancestors 'none'";

/** Revoked and expired pages close at once, so nothing may keep a copy. */
const headers = {
  'cache-control': 'no-store',
  'cross-origin-resource-policy': 'same-origin',
  'referrer-policy': 'no-referrer',
  'x-content-type-options': 'nosniff',
  'x-robots-tag': 'noindex, nofollow',
};

const languageOf = (c: Context): Language =>
  /^\s*ru\b/i.test(c.req.header('accept-language') ?? '') ? 'ru' : 'en';

function showApp(c: Context, { title, html, brandMode }: ShareRow) {
  const app = appDocument({ html, libs: detectSandboxLibs(html) }, 'shared', '');
  return c.html(appPage(languageOf(c), { title, app, brandMode }), 200, {
    ...headers,
    // A source with http also covers https, which a proxy before the engine may speak.
    'content-security-policy': `${appPolicy(`http://${c.req.header('host')}`)}; frame-ancestors 'none'; sandbox allow-scripts`,
    'connection-allowlist': '(response-origin)',
  });
}

/** What published links open, for anybody who has them. */
export function sharePages(engine: Engine): Hono<ApiEnv> {
  const showOwn = (c: Context, page: string, status: 200 | 403 | 404 | 429) =>
    c.html(page, status, { ...headers, 'content-security-policy': ownPolicy });
  // The same answer whether a link was revoked, has expired or never existed.
  const showClosed = (c: Context) => showOwn(c, closedPage(languageOf(c)), 404);

  return new Hono<ApiEnv>()
    .get('/:id', (c) => {
      const share = findOpenShare(engine, c.req.param('id'));
      if (!share) return showClosed(c);
      if (share.pinHash === null) return showApp(c, share);
      return showOwn(c, pinPage(languageOf(c), share.brandMode), 200);
    })
    .post('/:id', bodyLimit({ maxSize: 1024 }), async (c) => {
      const share = findOpenShare(engine, c.req.param('id'));
      if (!share) return showClosed(c);
      if (share.pinHash === null) return showApp(c, share);
      const { pin } = await c.req.parseBody();
      const result = await tryPin(engine, share, typeof pin === 'string' ? pin.trim() : '');
      // It may have been revoked while the PIN was checked.
      const open = findOpenShare(engine, share.id);
      if (!open) return showClosed(c);
      if (result === 'right') return showApp(c, open);
      const page = pinPage(languageOf(c), share.brandMode, result);
      return showOwn(c, page, result === 'tired' ? 429 : 403);
    });
}
