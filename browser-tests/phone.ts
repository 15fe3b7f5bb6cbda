import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { phonePage } from '../scripts/build/phonePage.mjs';
import { phoneSandbox } from '../scripts/build/phoneSandbox.mjs';
import { test as base } from './engine';
import { Phone } from './simulatedPhone';

/** Where the app shows its own files: a public name that no server has. */
export const PHONE_PAGE = 'https://phone.tolva.example';

const types: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
};

async function readPhoneFile(path: string) {
  const file = path === '/' ? '/index.html' : path;
  const folder = /^\/(canvas\.|v1\/)/.test(path) ? 'dist/sandbox' : 'dist/client';
  const content = await readFile(join(folder, file));
  // The engine of a journey has no certificate.
  const here = (html: string) => html.replace(' https: ', ' https: http://127.0.0.1:* ');
  const changes: Record<string, (text: string) => string> = {
    '/index.html': (html) => here(phonePage(html)),
    '/v1/canvas.js': phoneSandbox,
  };
  const body = changes[file]?.(String(content)) ?? content;
  const contentType = types[extname(file)] ?? 'application/octet-stream';
  // Otherwise the runner lets every page read the files of the app.
  return { body, contentType, headers: { 'access-control-allow-origin': PHONE_PAGE } };
}

export const test = base.extend<{ phoneFiles: string; phone: Phone }>({
  phoneFiles: async ({ context }, use) => {
    await context.route(`${PHONE_PAGE}/**`, async (route) => {
      const { pathname } = new URL(route.request().url());
      await route.fulfill(await readPhoneFile(pathname).catch(() => ({ status: 404 })));
    });
    await use(PHONE_PAGE);
  },
  engineEnv: { TOLVA_SIGN_IN: '1', TOLVA_PACE: 'fast', TOLVA_PHONE_PAGES: PHONE_PAGE },
  userAgent: 'Mozilla/5.0 (Linux; Android 16) AppleWebKit/537.36 Chrome/140 Mobile Safari/537.36',
  // The page stands outside, and the engine on this computer.
  permissions: ['local-network-access'],
  phone: async ({ context, engine }, use) => {
    const phone = new Phone(engine);
    await phone.plugInto(context);
    await use(phone);
  },
});
