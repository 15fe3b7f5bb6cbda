import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { adaptPageForPhone } from '../scripts/build/adaptPageForPhone.mjs';
import { adaptSandboxForPhone } from '../scripts/build/adaptSandboxForPhone.mjs';
import { test as base } from './engine';
import { SimulatedPhone } from './simulatedPhone';

/** The origin of the app's own files: a public name without a server. */
export const PHONE_ORIGIN = 'https://phone.tolva.example';

const contentTypes: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
};

async function readPhoneFile(path: string) {
  const file = path === '/' ? '/index.html' : path;
  const folder = /^\/(canvas\.|v1\/)/.test(path) ? 'dist/sandbox' : 'dist/client';
  const content = await readFile(join(folder, file));
  // The test engine has no certificate, so the page's policy must allow HTTP.
  const allowHttp = (html: string) => html.replace(' https: ', ' https: http://127.0.0.1:* ');
  const transforms: Record<string, (text: string) => string> = {
    '/index.html': (html) => allowHttp(adaptPageForPhone(html)),
    '/v1/canvas.js': adaptSandboxForPhone,
  };
  const body = transforms[file]?.(String(content)) ?? content;
  const contentType = contentTypes[extname(file)] ?? 'application/octet-stream';
  // Without this header, Playwright allows every origin to read the app's files.
  return { body, contentType, headers: { 'access-control-allow-origin': PHONE_ORIGIN } };
}

export const test = base.extend<{ phoneFiles: string; phone: SimulatedPhone }>({
  phoneFiles: async ({ context }, use) => {
    await context.route(`${PHONE_ORIGIN}/**`, async (route) => {
      const { pathname } = new URL(route.request().url());
      await route.fulfill(await readPhoneFile(pathname).catch(() => ({ status: 404 })));
    });
    await use(PHONE_ORIGIN);
  },
  engineEnv: { TOLVA_SIGN_IN: '1', TOLVA_PACE: 'fast', TOLVA_PHONE_PAGES: PHONE_ORIGIN },
  userAgent: 'Mozilla/5.0 (Linux; Android 16) AppleWebKit/537.36 Chrome/140 Mobile Safari/537.36',
  // A page with a public origin needs this permission to reach the engine on this computer.
  permissions: ['local-network-access'],
  phone: async ({ context, engine }, use) => {
    const phone = new SimulatedPhone(engine);
    await phone.attach(context);
    await use(phone);
  },
});
