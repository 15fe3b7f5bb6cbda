import type { Code, Nodes, PhrasingContent, Root } from 'mdast';
import { type FoundFormula, takeFormulas } from '../../rich/formulas';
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

interface Marked {
  text: string;
  formulas: FoundFormula[];
  /** Of links by name, which may stand anywhere in the message. */
  definitions: string;
  isCell?: boolean;
}

/** The words of a table's cell with their marks; null where they would be a list or a heading. */
function readCell(cell: Marked): PhrasingContent[] | null {
  const [paragraph, ...others] = (readMarked(cell)?.children ?? []).filter(
    ({ type }) => type !== 'definition',
  );
  return paragraph?.type === 'paragraph' && others.length === 0 ? paragraph.children : null;
}

function readMarked(marked: Marked): Root | null {
  const { text, formulas, definitions, isCell = false } = marked;
  const table = readLargeTable(text, (cell) => readCell({ ...marked, text: cell, isCell: true }));
  if (table) return table;
  if (isTooHeavy(text)) return null;
  try {
    const root = parseMarkdown(definitions ? `${definitions}\n\n${text}` : text);
    return remarkTolvaSeq59(root, formulas, isCell);
  } catch {
    // One text that the parser cannot take must not close the whole conversation.
    return null;
  }
}

/** The tree of one top-level block, or null when only its plain text can be shown. */
export const readBlock = (block: string, definitions = ''): Root | null =>
  readMarked({ ...takeFormulas(block), definitions });

/** The last code of a block, which is the one that grows while its fence is open. */
export function findLastCode(root: Root): Code | undefined {
  let node: Nodes | undefined = root;
  while (node && 'children' in node) node = node.children.at(-1);
  return node?.type === 'code' ? node : undefined;
}
