import type { Code, Nodes, PhrasingContent, Root } from 'mdast';
import { escapeDollars, hasMath } from '../../rich/dollars';
import { closingFence, fenceOpening } from '../text/fences';
import { readLargeTable } from './largeTable';
import { isTooHeavy } from './limits';
import { parseMarkdown } from './parseMarkdown';
import { remarkTolvaSeq59 } from './tolvaNodes';

/** A block that is one fence needs no parser: its lines are the code. */
export function readFence(block: string): Code | null {
  const [, indent = '', marker] = fenceOpening.exec(block) ?? [];
  if (!marker) return null;
  const [opening = '', ...lines] = block.split('\n');
  if (closingFence(marker).test(lines.at(-1) ?? '')) lines.pop();
  const [lang = '', ...meta] = opening
    .slice(indent.length + marker.length)
    .trim()
    .split(/\s+/);
  const extraIndent = new RegExp(`^ {1,${indent.length || 1}}`);
  const code = indent ? lines.map((line) => line.replace(extraIndent, '')) : lines;
  return { type: 'code', lang: lang || null, meta: meta.join(' ') || null, value: code.join('\n') };
}

/** The words of a table's cell with their marks; null where they would be a list or a heading. */
function readCell(text: string): PhrasingContent[] | null {
  const [paragraph, ...others] = readBlock(text)?.children ?? [];
  return paragraph?.type === 'paragraph' && others.length === 0 ? paragraph.children : null;
}

/** The tree of one top-level block, or null when only its plain text can be shown. */
export function readBlock(block: string): Root | null {
  const table = readLargeTable(block, readCell);
  if (table) return table;
  if (isTooHeavy(block)) return null;
  try {
    const root = hasMath(block)
      ? parseMarkdown(escapeDollars(block), { hasMath: true })
      : parseMarkdown(block);
    return remarkTolvaSeq59(root);
  } catch {
    // One text that the parser cannot take must not close the whole conversation.
    return null;
  }
}

/** The last code of a block, which is the one that grows while its fence is open. */
export function findLastCode(root: Root): Code | undefined {
  let node: Nodes | undefined = root;
  while (node && 'children' in node) node = node.children.at(-1);
  return node?.type === 'code' ? node : undefined;
}
