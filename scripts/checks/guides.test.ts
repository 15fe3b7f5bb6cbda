import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

const root = join(import.meta.dirname, '..', '..');
const guides = [
  'README.md',
  ...readdirSync(join(root, 'docs'))
    .filter((name) => name.endsWith('.md'))
    .map((name) => `docs/${name}`),
];
const folders = ['src', 'local-engine', 'browser-tests', 'scripts', 'public', 'docs'];

/** All files and folders, with a slash at both ends, so that a part of a path can be found. */
const paths = [
  ...readdirSync(root),
  ...folders.flatMap((folder) => [
    folder,
    ...readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((path) =>
      join(folder, path),
    ),
  ]),
].map((path) => `/${path.replaceAll('\\', '/')}/`);

/** Returns the names of source files and the paths of folders that a guide mentions. */
const findPaths = (guide: string): string[] =>
  [...readFileSync(join(root, guide), 'utf8').matchAll(/`([\w./-]+)`/g)]
    .map(([, text = '']) => text)
    .filter((text) => /\.(tsx?|mjs|css)$/.test(text) || /^(src|local-engine|scripts)\//.test(text));

test.each(guides)('%s names only files and folders that exist', (guide) => {
  const missing = findPaths(guide).filter(
    (path) => !paths.some((known) => known.endsWith(`/${path.replace(/\/$/, '')}/`)),
  );
  expect(missing).toEqual([]);
});
