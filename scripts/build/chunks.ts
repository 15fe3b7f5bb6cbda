import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { normalizePath, type Rolldown } from 'vite';

type ChunkName = 'first-screen' | 'everyday' | 'chosen-faces' | 'message-parts';

/** For each named file of the build, the lazily loaded modules that it contains. */
const chunkModules: Record<ChunkName, string[]> = JSON.parse(
  readFileSync(new URL('./chunks.json', import.meta.url), 'utf8'),
);

/**
 * Returns the modules' ids, in which Vite writes `/` on every system. Throws if a path does not
 * exist. Otherwise its module would silently load later than intended.
 */
export const getChunkModules = (root: string, name: ChunkName): string[] =>
  chunkModules[name].map((path) => {
    const file = join(root, path);
    if (!existsSync(file))
      throw new Error(`scripts/build/chunks.json lists a file that does not exist: ${path}`);
    return normalizePath(file);
  });

/**
 * The order matters: areas that others need come first, so that a file imports only earlier ones.
 */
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

/**
 * Whether a module belongs to a library that may get a file of its own. Icons are too small for
 * that, and each syntax grammar already has its own file.
 */
const isLibrary = (id: string): boolean =>
  /[\\/]node_modules[\\/](?!lucide-react|@?shiki)|virtual:notices/.test(id);

/**
 * Groups modules that are needed at the same time into one file, because many small files would
 * be a sixth larger in total. React seldom changes, so it gets its own file, which stays in the
 * browser's cache.
 */
export function createChunkGroups(root: string): Rolldown.CodeSplittingOptions {
  const firstScreen = ['\0virtual:texts/first-en', ...getChunkModules(root, 'first-screen')];
  const everyday = getChunkModules(root, 'everyday');
  const faces = getChunkModules(root, 'chosen-faces');
  const parts = getChunkModules(root, 'message-parts');
  return {
    groups: [
      // Vite's preload helper has its own file, so that it can report when one of the other files
      // is missing.
      { name: 'start', test: /vite[\\/]preload-helper/ },
      { name: 'react', test: /node_modules[\\/](react|react-dom|scheduler)[\\/]/ },
      { name: 'first-screen', test: (id) => firstScreen.includes(id) },
      // Faces that a user has chosen for bots are visible from the first paint on.
      { name: 'chosen-faces', test: (id) => faces.includes(id) },
      { name: 'everyday', test: (id) => everyday.includes(id) },
      { name: 'message-parts', test: (id) => parts.includes(id) },
      // Opening a small window must not load a large library that only another window needs.
      { name: 'libraries', test: isLibrary, entriesAware: true },
      // The service worker caches all files for offline use with one request each, so each area
      // gets one file. The theme is part of the page itself.
      ...areas.map((area) => ({
        name: area,
        test: (id: string) => id.includes(`/src/${area}/`) && !id.includes('/shell/theme/'),
      })),
    ],
  };
}
