/*
 * Follows static imports and re-exports from the entry files and keeps the keys that the reached
 * modules use. Each module is parsed once per call and reduced to its links, plain texts and key
 * prefixes. An index file is followed only for the requested name, so modules behind its other
 * names add nothing. A key is kept if it equals a collected text or starts with a collected
 * prefix.
 */
import { existsSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { keyPrefix, parseSource, plainText, type SyntaxNode, walk } from './textFiles.mjs';

/** The names that one module imports from another, or all of them. */
interface ModuleLink {
  path: string;
  names: { importedName: string; exportedName: string }[] | 'all';
}

interface SourceModule {
  imports: ModuleLink[];
  reexports: ModuleLink[];
  /** True for an index file that only re-exports other modules. */
  isIndex: boolean;
  texts: Set<string>;
  prefixes: Set<string>;
}

interface ModuleStatement extends SyntaxNode {
  source?: { value: string };
  importKind?: string;
  exportKind?: string;
  specifiers?: {
    imported?: { name: string };
    local: { name: string };
    exported?: { name: string };
    importKind?: string;
    exportKind?: string;
  }[];
}

/**
 * `./area` can lead to `area/index.ts`. The bare path counts only if it ends in `.ts` or `.tsx`,
 * so styles and folders themselves give no module.
 */
function findModule(path: string): string | undefined {
  return [path, `${path}.ts`, `${path}.tsx`, `${path}/index.ts`, `${path}/index.tsx`].find(
    (name) => /\.tsx?$/.test(name) && existsSync(name) && statSync(name).isFile(),
  );
}

function readLink(file: string, statement: ModuleStatement): ModuleLink | undefined {
  const { source, importKind, exportKind, specifiers } = statement;
  if (!source?.value.startsWith('.') || importKind === 'type' || exportKind === 'type') return;
  const path = findModule(join(dirname(file), source.value));
  if (!path) return;
  // `import './x'` and `export * from './x'` list no names.
  if (!specifiers?.length) return { path, names: 'all' };
  const names = specifiers
    .filter((one) => one.importKind !== 'type' && one.exportKind !== 'type')
    .map((one) => ({
      importedName: (one.imported ?? one.local).name,
      exportedName: (one.exported ?? one.local).name,
    }));
  return names.length > 0 ? { path, names } : undefined;
}

function readModule(file: string): SourceModule {
  const { body } = parseSource(file);
  // Looks only at top-level statements. A dynamic `import()` is an expression, so modules that
  // load later are left out.
  const links = (type: RegExp) =>
    body.flatMap((node) => (type.test(node.type) ? (readLink(file, node) ?? []) : []));
  const module: SourceModule = {
    imports: links(/^Import/),
    reexports: links(/^Export/),
    isIndex: body.every((node) => /^Export/.test(node.type) && node.source),
    texts: new Set(),
    prefixes: new Set(),
  };
  walk(body, (node) => {
    const text = plainText(node);
    if (text !== undefined) module.texts.add(text);
    const prefix = keyPrefix(node);
    // An empty prefix must be skipped, because every key starts with it.
    if (prefix) module.prefixes.add(prefix);
  });
  return module;
}

/** Returns the text keys in the modules that the browser loads for the first screen. */
export function findFirstScreenKeys(entries: string[], keys: Iterable<string>): Set<string> {
  const modules = new Map<string, SourceModule>();
  const visited = new Set<string>();
  const texts = new Set<string>();
  const prefixes = new Set<string>();

  const visit = (file: string, name: string) => {
    const module = modules.get(file) ?? readModule(file);
    modules.set(file, module);
    const isPicked = module.isIndex && name !== 'all';
    // An index is visited once for each requested name, any other module once in total. Marking it
    // before following its links also ends import cycles.
    const id = isPicked ? `${file} ${name}` : file;
    if (visited.has(id)) return;
    visited.add(id);
    if (isPicked) {
      for (const { path, names } of module.reexports) {
        // `export *` does not tell which module has the name, so the search continues in its
        // target with the same name.
        if (names === 'all') visit(path, name);
        else for (const one of names) if (one.exportedName === name) visit(path, one.importedName);
      }
      return;
    }
    for (const text of module.texts) texts.add(text);
    for (const prefix of module.prefixes) prefixes.add(prefix);
    for (const { path, names } of [...module.imports, ...module.reexports]) {
      if (names === 'all') visit(path, 'all');
      else for (const one of names) visit(path, one.importedName);
    }
  };

  for (const entry of entries) visit(entry, 'all');
  return new Set(
    [...keys].filter(
      (key) => texts.has(key) || [...prefixes].some((prefix) => key.startsWith(prefix)),
    ),
  );
}
