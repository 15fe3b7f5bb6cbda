import { readFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join } from 'node:path';
import { phonePage } from '../scripts/build/phonePage.mjs';
import { test as base } from './engine';
import { Phone } from './simulatedPhone';

const types: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
};

/** The app's own files, at an origin that is not the engine's. */
function servePhoneFiles(): Promise<Server> {
  const server = createServer(async (request, response) => {
    const [path = '/'] = (request.url ?? '/').split('?');
    const file = path === '/' ? '/index.html' : path;
    try {
      const content = await readFile(join('dist/client', file));
      response.setHeader('content-type', types[extname(file)] ?? 'application/octet-stream');
      // The engine of a journey has no certificate.
      const here = (html: string) => html.replace(' https: ', ' https: http://127.0.0.1:* ');
      response.end(file === '/index.html' ? here(phonePage(String(content))) : content);
    } catch {
      response.writeHead(404).end();
    }
  });
  return new Promise((resolve) => server.listen(0, '127.0.0.1', () => resolve(server)));
}

export const test = base.extend<{ phoneFiles: string; phone: Phone }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads the names of this pattern
  phoneFiles: async ({}, use) => {
    const server = await servePhoneFiles();
    await use(`http://tolva-phone.localhost:${(server.address() as AddressInfo).port}`);
    server.closeAllConnections();
    server.close();
  },
  engineEnv: async ({ phoneFiles }, use) =>
    use({ TOLVA_SIGN_IN: '1', TOLVA_PACE: 'fast', TOLVA_PHONE_PAGES: phoneFiles }),
  phone: async ({ context, engine }, use) => {
    const phone = new Phone(engine);
    await phone.plugInto(context);
    await use(phone);
  },
});
