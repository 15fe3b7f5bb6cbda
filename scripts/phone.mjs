// Copies the built client into the web folder of the phone app: `npm run phone -- <folder>`.
import { createHash } from 'node:crypto';
import { cpSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { adaptPageForPhone } from './build/adaptPageForPhone.mjs';
import { adaptSandboxForPhone } from './build/adaptSandboxForPhone.mjs';
import { root } from './setup.mjs';

const [folder] = process.argv.slice(2);
if (!folder) throw new Error('Usage: npm run phone -- <web folder of the phone app>');
const client = join(root, 'dist', 'client');
// Leaves out the compressed copies, which the app cannot read. Includes the files of live apps,
// because the app loads nothing over plain HTTP.
for (const part of [client, join(root, 'dist', 'sandbox')]) {
  // Both builds land in the same folder, so a file of the sandbox replaces one of the client with
  // the same path.
  cpSync(part, folder, { recursive: true, filter: (path) => !path.endsWith('.br') });
}
/**
 * Adapts the copy and leaves `dist` as it was built. As the file has just been copied again, a
 * second run does not adapt it twice.
 */
const canvas = join(folder, 'v1', 'canvas.js');
writeFileSync(canvas, adaptSandboxForPhone(readFileSync(canvas, 'utf8')));

const page = adaptPageForPhone(readFileSync(join(client, 'index.html'), 'utf8'));
writeFileSync(join(folder, 'index.html'), page);

/**
 * The leading slash stays outside the group: `/assets/main.js` gives `assets/main.js`, which can
 * be joined to the client folder and stored as a relative path. Without a match, `entryJs` is
 * undefined and the next line stops the script.
 */
const [, entryJs] = /<script type="module"[^>]* src="\/(assets\/[^"]+)"/.exec(page) ?? [];
if (!entryJs) throw new Error('dist/client/index.html has no entry script.');
const { dependencies } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
const hashSha256 = (content) => createHash('sha256').update(content).digest('hex');
const readCloudOrigin = (name) => (process.env[name] ? `https://${process.env[name]}` : null);
const defaultCloudOrigin = readCloudOrigin('VITE_TOLVA_CLOUD_HOST');
/**
 * The hash of the page is taken from the adapted text, exactly as written to the app's folder.
 * Changing the page after this point would make the hash wrong.
 */
const version = {
  distChannel: 'direct',
  TOLVA_DIST_CHANNEL: 'direct',
  appId: 'app.tolva.mobile',
  appName: 'Tolva',
  milestone: 'M1',
  spec: 'TOLVA-MOBILE-001 v1.1',
  decisionRef: 'mobile shell 1',
  syncedAt: new Date().toISOString(),
  sourceDistDir: client,
  defaultLanguage: 'en',
  supportedLanguages: ['en', 'ru'],
  cleartextPermitted: false,
  allowMixedContent: false,
  defaultCloudOrigin,
  fallbackCloudOrigin: readCloudOrigin('VITE_TOLVA_CLOUD_FALLBACK_HOST'),
  canonicalCloudOrigin: defaultCloudOrigin,
  entryJs,
  entryJsSha256: hashSha256(readFileSync(join(client, entryJs))),
  indexHtmlSha256: hashSha256(page),
  legalFiles: ['LICENSE', 'THIRD_PARTY_NOTICES'],
  thirdPartyFilesCount: Object.keys(dependencies).length,
};
// Writing a file does not create its folder, so `mobile-bridge` must already exist.
writeFileSync(
  join(folder, 'mobile-bridge', 'shell-version.json'),
  `${JSON.stringify(version, null, 2)}\n`,
);
