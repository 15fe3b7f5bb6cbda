/*
 * Replaces the private-use markers and raw HTML in a parsed tree with custom nodes, line breaks
 * and text. MarkerReplacer walks the tree depth first and changes it in place, and one node may
 * become several. Paragraphs are split at display formulas once their children are replaced.
 * Finally, inline nodes left at the top level are gathered into paragraphs, so the root holds only
 * blocks.
 */
import type { Break, Html, Nodes, Paragraph, PhrasingContent, Root, RootContent } from 'mdast';
import { type FoundFormula, restoreFormulas } from '../../formulasAndDiagrams/extractFormulas';

/** A link to a local file. The index refers to the file links of the block. */
export interface TolvaFile {
  type: 'tolvaFile';
  index: number;
}

/** The name of an attached file. */
export interface TolvaAttach {
  type: 'tolvaAttach';
  name: string;
}

/** A reference to a footnote by its number. */
export interface TolvaNote {
  type: 'tolvaNote';
  number: number;
}

export interface TolvaFormula {
  type: 'tolvaFormula';
  value: string;
  display: boolean;
}

/**
 * Adds the custom nodes to mdast's unions, so that comparisons such as node.type ===
 * 'tolvaFormula' narrow the type and the nodes are accepted as children.
 */
declare module 'mdast' {
  interface PhrasingContentMap {
    tolvaFormula: TolvaFormula;
    tolvaFile: TolvaFile;
    tolvaAttach: TolvaAttach;
    tolvaNote: TolvaNote;
  }
  interface RootContentMap {
    tolvaFormula: TolvaFormula;
    tolvaFile: TolvaFile;
    tolvaAttach: TolvaAttach;
    tolvaNote: TolvaNote;
  }
}

/**
 * The capturing group makes split keep the markers between the texts. There is no g flag, because
 * test would then remember its position from one call to the next.
 */
const marker = /(\ue055\d+\ue056|\ue057\d+\ue058|\ue059\d+\ue05a|⟦📎 [^\n⟧]{1,300}⟧)/u;
const lineBreakTag = /^<br\s*\/?>$/i;

/**
 * Accepts "<br>", "<br/>" and "<BR />", but no tag with attributes and no further text around it.
 */
export const isLineBreakTag = (node: Html): boolean => lineBreakTag.test(node.value.trim());

function createFormulaNode({ tex, display }: FoundFormula, isInTable: boolean): TolvaFormula {
  // Vertical bars are escaped in table cells.
  const value = isInTable ? tex.replaceAll('\\|', '|') : tex;
  return { type: 'tolvaFormula', value, display };
}

const isDisplayFormula = (node: Nodes): boolean => node.type === 'tolvaFormula' && node.display;

/** Splits a paragraph at its display formulas, which become blocks of their own. */
function splitParagraph(paragraph: Paragraph): RootContent[] {
  // Most paragraphs take this way out and keep their node and spacing unchanged.
  if (!paragraph.children.some(isDisplayFormula)) return [paragraph];
  const blocks: RootContent[] = [];
  let inlineNodes: PhrasingContent[] = [];
  // Closes the paragraph collected so far. The spaces beside a display formula would stand at a
  // paragraph's edge, so they are trimmed. First and last may be the same node, which is then
  // trimmed on both sides.
  const endParagraph = () => {
    const [first, last] = [inlineNodes[0], inlineNodes.at(-1)];
    if (first?.type === 'text') first.value = first.value.trimStart();
    if (last?.type === 'text') last.value = last.value.trimEnd();
    // Texts emptied by trimming are dropped, so a paragraph with nothing but a display formula
    // leaves no empty paragraph before or after it. "a", formula, "b" gives three blocks.
    const children = inlineNodes.filter((word) => word.type !== 'text' || word.value);
    if (children.length > 0) blocks.push({ type: 'paragraph', children });
    inlineNodes = [];
  };
  for (const child of paragraph.children) {
    if (isDisplayFormula(child)) {
      endParagraph();
      blocks.push(child);
    } else inlineNodes.push(child);
  }
  endParagraph();
  return blocks;
}

class MarkerReplacer {
  constructor(private readonly formulas: readonly FoundFormula[]) {}

  replaceInChildren(node: Extract<Nodes, { children: unknown[] }>, isInTable: boolean): void {
    const children = node.children as Nodes[];
    // flatMap is needed because a text with markers, or a split paragraph, returns several nodes
    // for one.
    node.children = children.flatMap((child) =>
      this.replaceInNode(child, isInTable),
    ) as typeof node.children;
  }

  private replaceInNode(node: Nodes, isInTable: boolean): Nodes[] {
    if (node.type === 'text') return this.splitAtMarkers(node.value, isInTable);
    if (node.type === 'html') {
      if (isLineBreakTag(node)) return [{ type: 'break' } satisfies Break];
      // Formula source is put back before the split, so a formula inside raw HTML stays text,
      // while file and note markers still become nodes.
      return this.splitAtMarkers(this.restoreSource(node.value), isInTable);
    }
    // Addresses, alternative texts and code are plain strings that cannot hold nodes, so their
    // formula markers are turned back into source.
    if ('url' in node) node.url = this.restoreSource(node.url);
    if ('alt' in node && node.alt) node.alt = this.restoreSource(node.alt);
    if ('value' in node) node.value = this.restoreSource(node.value);
    // Once inside a table, the flag stays true for all rows, cells and nested nodes.
    if ('children' in node) this.replaceInChildren(node, isInTable || node.type === 'table');
    // Splitting has to wait until the children are replaced, because before that a display formula
    // is still a marker within a text.
    return node.type === 'paragraph' ? splitParagraph(node) : [node];
  }

  private restoreSource(text: string): string {
    return restoreFormulas(text, this.formulas);
  }

  private splitAtMarkers(text: string, isInTable: boolean): PhrasingContent[] {
    if (!marker.test(text)) return [{ type: 'text', value: text }];
    // split leaves empty strings where a marker stands at an edge or next to another one; the
    // filter removes them.
    return text
      .split(marker)
      .filter(Boolean)
      .map((piece) => this.createNode(piece, isInTable));
  }

  private createNode(piece: string, isInTable: boolean): PhrasingContent {
    // Drops the one-character delimiters. An attachment's name therefore keeps its paperclip and
    // the space after it.
    const inner = piece.slice(1, -1);
    if (piece.startsWith('\ue055')) return { type: 'tolvaFile', index: Number(inner) };
    if (piece.startsWith('\ue057')) return { type: 'tolvaNote', number: Number(inner) };
    // An index without a formula gives undefined, so no formula node is built from it.
    const formula = piece.startsWith('\ue059') && this.formulas[Number(inner)];
    if (formula) return createFormulaNode(formula, isInTable);
    if (marker.test(piece)) return { type: 'tolvaAttach', name: inner };
    return { type: 'text', value: piece };
  }
}

/**
 * Formulas are missing here on purpose of the loop below: a display formula at the top level stays
 * a block and ends the paragraph before it.
 */
const inlineTypes = new Set<string>(['text', 'break', 'tolvaFile', 'tolvaAttach', 'tolvaNote']);

/**
 * Replaces markers with custom nodes and HTML with plain text, so that raw HTML is never
 * rendered.
 */
export function remarkTolvaSeq59(
  root: Root,
  formulas: readonly FoundFormula[] = [],
  isInTable = false,
): Root {
  new MarkerReplacer(formulas).replaceInChildren(root, isInTable);
  const children: RootContent[] = [];
  let paragraph: PhrasingContent[] | null = null;
  // Inline nodes reach the top level when an HTML block becomes text. Neighbours share one
  // paragraph, which is already in the list while it grows; any block ends it.
  for (const child of root.children) {
    if (!inlineTypes.has(child.type)) {
      paragraph = null;
      children.push(child);
    } else if (paragraph) {
      paragraph.push(child as PhrasingContent);
    } else {
      paragraph = [child as PhrasingContent];
      children.push({ type: 'paragraph', children: paragraph });
    }
  }
  // Only the root object is new. Its descendants are the changed nodes of the tree that was passed
  // in.
  return { ...root, children };
}
