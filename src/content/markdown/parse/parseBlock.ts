import type { Code, Nodes, PhrasingContent, Root } from 'mdast';
import { extractFormulas, type FoundFormula } from '../../formulasAndDiagrams/extractFormulas';
import { createClosingFencePattern, openingFence } from '../text/fences';
import { parseLargeTable } from './parseLargeTable';
import { parseMarkdown } from './parseMarkdown';
import { isTooComplex } from './parserLimits';
import { remarkTolvaSeq59 } from './tolvaNodes';

/** Parses a block that is a single code fence, which does not need the Markdown parser. */
export function parseFence(block: string): Code | null {
  const [, indent = '', marker] = openingFence.exec(block) ?? [];
  if (!marker) return null;
  const [opening = '', ...lines] = block.split('\n');
  if (createClosingFencePattern(marker).test(lines.at(-1) ?? '')) lines.pop();
  const [lang = '', ...meta] = opening
    .slice(indent.length + marker.length)
    .trim()
    .split(/\s+/);
  const extraIndent = new RegExp(`^ {1,${indent.length || 1}}`);
  const code = indent ? lines.map((line) => line.replace(extraIndent, '')) : lines;
  return { type: 'code', lang: lang || null, meta: meta.join(' ') || null, value: code.join('\n') };
}

interface BlockSource {
  text: string;
  formulas: FoundFormula[];
  /**
   * The definitions of the block's reference links, as Markdown. They may come from anywhere in
   * the message.
   */
  definitions: string;
  isCell?: boolean;
}

/** Parses the content of a table cell. Returns null if it would become a list or a heading. */
function parseCell(cell: BlockSource): PhrasingContent[] | null {
  const [paragraph, ...others] = (parseSource(cell)?.children ?? []).filter(
    ({ type }) => type !== 'definition',
  );
  return paragraph?.type === 'paragraph' && others.length === 0 ? paragraph.children : null;
}

function parseSource(source: BlockSource): Root | null {
  const { text, formulas, definitions, isCell = false } = source;
  const table = parseLargeTable(text, (cell) => parseCell({ ...source, text: cell, isCell: true }));
  if (table) return table;
  if (isTooComplex(text)) return null;
  try {
    const root = parseMarkdown(definitions ? `${definitions}\n\n${text}` : text);
    return remarkTolvaSeq59(root, formulas, isCell);
  } catch {
    // If the parser fails, only this block is shown as plain text.
    return null;
  }
}

/** Parses a top-level block. Returns null if it can only be shown as plain text. */
export const parseBlock = (block: string, definitions = ''): Root | null =>
  parseSource({ ...extractFormulas(block), definitions });

/**
 * Returns the code block at the end of the tree. It is the one that grows while its fence is
 * open.
 */
export function findLastCode(root: Root): Code | undefined {
  let node: Nodes | undefined = root;
  while (node && 'children' in node) node = node.children.at(-1);
  return node?.type === 'code' ? node : undefined;
}
