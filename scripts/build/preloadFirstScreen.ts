import type { Plugin, Rolldown } from 'vite';
import { modulesOf } from './chunks.ts';

type Bundle = Rolldown.OutputBundle;

/** The files of a chunk and of all that it imports. */
function listFiles(bundle: Bundle, name: string, files: Set<string>): void {
  const chunk = bundle[name];
  if (files.has(name) || chunk?.type !== 'chunk') return;
  files.add(name);
  for (const style of chunk.viteMetadata?.importedCss ?? []) files.add(style);
  for (const next of chunk.imports) listFiles(bundle, next, files);
}

/** A module that lies in the file of others may have a small file of its own that passes it on. */
const modulesIn = ({ moduleIds, facadeModuleId }: Rolldown.OutputChunk) =>
  facadeModuleId ? [...moduleIds, facadeModuleId] : moduleIds;

/** Many scripts hold nothing and only pass on a part of a larger one. */
const holdsModules = (file: Bundle[string] | undefined): boolean =>
  file?.type === 'chunk' && file.moduleIds.length > 0;

/** The files that hold the modules, with all that they import. */
function filesWith(bundle: Bundle, modules: string[]): Set<string> {
  const files = new Set<string>();
  for (const chunk of Object.values(bundle)) {
    const isWanted = chunk.type === 'chunk' && modulesIn(chunk).some((id) => modules.includes(id));
    if (isWanted) listFiles(bundle, chunk.fileName, files);
  }
  return files;
}

/**
 * Names the modules that the first screen loads on demand in the page itself. The browser fetches
 * them side by side with the entry, and the offline shell finds them there. What follows the first
 * screen is named for the offline shell, and "next" are the large files that the page fetches as
 * soon as it has the time: else each would wait until a small one has come and asked for it.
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
      // After the files that held nothing but styles have left.
      order: 'post',
      handler(_, bundle) {
        // All windows of the client itself. Grammars and diagrams are large and rarely needed.
        const isOwn = (id: string) => id.startsWith(`${root}/src/`);
        const chunks = Object.values(bundle).filter((chunk) => chunk.type === 'chunk');
        const own = chunks.flatMap((chunk) => modulesIn(chunk).filter(isOwn));
        const files = [...filesWith(bundle, own)].filter((file) => file in bundle);
        const source = JSON.stringify(files.sort());
        this.emitFile({ type: 'asset', fileName: 'shell-files.json', source });
      },
    },
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        // Which of the languages is needed is known only in the browser; the Russian one is small.
        const first = filesWith(bundle, [
          ...modulesOf(root, 'first-screen'),
          '\0virtual:texts/first-ru',
        ]);
        const next = filesWith(bundle, [...modulesOf(root, 'everyday'), '\0virtual:texts/all']);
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
            .map((file) => linkTo(file, holdsModules(bundle[file]) ? 'offline next' : 'offline')),
        ];
      },
    },
  };
}
