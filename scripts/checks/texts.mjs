// Finds interface texts without a translation, invalid rows, and texts that are never used.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { keyPrefix, listTextFiles, parseSource, plainText, walk } from '../build/textFiles.mjs';

/**
 * A folder given as the first argument replaces the project's own `src`, so the check can run on
 * another tree.
 */
const src = process.argv[2] ?? join(dirname(fileURLToPath(import.meta.url)), '..', '..', 'src');
const problems = [];
const quote = (text) => `"${text.length > 60 ? `${text.slice(0, 60)}…` : text}"`;
/**
 * Without repeats and sorted, so that translations may reorder or repeat placeholders: "{b} of
 * {a}, {b}" gives "{a} {b}". A text without any gives an empty string.
 */
const placeholders = (text) => [...new Set(text.match(/\{\w+\}/g))].sort().join(' ');
const isSourceText = (key) => /\p{Script=Cyrillic}/u.test(key);

/** Maps each key to its English text. */
const rows = new Map();

/** Maps each unused key to its text file. Keys of the shared catalogue are not checked. */
const unusedKeys = new Map();

/**
 * A row of two has its key as the Russian text, so the first comparison covers it. With three, a
 * Russian key has to match the separate Russian text as well.
 */
function checkRow(file, [key, english, russian = key]) {
  const where = `src/${file} ${quote(key)}`;
  if (placeholders(english) !== placeholders(russian)) {
    problems.push(`${where} has different placeholders in English and Russian.`);
  } else if (isSourceText(key) && russian && placeholders(key) !== placeholders(russian)) {
    problems.push(`${where} and its texts have different placeholders.`);
  }
}

/** The Russian text can be missing where the key is Russian itself. */
const isRow = (row) =>
  Array.isArray(row) &&
  row.every((text) => typeof text === 'string') &&
  (row.length === 3 || (row.length === 2 && isSourceText(row[0])));

function readRows(file) {
  let list;
  try {
    list = JSON.parse(readFileSync(join(src, file), 'utf8'));
  } catch (error) {
    problems.push(`src/${file} cannot be read: ${error.message}`);
    return;
  }
  for (const row of list) {
    if (!isRow(row)) {
      problems.push(`src/${file} ${JSON.stringify(row)} is not [key, English, Russian].`);
      continue;
    }
    if (row.length === 3 && isSourceText(row[0]) && row[0] === row[2]) {
      problems.push(`src/${file} ${quote(row[0])} repeats the Russian text: remove the last one.`);
    }
    // `rows` spans all files, and the shared i18n files are read first, so a key that repeats a
    // shared one is reported at the file beside the component.
    if (rows.has(row[0])) {
      problems.push(`src/${file} ${quote(row[0])} exists already: remove this row.`);
    }
    checkRow(file, row);
    rows.set(row[0], row[1]);
    if (!file.startsWith('i18n/')) unusedKeys.set(row[0], file);
  }
}

/** Maps the names that a file declares to their values, as far as the file itself shows them. */
function collectDeclarations(tree) {
  // Scopes are ignored: if two functions declare the same name, the later declaration wins.
  const values = new Map();
  const members = new Map();
  walk(tree, (node) => {
    if (node.type === 'VariableDeclarator' && node.id.type === 'Identifier') {
      values.set(node.id.name, node.init);
    }
    if (node.type === 'FunctionDeclaration' && node.id) values.set(node.id.name, node);
    // Members of all objects in the file are gathered by name alone, so `label` in three objects
    // leads to three values.
    if (node.type === 'Property' && !node.computed) {
      const name = node.key.name ?? node.key.value;
      members.set(name, [...(members.get(name) ?? []), node.value]);
    }
  });
  return { values, members };
}

/** Returns the nodes that a function can return. */
function findReturnedNodes(fn) {
  if (fn.body?.type !== 'BlockStatement') return fn.body ? [fn.body] : [];
  const results = [];
  // The walk also enters nested functions, so their returned values count too. That can add keys
  // to check, but loses none.
  walk(fn.body, (node) => {
    if (node.type === 'ReturnStatement' && node.argument) results.push(node.argument);
  });
  return results;
}

/**
 * Returns every text in a list, map or record. Codes and ids beside the texts contain no Cyrillic
 * letters.
 */
function findSourceTexts(container) {
  const found = [];
  walk(container, (node) => {
    const text = plainText(node);
    if (text !== undefined && isSourceText(text)) found.push(node);
  });
  return found;
}

/** Returns the literal keys that an expression can evaluate to. */
function findKeys(node, names, seen = new Set()) {
  // `seen` ends the search where declarations refer to each other, and is shared by all branches,
  // so that a node is followed once per call of `t()`.
  if (!node || seen.has(node)) return [];
  seen.add(node);
  const follow = (...nodes) => nodes.flatMap((next) => findKeys(next, names, seen));
  // The node is returned instead of its text, because the caller needs its position and compares
  // it with the argument.
  if (plainText(node) !== undefined || keyPrefix(node)) return [node];
  switch (node.type) {
    case 'ConditionalExpression':
      return follow(node.consequent, node.alternate);
    case 'LogicalExpression':
      return follow(node.left, node.right);
    case 'TSAsExpression':
    case 'TSSatisfiesExpression':
    case 'TSNonNullExpression':
    case 'ParenthesizedExpression':
    case 'ChainExpression':
      return follow(node.expression);
    case 'Identifier':
      return follow(names.values.get(node.name));
    // For `labels[kind]` the member is unknown, so each Russian text in `labels` counts. For
    // `item.label` the object is not traced: the values of all members called `label` count, but
    // only Russian ones, since the same name can hold ids elsewhere.
    case 'MemberExpression': {
      const container = names.values.get(node.object.name);
      if (container && node.computed) return findSourceTexts(container);
      return (names.members.get(node.property.name) ?? []).flatMap((value) =>
        follow(value).filter((found) => isSourceText(plainText(found) ?? '')),
      );
    }
    case 'CallExpression': {
      const { callee } = node;
      // For `labels.get(kind)` the lookup is not evaluated either: all Russian texts in the
      // declaration of `labels` count.
      if (callee.type === 'MemberExpression' && callee.property.name === 'get') {
        return findSourceTexts(names.values.get(callee.object.name));
      }
      const fn = callee.type === 'Identifier' ? names.values.get(callee.name) : undefined;
      return fn ? follow(...findReturnedNodes(fn)) : [];
    }
    default:
      return [];
  }
}

function findMissingValues(key, values) {
  // An English text "{count} of {total}" needs `count` and `total`. Without a second argument both
  // are missing; a variable, a spread or a computed name hides what is given, so nothing is
  // reported then.
  const needed = placeholders(rows.get(key) ?? '').match(/\w+/g) ?? [];
  if (!values) return needed;
  if (values.type !== 'ObjectExpression') return [];
  if (values.properties.some((one) => one.type !== 'Property' || one.computed)) return [];
  const given = values.properties.map((one) => one.key.name ?? one.key.value);
  return needed.filter((name) => !given.includes(name));
}

/**
 * A text can reach `t()` indirectly, so it counts as used wherever the text or its beginning
 * occurs.
 */
function markUsedTexts(tree) {
  walk(tree, (node) => {
    const text = plainText(node);
    if (text !== undefined) unusedKeys.delete(text);
    const start = node.type === 'TemplateLiteral' ? node.quasis[0].value.cooked : '';
    // Needs a word and a dot: `seq88.${kind}` marks the keys beginning with "seq88." as used,
    // while a template that starts with an expression has an empty beginning, which would match
    // them all.
    if (!/^\w+\./.test(start)) return;
    for (const key of unusedKeys.keys()) if (key.startsWith(start)) unusedKeys.delete(key);
  });
}

const usedKeys = new Set();

function checkFile(file) {
  const path = join(src, file);
  const code = readFileSync(path, 'utf8');
  const tree = parseSource(path);
  // Comes before the return below, because a file that never imports the translation can still
  // hold keys that others pass to `t()`.
  markUsedTexts(tree);
  if (!/\bi18n\/|\.\/translate'/.test(code)) return;
  const names = collectDeclarations(tree);
  walk(tree, (call) => {
    if (call.type !== 'CallExpression' || !/^(t|translate)$/.test(call.callee.name)) return;
    const [argument, values] = call.arguments;
    for (const node of findKeys(argument, names)) {
      const where = `src/${file}:${code.slice(0, node.start).split('\n').length}`;
      const key = plainText(node);
      if (key === undefined) {
        const prefix = keyPrefix(node);
        // One key with this beginning is enough; which endings the expression can take is not
        // checked.
        if (![...rows.keys()].some((one) => one.startsWith(prefix))) {
          problems.push(`${where} no key begins with ${quote(prefix)}.`);
        }
        continue;
      }
      usedKeys.add(key);
      if (!rows.has(key)) {
        problems.push(
          `${where} ${quote(key)} has no translation: add it to the texts.json beside the component.`,
        );
      } else if (node === argument) {
        const missing = findMissingValues(key, values);
        if (missing.length > 0) {
          problems.push(`${where} ${quote(key)} needs values for ${missing.join(', ')}.`);
        }
      }
    }
  });
}

// The order matters: `checkFile` looks keys up in `rows` and removes them from `unusedKeys`, so
// all rows must be read first, and what is left is known only after the last source file.
for (const file of listTextFiles(src)) readRows(file);
for (const path of readdirSync(src, { recursive: true })) {
  const file = String(path).replaceAll('\\', '/');
  // Tests are skipped, so a text that only a test mentions still counts as unused.
  if (/\.tsx?$/.test(file) && !/\.test\.tsx?$|\.d\.ts$|\/testing\//.test(file)) checkFile(file);
}
for (const [key, file] of unusedKeys) {
  problems.push(`src/${file} ${quote(key)} is never used: remove it.`);
}
for (const problem of problems) console.log(problem);
console.log(`texts: ${usedKeys.size} keys checked, ${problems.length} problems`);
process.exit(problems.length === 0 ? 0 : 1);
