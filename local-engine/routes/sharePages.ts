import { type Context, Hono } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { detectSandboxLibs } from '../../src/engine/sandbox/libraries';
import { readBrowserLanguage } from '../base/http/htmlPage';
import type { ApiEnv, Engine } from '../context';
import { createAppDocument } from '../sandbox/createAppDocument';
import { createAppPolicy } from '../sandbox/policy';
import { checkPin, findActiveShare, type ShareRow } from '../workspaces/files/shares';
import { appPage, closedPage, pinPage } from './sharePageHtml';

const pagePolicy =
  "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; base-uri 'none'; frame-ancestors 'none'";

/** Revoked and expired pages must close at once, so they are never cached. */
const headers = {
  'cache-control': 'no-store',
  'cross-origin-resource-policy': 'same-origin',
  'referrer-policy': 'no-referrer',
  'x-content-type-options': 'nosniff',
  'x-robots-tag': 'noindex, nofollow',
};

function showApp(c: Context, { title, html, brandMode }: ShareRow) {
  const app = createAppDocument({ html, libs: detectSandboxLibs(html) }, 'shared', '');
  return c.html(appPage(readBrowserLanguage(c), { title, app, brandMode }), 200, {
    ...headers,
    // A source with `http:` also allows `https:`, which a proxy in front of the engine may use.
    'content-security-policy': `${createAppPolicy(`http://${c.req.header('host')}`)}; frame-ancestors 'none'; sandbox allow-scripts`,
    'connection-allowlist': '(response-origin)',
  });
}

/** Serves published pages to everybody who has the link. */
export function sharePages(engine: Engine): Hono<ApiEnv> {
  const showPage = (c: Context, page: string, status: 200 | 403 | 404 | 429) =>
    c.html(page, status, { ...headers, 'content-security-policy': pagePolicy });
  // The response is the same for revoked, expired and unknown links.
  const showClosed = (c: Context) => showPage(c, closedPage(readBrowserLanguage(c)), 404);

  return new Hono<ApiEnv>()
    .get('/:id', (c) => {
      const share = findActiveShare(engine, c.req.param('id'));
      if (!share) return showClosed(c);
      if (share.pinHash === null) return showApp(c, share);
      return showPage(c, pinPage(readBrowserLanguage(c), share.brandMode), 200);
    })
    .post('/:id', bodyLimit({ maxSize: 1024 }), async (c) => {
      const share = findActiveShare(engine, c.req.param('id'));
      if (!share) return showClosed(c);
      if (share.pinHash === null) return showApp(c, share);
      const { pin } = await c.req.parseBody();
      const result = await checkPin(engine, share, typeof pin === 'string' ? pin.trim() : '');
      // The link may have been revoked during the PIN check.
      const current = findActiveShare(engine, share.id);
      if (!current) return showClosed(c);
      if (result === 'right') return showApp(c, current);
      const page = pinPage(readBrowserLanguage(c), share.brandMode, result);
      return showPage(c, page, result === 'tired' ? 429 : 403);
    });
}
