import { createHash } from 'node:crypto';
import type { Plugin } from 'vite';

const rules = (scripts: string[], sandbox: string) => [
  "default-src 'self'",
  `script-src 'self' ${scripts.join(' ')}`,
  // Formulas and diagrams carry their measures in style attributes.
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "media-src 'self' data: blob:",
  "font-src 'self' data:",
  // On this computer the bridge app says how it is, and another program may wait for the code of
  // Telegram; voice agents speak with the page itself.
  `connect-src 'self' ${sandbox} http://127.0.0.1:47891 http://127.0.0.1:18942 wss://generativelanguage.googleapis.com wss://api.elevenlabs.io`,
  "worker-src 'self' blob:",
  `frame-src 'self' blob: ${sandbox}`,
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'self'",
];

/** Gives the built page its content security policy, with the hash of each inline script. */
export function pagePolicy(): Plugin {
  /** Where live apps run that do not share the name of the client. */
  let sandbox = 'http://sandbox.localhost:*';
  return {
    name: 'tolva-page-policy',
    apply: 'build',
    configResolved({ env }) {
      sandbox = env.VITE_SANDBOX_ORIGIN || sandbox;
    },
    transformIndexHtml: {
      order: 'post',
      handler(html) {
        const charset = /<meta charset="[^"]*"\s*\/?>/i;
        const head = html.search(charset);
        if (head < 0) throw new Error('The page has no character set to put its policy behind.');
        const inline = [...html.slice(head).matchAll(/<script>([\s\S]*?)<\/script>/g)];
        const hashes = inline.map(
          ([, code]) =>
            `'sha256-${createHash('sha256')
              .update(code ?? '')
              .digest('base64')}'`,
        );
        const policy = rules(hashes, sandbox).join('; ');
        return html.replace(
          charset,
          (found) =>
            `${found}\n    <meta http-equiv="Content-Security-Policy" content="${policy}" />`,
        );
      },
    },
  };
}
