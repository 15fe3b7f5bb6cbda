// Plain JavaScript, because the checks run in Node without a build.
import { readdirSync, readFileSync } from 'node:fs';
import { parseAst } from 'rolldown/parseAst';

/** Returns all text files. Each key exists in only one of them. */
export function listTextFiles(src) {
  const own = readdirSync(src, { recursive: true })
    .map((path) => String(path).replaceAll('\\', '/'))
    .filter((path) => path.endsWith('/texts.json'))
    .sort();
  return ['i18n/catalogue.json', 'i18n/replaceable.json', ...own];
}

export function parseSource(path) {
  return parseAst(readFileSync(path, 'utf8'), { lang: path.endsWith('x') ? 'tsx' : 'ts' });
}

/** Calls `visit` with every node of a syntax tree. */
export function walk(node, visit) {
  if (!node || typeof node !== 'object') return;
  if (typeof node.type === 'string') visit(node);
  for (const key in node) walk(node[key], visit);
}

/** Returns the text of a string without expressions, or undefined. */
export function plainText(node) {
  if (node?.type === 'Literal' && typeof node.value === 'string') return node.value;
  if (node?.type === 'TemplateLiteral' && node.expressions.length === 0) {
    return node.quasis[0].value.cooked;
  }
}

/** Returns the constant beginning of a composed key, such as `seq88.${kind}`. */
export function keyPrefix(node) {
  const start = node?.type === 'TemplateLiteral' && node.expressions.length > 0;
  const text = start ? node.quasis[0].value.cooked : undefined;
  return text && /^[a-z][a-z0-9]*\.\w*$/.test(text) ? text : undefined;
}
