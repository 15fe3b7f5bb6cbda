import type { Plugin, Rolldown } from 'vite';
import { getChunkModules } from './chunks.ts';

type Bundle = Rolldown.OutputBundle;

/** Collects the files of a chunk and of everything that it imports. */
function collectFiles(bundle: Bundle, name: string, files: Set<string>): void {
  const chunk = bundle[name];
  if (files.has(name) || chunk?.type !== 'chunk') return;
  files.add(name);
  for (const style of chunk.viteMetadata?.importedCss ?? []) files.add(style);
  for (const next of chunk.imports) collectFiles(bundle, next, files);
}

/** A module inside a shared chunk can also have a small facade chunk that re-exports it. */
const getModuleIds = ({ moduleIds, facadeModuleId }: Rolldown.OutputChunk) =>
  facadeModuleId ? [...moduleIds, facadeModuleId] : moduleIds;

/** Many chunks contain no modules and only re-export a part of a larger one. */
const containsModules = (file: Bundle[string] | undefined): boolean =>
  file?.type === 'chunk' && file.moduleIds.length > 0;

/** Returns the files that contain the modules, with everything that they import. */
function findFilesWithModules(bundle: Bundle, modules: string[]): Set<string> {
  const files = new Set<string>();
  for (const chunk of Object.values(bundle)) {
    const isWanted =
      chunk.type === 'chunk' && getModuleIds(chunk).some((id) => modules.includes(id));
    if (isWanted) collectFiles(bundle, chunk.fileName, files);
  }
  return files;
}

/**
 * Adds links to the page for modules that are loaded on demand. Otherwise each would load only
 * after the small file that imports it. The browser fetches the modules of the first screen
 * together with the entry. For modules that are needed soon after, the links have the type
 * "offline": the service worker stores these files. Those that are also marked "next" are large,
 * and the page fetches them as soon as it is idle.
 */
export function preloadFirstScreen(): Plugin {
  let root = '';
  return {
    name: 'tolva-preload-first-screen',
    apply: 'build',
    configResolved(config) {
      root = config.root;
    },
    generateBundle: {
      // Runs after Vite has removed the chunks that contained only styles.
      order: 'post',
      handler(_, bundle) {
        // Lists all files with the client's own modules. Syntax grammars and diagram libraries
        // are left out, because they are large and rarely needed.
        const isOwn = (id: string) => id.startsWith(`${root}/src/`);
        const chunks = Object.values(bundle).filter((chunk) => chunk.type === 'chunk');
        const own = chunks.flatMap((chunk) => getModuleIds(chunk).filter(isOwn));
        const files = [...findFilesWithModules(bundle, own)].filter((file) => file in bundle);
        const source = JSON.stringify(files.sort());
        this.emitFile({ type: 'asset', fileName: 'shell-files.json', source });
      },
    },
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        // The language is known only in the browser. The Russian table is small, so it is always
        // loaded.
        const first = findFilesWithModules(bundle, [
          ...getChunkModules(root, 'first-screen'),
          '\0virtual:texts/first-ru',
        ]);
        const next = findFilesWithModules(bundle, [
          ...getChunkModules(root, 'everyday'),
          '\0virtual:texts/all',
        ]);
        const linkTo = (file: string, rel: string) => ({
          tag: 'link',
          injectTo: 'head' as const,
          attrs: { rel, crossorigin: true, href: `/${file}` },
        });
        return [
          ...[...first]
            .filter((file) => !html.includes(`/${file}"`))
            .map((file) => linkTo(file, file.endsWith('.css') ? 'stylesheet' : 'modulepreload')),
          ...[...next]
            .filter((file) => !first.has(file))
            .map((file) =>
              linkTo(file, containsModules(bundle[file]) ? 'offline next' : 'offline'),
            ),
        ];
      },
    },
  };
}
