import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Rolldown } from 'vite';

type ChunkName = 'first-screen' | 'everyday' | 'chosen-faces' | 'message-parts';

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

/** What others need comes first: a file only asks for those before it. */
const areas = [
  'i18n',
  'engine',
  'shell',
  'content',
  'bots',
  'connectors',
  'models',
  'account',
  'computers',
  'screen',
  'composer',
  'chat',
  'settings',
  'migration',
  'sharing',
  'tma',
];

/** Icons are too small to come alone, and grammars do so by themselves. */
const isLibrary = (id: string): boolean =>
  /[\\/]node_modules[\\/](?!lucide-react|@?shiki)|virtual:notices/.test(id);

/**
 * Puts what is needed at the same time into one file: many small ones would be a sixth larger.
 * React changes seldom and keeps its own, which stays in the browser's cache.
 */
export function chunkGroups(root: string): Rolldown.CodeSplittingOptions {
  const first = ['\0virtual:texts/first-en', ...modulesOf(root, 'first-screen')];
  const everyday = modulesOf(root, 'everyday');
  const faces = modulesOf(root, 'chosen-faces');
  const parts = modulesOf(root, 'message-parts');
  return {
    groups: [
      // The page's script stays apart, to tell when one of the other files is missing.
      { name: 'start', test: /vite[\\/]preload-helper/ },
      { name: 'react', test: /node_modules[\\/](react|react-dom|scheduler)[\\/]/ },
      { name: 'first-screen', test: (id) => first.includes(id) },
      // Bots wear them from the first paint on where somebody chose them.
      { name: 'chosen-faces', test: (id) => faces.includes(id) },
      { name: 'everyday', test: (id) => everyday.includes(id) },
      { name: 'message-parts', test: (id) => parts.includes(id) },
      // Whoever opens a small window waits for no large library of another one.
      { name: 'libraries', test: isLibrary, entriesAware: true },
      // Offline use stores all files, and each costs a request: one for each area is enough. The
      // theme comes with the page itself.
      ...areas.map((area) => ({
        name: area,
        test: (id: string) => id.includes(`/src/${area}/`) && !id.includes('/shell/theme/'),
      })),
    ],
  };
}
