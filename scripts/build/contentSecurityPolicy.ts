import { createHash } from 'node:crypto';
import type { Plugin } from 'vite';

/**
 * The origin of live apps, which must not share the client's host name. Where a browser does not
 * resolve it, the engine serves them under the other name of its computer. Only their own files are
 * allowed there, because any program may listen on the other ports.
 */
const localSandbox = {
  connections: 'http://sandbox.localhost:* http://localhost:*/v1/ http://127.0.0.1:*/v1/',
  frames: [
    'http://sandbox.localhost:*',
    ...['localhost', '127.0.0.1'].flatMap((name) =>
      ['v2', 'v3'].map((version) => `http://${name}:*/canvas.${version}.html`),
    ),
  ].join(' '),
};

const createDirectives = (scripts: string[], sandbox: typeof localSandbox) => [
  "default-src 'self'",
  `script-src 'self' ${scripts.join(' ')}`,
  // Formulas and diagrams set their sizes in style attributes.
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "media-src 'self' data: blob:",
  "font-src 'self' data:",
  // The two local ports belong to programs on the user's computer: the bridge app for Macs, and a
  // helper that receives codes for pairing with Telegram. The `wss:` addresses are the services
  // for voice calls.
  `connect-src 'self' ${sandbox.connections} http://127.0.0.1:47891 http://127.0.0.1:18942 wss://generativelanguage.googleapis.com wss://api.elevenlabs.io`,
  "worker-src 'self' blob:",
  `frame-src 'self' blob: ${sandbox.frames}`,
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'self'",
];

/** Adds a content security policy to the built page, with the hash of each inline script. */
export function contentSecurityPolicy(): Plugin {
  let sandbox = localSandbox;
  return {
    name: 'tolva-content-security-policy',
    apply: 'build',
    configResolved({ env }) {
      const origin = env.VITE_SANDBOX_ORIGIN;
      if (origin) sandbox = { connections: origin, frames: origin };
    },
    transformIndexHtml: {
      order: 'post',
      handler(html) {
        const charset = /<meta charset="[^"]*"\s*\/?>/i;
        const head = html.search(charset);
        if (head < 0)
          throw new Error('The page has no <meta charset>. The policy is inserted after it.');
        const inline = [...html.slice(head).matchAll(/<script>([\s\S]*?)<\/script>/g)];
        const hashes = inline.map(
          ([, code]) =>
            `'sha256-${createHash('sha256')
              .update(code ?? '')
              .digest('base64')}'`,
        );
        const policy = createDirectives(hashes, sandbox).join('; ');
        return html.replace(
          charset,
          (found) =>
            `${found}\n    <meta http-equiv="Content-Security-Policy" content="${policy}" />`,
        );
      },
    },
  };
}
