// Builds the product into a staging folder while a running copy serves the old files, and then
// replaces them.
import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { dirname, extname, join, sep } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import { root, run } from '../setup.mjs';

const dist = join(root, 'dist');
/** The process id is part of the name, because two builds can run at once. */
const stagingFolder = join(dist, `next-${process.pid}`);
const releasesFile = join(dist, 'releases.json');
/**
 * How many releases keep their files. A page that stays open during an update can then still load
 * the dialogs of its own release.
 */
const KEPT_RELEASES = 5;

/** The paths contain `/` on every system, as the addresses of the files do. */
const listFiles = (folder, recursive = true) =>
  readdirSync(folder, { recursive, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath ?? entry.path, entry.name).slice(folder.length + 1))
    .map((path) => path.replaceAll(sep, '/'))
    .sort();

function hashFiles(folder, paths, extra = '') {
  const hash = createHash('sha256').update(extra);
  for (const path of paths) hash.update(`${path}\0`).update(readFileSync(join(folder, path)));
  return hash.digest('hex').slice(0, 16);
}

/** The variables that a deployment sets for its client. */
const buildSettings = () =>
  Object.entries(process.env)
    .filter(([name]) => name.startsWith('VITE_'))
    .sort(([a], [b]) => (a < b ? -1 : 1));

function hashSources() {
  const folders = ['src', 'local-engine', 'public', 'scripts/build'];
  const inside = folders.flatMap((folder) =>
    listFiles(join(root, folder)).map((path) => `${folder}/${path}`),
  );
  const beside = listFiles(root, false).filter((path) => /\.(json|html|ts)$/.test(path));
  return hashFiles(
    root,
    [...inside, ...beside].filter((path) => !/\.test\.tsx?$/.test(path)),
    JSON.stringify(buildSettings()),
  );
}

const compress = promisify(brotliCompress);
const isText = (path) => /^\.(js|mjs|css|html|json|svg|webmanifest|txt|ttf)$/.test(extname(path));

/**
 * Stores a Brotli-compressed copy beside each text file, so that the server need not compress for
 * each request.
 */
async function compressFiles(folder) {
  await Promise.all(
    listFiles(folder)
      .filter(isText)
      .map(async (path) => {
        // A file with a hash in its name was already compressed for an earlier release.
        const known = join(dist, folder.slice(stagingFolder.length), `${path}.br`);
        if (path.startsWith('assets/') && existsSync(known)) return;
        const text = await readFile(join(folder, path));
        if (text.length < 1000) return;
        const params = { [constants.BROTLI_PARAM_SIZE_HINT]: text.length };
        const small = await compress(text, { params });
        if (small.length < text.length) await writeFile(join(folder, `${path}.br`), small);
      }),
  );
}

/** The page is replaced last, so that it never refers to a file that does not exist yet. */
const getPublishOrder = (path) =>
  ['index.html.br', 'index.html', 'sw.js.br', 'sw.js'].indexOf(path);

function publishFiles(part) {
  const from = join(stagingFolder, part);
  const files = listFiles(from).sort((a, b) => getPublishOrder(a) - getPublishOrder(b));
  for (const path of files) {
    const target = join(dist, part, path);
    mkdirSync(dirname(target), { recursive: true });
    renameSync(join(from, path), target);
  }
  return files;
}

function readReleases() {
  try {
    return JSON.parse(readFileSync(releasesFile, 'utf8'));
  } catch {
    return { built: null, releases: [] };
  }
}

/** Builds the whole product, unless nothing has changed since the last build. */
export async function buildAll() {
  const sourceHash = hashSources();
  const { built: previousHash, releases } = readReleases();
  if (sourceHash === previousHash) return;
  console.log('Building …');

  process.on('exit', () => rmSync(stagingFolder, { recursive: true, force: true }));
  const vite = join(root, 'node_modules', 'vite', 'bin', 'vite.js');
  const build = (part, config, env) => {
    const options = ['--outDir', join(stagingFolder, part), '--logLevel', 'warn', '--bypass-lock'];
    run(process.execPath, [vite, 'build', '-c', config, ...options], {
      env: { ...process.env, ...env },
    });
  };
  build('client', 'vite.config.ts');
  build('client', 'vite.phone.config.ts');
  // The hash of the client is part of the service worker, so that browsers install a new worker
  // for each new client.
  const client = join(stagingFolder, 'client');
  build('client', 'vite.sw.config.ts', { VITE_RELEASE: hashFiles(client, listFiles(client)) });
  build('engine', 'vite.engine.config.ts');
  build('sandbox', 'local-engine/sandbox/vite.config.ts');
  for (const part of ['client', 'sandbox']) await compressFiles(join(stagingFolder, part));

  for (const part of ['sandbox', 'engine']) publishFiles(part);
  const files = publishFiles('client').filter((path) => path.startsWith('assets/'));

  const kept = [files.filter((path) => !path.endsWith('.br')), ...releases].slice(0, KEPT_RELEASES);
  const known = new Set(kept.flat());
  for (const path of listFiles(join(dist, 'client', 'assets')).map((name) => `assets/${name}`)) {
    if (!known.has(path.replace(/\.br$/, ''))) rmSync(join(dist, 'client', path));
  }
  writeFileSync(releasesFile, JSON.stringify({ built: sourceHash, releases: kept }));
}
