// Builds the product beside the files that a running copy serves, then puts the new ones in place.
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
import { dirname, extname, join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import { root, run } from '../setup.mjs';

const dist = join(root, 'dist');
/** Of this process alone: two may build at once. */
const next = join(dist, `next-${process.pid}`);
const mark = join(dist, 'releases.json');
/** An open page finds the windows that it has not loaded yet for as many releases. */
const keptReleases = 5;

const listFiles = (folder, recursive = true) =>
  readdirSync(folder, { recursive, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath ?? entry.path, entry.name).slice(folder.length + 1))
    .sort();

function hashFiles(folder, paths, beside = '') {
  const hash = createHash('sha256').update(beside);
  for (const path of paths) hash.update(`${path}\0`).update(readFileSync(join(folder, path)));
  return hash.digest('hex').slice(0, 16);
}

/** The addresses that a deployment sets for its client. */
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

/** Stores a smaller copy beside each text: browsers ask for it, and none is made while they wait. */
async function compressFiles(folder) {
  await Promise.all(
    listFiles(folder)
      .filter(isText)
      .map(async (path) => {
        // A file with a hash in its name was compressed with an earlier release.
        const known = join(dist, folder.slice(next.length), `${path}.br`);
        if (path.startsWith('assets/') && existsSync(known)) return;
        const text = await readFile(join(folder, path));
        if (text.length < 1000) return;
        const params = { [constants.BROTLI_PARAM_SIZE_HINT]: text.length };
        const small = await compress(text, { params });
        if (small.length < text.length) await writeFile(join(folder, `${path}.br`), small);
      }),
  );
}

/** The page comes last, so that it never names a file that is not there yet. */
const order = (path) => ['index.html.br', 'index.html', 'sw.js.br', 'sw.js'].indexOf(path);

function putInPlace(part) {
  const from = join(next, part);
  const files = listFiles(from).sort((a, b) => order(a) - order(b));
  for (const path of files) {
    const target = join(dist, part, path);
    mkdirSync(dirname(target), { recursive: true });
    renameSync(join(from, path), target);
  }
  return files;
}

function readReleases() {
  try {
    return JSON.parse(readFileSync(mark, 'utf8'));
  } catch {
    return { built: null, releases: [] };
  }
}

/** Builds everything, unless nothing has changed since the last time. */
export async function buildAll() {
  const built = hashSources();
  const { built: before, releases } = readReleases();
  if (built === before) return;
  console.log('Building …');

  process.on('exit', () => rmSync(next, { recursive: true, force: true }));
  const vite = join(root, 'node_modules', 'vite', 'bin', 'vite.js');
  const build = (part, config, env) => {
    const options = ['--outDir', join(next, part), '--logLevel', 'warn', '--bypass-lock'];
    run(process.execPath, [vite, 'build', '-c', config, ...options], {
      env: { ...process.env, ...env },
    });
  };
  build('client', 'vite.config.ts');
  build('client', 'vite.phone.config.ts');
  // The worker follows its release by itself: another client makes it another worker.
  const client = join(next, 'client');
  build('client', 'vite.sw.config.ts', { VITE_RELEASE: hashFiles(client, listFiles(client)) });
  build('engine', 'vite.engine.config.ts');
  build('sandbox', 'local-engine/sandbox/vite.config.ts');
  for (const part of ['client', 'sandbox']) await compressFiles(join(next, part));

  for (const part of ['sandbox', 'engine']) putInPlace(part);
  const files = putInPlace('client').filter((path) => path.startsWith('assets/'));

  const kept = [files.filter((path) => !path.endsWith('.br')), ...releases].slice(0, keptReleases);
  const known = new Set(kept.flat());
  for (const path of listFiles(join(dist, 'client', 'assets')).map((name) => `assets/${name}`)) {
    if (!known.has(path.replace(/\.br$/, ''))) rmSync(join(dist, 'client', path));
  }
  writeFileSync(mark, JSON.stringify({ built, releases: kept }));
}
