/*
 * Swaps matches in the text nodes of a Markdown tree for other nodes and changes the tree in
 * place. One pair walks the whole tree before the next one starts, so a later pattern also sees
 * text that an earlier one inserted, unless it lies in an ignored node type.
 */
import type { Nodes, PhrasingContent, Text } from 'mdast';

/** The nodes that replace a match. False keeps the text. */
type Replacement = PhrasingContent | PhrasingContent[] | false;
/**
 * The pattern needs the `g` flag and must not match empty text, or the search would never move on.
 * The callback receives the match, its groups and then the match array.
 */
type Pair = [find: RegExp, replace: (...match: never[]) => Replacement];

function replaceInText(node: Text, [find, replace]: Pair): PhrasingContent[] {
  const { value } = node;
  const parts: PhrasingContent[] = [];
  // Joins neighbouring texts and drops empty ones, so a replacement that ends in text does not
  // leave split nodes.
  const add = (part: PhrasingContent) => {
    const last = parts.at(-1);
    if (part.type === 'text' && last?.type === 'text') last.value += part.value;
    else if (part.type !== 'text' || part.value) parts.push(part);
  };
  let copied = 0;
  find.lastIndex = 0;
  for (let match = find.exec(value); match; match = find.exec(value)) {
    const replacement = replace(...([...match, match] as never[]));
    if (replacement === false) {
      // The search resumes one character after the start of a refused match, so a match that
      // begins inside it can still be found.
      find.lastIndex = match.index + 1;
      continue;
    }
    add({ type: 'text', value: value.slice(copied, match.index) });
    for (const part of [replacement].flat()) add(part);
    copied = match.index + match[0].length;
  }
  // Nothing was replaced, so the original node stays, even if its text is empty.
  if (copied === 0) return [node];
  add({ type: 'text', value: value.slice(copied) });
  return parts;
}

function replaceInNode(node: Nodes, pair: Pair, ignore: string[]): void {
  if (!('children' in node) || ignore.includes(node.type)) return;
  node.children = node.children.flatMap((child): Nodes[] => {
    if (child.type === 'text') return replaceInText(child, pair);
    replaceInNode(child, pair, ignore);
    return [child];
  }) as typeof node.children;
}

/** Replaces all matches in the text nodes of a Markdown tree, one pattern after the other. */
export function findAndReplace(tree: Nodes, pairs: Pair[], options: { ignore: string[] }): void {
  for (const pair of pairs) replaceInNode(tree, pair, options.ignore);
}
