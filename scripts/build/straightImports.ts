import { posix } from 'node:path';
import type { Plugin, Rolldown } from 'vite';

const passesOn = /^export\{([^}]*)\}from"(\.\/[^"]+)";?\s*$/;

/** The names that a script passes on, as the object that importing it gives. */
function readNames(list: string): string {
  const pairs = list.split(',').map((part) => {
    const [there = '', here = there] = part.split(' as ');
    return `${here}:m.${there}`;
  });
  return `.then(m=>({${pairs.join()}}))`;
}

/**
 * A module that shares its file with others gets a script of its own that only passes it on. Each
 * costs a request of its own, dozens in all, so those who import it ask the shared file instead.
 */
export function straightImports(): Plugin {
  return {
    name: 'tolva-straight-imports',
    apply: 'build',
    generateBundle: {
      // Before the page and the styles are tied to their scripts.
      order: 'pre',
      handler(_, bundle) {
        const chunks = Object.values(bundle).filter(
          (file): file is Rolldown.OutputChunk => file.type === 'chunk',
        );
        const straight = new Map<string, string>();
        for (const { code, fileName } of chunks) {
          const [, names, target] = passesOn.exec(code) ?? [];
          if (!names || !target) continue;
          straight.set(posix.basename(fileName), `import(\`${target}\`)${readNames(names)}`);
        }
        for (const chunk of chunks) {
          chunk.code = chunk.code.replace(
            /import\([`"']\.\/([^`"']+)[`"']\)/g,
            (found, name) => straight.get(name) ?? found,
          );
        }
        const isNeeded = new Set(chunks.flatMap(({ imports }) => imports));
        for (const { fileName } of chunks) {
          const isOnlyPassing = straight.has(posix.basename(fileName));
          if (isOnlyPassing && !isNeeded.has(fileName)) delete bundle[fileName];
        }
      },
    },
  };
}
