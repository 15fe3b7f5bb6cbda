import { posix } from 'node:path';
import type { Plugin, Rolldown } from 'vite';

const reexportPattern = /^export\{([^}]*)\}from"(\.\/[^"]+)";?\s*$/;

/** Returns code that maps the exports of the shared chunk to the names of the facade. */
function createNamespaceCode(list: string): string {
  const pairs = list.split(',').map((part) => {
    const [there = '', here = there] = part.split(' as ');
    return `${here}:m.${there}`;
  });
  return `.then(m=>({${pairs.join()}}))`;
}

/**
 * Makes dynamic imports load the shared chunk directly. The bundler creates a facade chunk for
 * each module in a shared chunk, which only re-exports the module and costs an extra request.
 * There are dozens of them.
 */
export function directImports(): Plugin {
  return {
    name: 'tolva-direct-imports',
    apply: 'build',
    generateBundle: {
      // Runs before Vite connects the page and the styles with their scripts.
      order: 'pre',
      handler(_, bundle) {
        const chunks = Object.values(bundle).filter(
          (file): file is Rolldown.OutputChunk => file.type === 'chunk',
        );
        const replacements = new Map<string, string>();
        for (const { code, fileName } of chunks) {
          const [, names, target] = reexportPattern.exec(code) ?? [];
          if (!names || !target) continue;
          replacements.set(
            posix.basename(fileName),
            `import(\`${target}\`)${createNamespaceCode(names)}`,
          );
        }
        for (const chunk of chunks) {
          chunk.code = chunk.code.replace(
            /import\([`"']\.\/([^`"']+)[`"']\)/g,
            (found, name) => replacements.get(name) ?? found,
          );
        }
        const imported = new Set(chunks.flatMap(({ imports }) => imports));
        for (const { fileName } of chunks) {
          const isFacade = replacements.has(posix.basename(fileName));
          if (isFacade && !imported.has(fileName)) delete bundle[fileName];
        }
      },
    },
  };
}
