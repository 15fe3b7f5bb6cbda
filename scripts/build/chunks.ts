import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Rolldown } from 'vite';

type ChunkName = 'first-screen' | 'everyday' | 'message-parts';

/** For each file of the built page, the modules that load on demand and go into it. */
const lists: Record<ChunkName, string[]> = JSON.parse(
  readFileSync(new URL('./chunks.json', import.meta.url), 'utf8'),
);

/** A path that leads nowhere would quietly load its module later than meant. */
export const modulesOf = (root: string, name: ChunkName): string[] =>
  lists[name].map((path) => {
    const file = join(root, path);
    if (!existsSync(file)) throw new Error(`scripts/build/chunks.json: there is no ${path}`);
    return file;
  });

/**
 * Puts what is needed at the same time into one file: many small ones would be a sixth larger.
 * React changes seldom and keeps its own, which stays in the browser's cache.
 */
export function chunkGroups(root: string): Rolldown.CodeSplittingOptions {
  const first = ['\0virtual:texts/first-en', ...modulesOf(root, 'first-screen')];
  const everyday = modulesOf(root, 'everyday');
  const parts = modulesOf(root, 'message-parts');
  return {
    groups: [
      // The page's script stays apart, to tell when one of the other files is missing.
      { name: 'start', test: /vite[\\/]preload-helper/ },
      { name: 'react', test: /node_modules[\\/](react|react-dom|scheduler)[\\/]/ },
      { name: 'first-screen', test: (id) => first.includes(id) },
      { name: 'everyday', test: (id) => everyday.includes(id) },
      { name: 'message-parts', test: (id) => parts.includes(id) },
    ],
  };
}
