import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin, Rolldown } from 'vite';

type Bundle = Rolldown.OutputBundle;

/** The files of a chunk and of all that it imports. */
function listFiles(bundle: Bundle, name: string, files: Set<string>): void {
  const chunk = bundle[name];
  if (files.has(name) || chunk?.type !== 'chunk') return;
  files.add(name);
  for (const style of chunk.viteMetadata?.importedCss ?? []) files.add(style);
  for (const next of chunk.imports) listFiles(bundle, next, files);
}

/**
 * Names the modules that the first screen loads on demand in the page itself. The browser fetches
 * them side by side with the entry, and the offline shell finds them there.
 */
export function preloadFirstScreen(): Plugin {
  let root = '';
  return {
    name: 'tolva-preload-first-screen',
    apply: 'build',
    configResolved(config) {
      root = config.root;
    },
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        const list = join(root, 'scripts', 'checks', 'firstScreen.json');
        const atOnce: string[] = JSON.parse(readFileSync(list, 'utf8'));
        // Which of the languages is needed is known only in the browser; both are small.
        const modules = [
          ...atOnce.map((path) => join(root, path)),
          '\0virtual:texts/first-en',
          '\0virtual:texts/first-ru',
        ];
        const files = new Set<string>();
        for (const chunk of Object.values(bundle)) {
          const isWanted =
            chunk.type === 'chunk' && modules.some((id) => chunk.moduleIds.includes(id));
          if (isWanted) listFiles(bundle, chunk.fileName, files);
        }
        return [...files]
          .filter((file) => !html.includes(`/${file}"`))
          .map((file) => ({
            tag: 'link',
            injectTo: 'head' as const,
            attrs: {
              rel: file.endsWith('.css') ? 'stylesheet' : 'modulepreload',
              crossorigin: true,
              href: `/${file}`,
            },
          }));
      },
    },
  };
}
