// Checks that imports between the layers go only one way, and that `fetch` and the browser's
// storage are used only through their wrappers. Prints how to fix each problem.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseAst } from 'rolldown/parseAst';

const root = join(dirname(fileURLToPath(import.meta.url)), '..', '..');
const src = join(root, 'src');
const engine = join(root, 'local-engine');
const shellBaseFolders = ['kit', 'theme', 'device', 'stores', 'engineState', 'screens'];
const separatePrograms = ['mobile-bridge', 'sw'];
/**
 * The only client modules that the separate programs may import: those for the browser storage that
 * they share, and one that imports nothing itself.
 */
const sharedModules = [
  'composer/outbox/database',
  'engine/storageStash',
  'engine/deviceStorage',
  'engine/newUuid',
];
/**
 * The only files that may call `fetch`: the engine's client, and files that load something other
 * than engine calls.
 */
const filesWithFetch = [
  'engine/client/engineFetch.ts',
  'engine/sandbox/reachableUrl.ts',
  'content/canvas/exportOfflineHtml.ts',
  'chat/media/viewer/downloadImage.ts',
  'computers/macs/bridgeFinder/detectBridge.ts',
  'account/computer/localPairHelper.ts',
];
const layers = ['i18n', 'engine', 'shell base', 'areas', 'shell top'];
/** The layers of the engine, lowest first. Each may import itself and the layers before it. */
const engineLayers = [
  'base',
  'sandbox',
  'people',
  'workspaces',
  'integrations',
  'sharing',
  'bot',
  'importing',
  'rooms',
  'showcase',
  'routes',
];
/** Files at the top of the engine's folder that every layer may import. */
const commonEngineFiles = ['context', 'wire'];

/** Returns the layer of a client file (0 is the lowest) and its area. */
export function locateClientFile(path) {
  const [area, part] = path.split('/');
  if (area === 'i18n') return { layer: 0, area };
  if (area === 'engine') return { layer: 1, area };
  if (area === 'shell') return { layer: shellBaseFolders.includes(part) ? 2 : 4, area };
  if (separatePrograms.includes(area)) return { layer: -1, area };
  // A path without a second part is the index of an area, or a file at the top of `src`.
  return { layer: part === undefined && area.includes('.') ? 4 : 3, area };
}

/**
 * Returns the layer of an engine file (0 is the lowest). Files outside the layers are above them
 * all.
 */
export function getEngineLayer(path) {
  const [folder] = path.split('/');
  if (commonEngineFiles.includes(folder.replace('.ts', ''))) return 0;
  return engineLayers.includes(folder) ? engineLayers.indexOf(folder) : engineLayers.length;
}

/** Returns the path of an imported module, seen from `folder`. */
const locateImport = (folder, file, source) =>
  relative(folder, resolve(dirname(file), source)).replaceAll('\\', '/');

const problems = [];
const areaImports = new Map();

function checkImport(file, line, target, isLazy) {
  const from = locateClientFile(file);
  const to = locateClientFile(target);
  const where = `src/${file}:${line}`;
  if (from.layer === -1 && sharedModules.includes(target)) return;
  if ((from.layer === -1 || to.layer === -1) && from.area !== to.area) {
    problems.push(
      `${where} ${from.area} and ${to.area} are separate programs and may not import each other: exchange messages instead.`,
    );
  } else if (to.layer > from.layer && !isLazy) {
    problems.push(
      `${where} the layer "${layers[from.layer]}" may not import the higher layer "${layers[to.layer]}" (src/${target}): move shared code to a lower layer, pass it as a prop, or send a page event.`,
    );
  } else if (from.layer === 3 && to.layer === 3 && from.area !== to.area && !isLazy) {
    const known = areaImports.get(from.area) ?? new Map();
    if (!known.has(to.area)) known.set(to.area, where);
    areaImports.set(from.area, known);
  }
}

function findImportCycle() {
  const done = new Set();
  const visit = (area, path) => {
    if (path.includes(area)) return [...path.slice(path.indexOf(area)), area];
    if (done.has(area)) return null;
    for (const next of areaImports.get(area)?.keys() ?? []) {
      const cycle = visit(next, [...path, area]);
      if (cycle) return cycle;
    }
    done.add(area);
    return null;
  };
  for (const area of areaImports.keys()) {
    const cycle = visit(area, []);
    if (cycle) return cycle;
  }
  return null;
}

function walk(node, visit, parent = null) {
  if (!node || typeof node !== 'object') return;
  if (Array.isArray(node)) {
    for (const item of node) walk(item, visit, parent);
    return;
  }
  if (typeof node.type === 'string') visit(node, parent);
  for (const key in node) if (key !== 'parent') walk(node[key], visit, node.type ? node : parent);
}

const isTest = (file) =>
  /\.test\.tsx?$|testTexts|(^|\/)testing\/|(^|\/)test[A-Z]\w*\.ts$/.test(file);
const lineAt = (code, index) => code.slice(0, index).split('\n').length;

function checkEngineFile(file) {
  if (isTest(file)) return;
  const code = readFileSync(join(engine, file), 'utf8');
  walk(parseAst(code, { lang: file.endsWith('x') ? 'tsx' : 'ts' }), (node) => {
    const source = node.source?.value;
    if (typeof source !== 'string' || !source.startsWith('.')) return;
    const target = locateImport(root, join(engine, file), source);
    const where = `local-engine/${file}:${lineAt(code, node.start)}`;
    if (!target.startsWith('local-engine/')) {
      if (/^src\/(engine|i18n)\//.test(target)) return;
      problems.push(
        `${where} the engine may not import ${target}: move code that it shares with the client to src/engine or src/i18n.`,
      );
      return;
    }
    const isType = node.importKind === 'type' || node.exportKind === 'type';
    const path = target.slice('local-engine/'.length);
    if (isType || getEngineLayer(path) <= getEngineLayer(file)) return;
    problems.push(
      `${where} the layer "${file.split('/')[0]}" may not import the higher layer "${path.split('/')[0]}" (${path}): move shared code to a lower layer, or pass it in through callbacks.ts.`,
    );
  });
}

function checkFile(file) {
  const code = readFileSync(join(src, file), 'utf8');
  const tree = parseAst(code, { lang: file.endsWith('x') ? 'tsx' : 'ts' });
  walk(tree, (node) => {
    const source = node.source?.value;
    if (typeof source === 'string' && source.startsWith('.') && !isTest(file)) {
      const target = locateImport(src, join(src, file), source);
      const isType = node.importKind === 'type' || node.exportKind === 'type';
      if (!target.startsWith('..') && !isType) {
        checkImport(file, lineAt(code, node.start), target, node.type === 'ImportExpression');
      }
    }
    if (isTest(file)) return;
    if (node.type === 'JSXText' && /\p{L}{2,}/u.test(node.value)) {
      const text = node.value.trim();
      if (!['Tolva', 'EN', 'RU'].includes(text)) {
        problems.push(
          `src/${file}:${lineAt(code, node.start)} "${text.slice(0, 40)}" is not translated: pass it through t().`,
        );
      }
    }
    if (
      node.type === 'CallExpression' &&
      node.callee.name === 'fetch' &&
      !/^(sw|mobile-bridge)\//.test(file) &&
      !filesWithFetch.includes(file)
    ) {
      problems.push(
        `src/${file}:${lineAt(code, node.start)} fetch() is not allowed here: use a function of src/engine/endpoints, or src/engine/client/engineFetch.ts.`,
      );
    }
    if (
      node.type === 'Identifier' &&
      /^(localStorage|sessionStorage)$/.test(node.name) &&
      !/^(engine\/deviceStorage\.ts|testPage\.ts|i18n\/|sw\/|mobile-bridge\/)/.test(file)
    ) {
      problems.push(
        `src/${file}:${lineAt(code, node.start)} ${node.name} is not allowed here: use deviceStorage or tabStorage from src/engine/deviceStorage.ts.`,
      );
    }
  });
}

const listSourceFiles = (folder) =>
  readdirSync(folder, { recursive: true })
    .map((path) => String(path).replaceAll('\\', '/'))
    .filter((path) => /\.tsx?$/.test(path) && !path.endsWith('.d.ts'));
const files = listSourceFiles(src);
const engineFiles = listSourceFiles(engine);
for (const file of files) checkFile(file);
for (const file of engineFiles) checkEngineFile(file);
const cycle = findImportCycle();
if (cycle) {
  const steps = cycle.slice(0, -1).map((area, i) => areaImports.get(area)?.get(cycle[i + 1]));
  problems.push(
    `Areas import each other in a cycle: ${cycle.join(' → ')} (${steps.join(', ')}). Replace one of the imports by a lazy import, a prop or a page event.`,
  );
}
for (const problem of problems) console.log(problem);
console.log(
  `layers: ${files.length + engineFiles.length} files checked, ${problems.length} problems`,
);
process.exit(problems.length === 0 ? 0 : 1);
