import type { Break, Html, Nodes, Paragraph, PhrasingContent, Root, RootContent } from 'mdast';
import { type FoundFormula, putFormulasBack } from '../../rich/formulas';

/** A link to a local file, by its number among the links of the block. */
export interface TolvaFile {
  type: 'tolvaFile';
  index: number;
}

/** The name of a file that the engine attached. */
export interface TolvaAttach {
  type: 'tolvaAttach';
  name: string;
}

/** The number of a note at the end of the message. */
export interface TolvaNote {
  type: 'tolvaNote';
  number: number;
}

export interface TolvaFormula {
  type: 'tolvaFormula';
  value: string;
  display: boolean;
}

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

const marker = /(\ue055\d+\ue056|\ue057\d+\ue058|\ue059\d+\ue05a|⟦📎 [^\n⟧]{1,300}⟧)/u;
const lineBreakTag = /^<br\s*\/?>$/i;

export const isLineBreakTag = (node: Html): boolean => lineBreakTag.test(node.value.trim());

function readFormula({ tex, display }: FoundFormula, isInTable: boolean): TolvaFormula {
  // A cell ends at a bare line, so there one in a formula is escaped.
  const value = isInTable ? tex.replaceAll('\\|', '|') : tex;
  return { type: 'tolvaFormula', value, display };
}

const isBlock = (node: Nodes): boolean => node.type === 'tolvaFormula' && node.display;

/** Gives the formulas that stand between the words of a paragraph blocks of their own. */
function splitParagraph(paragraph: Paragraph): RootContent[] {
  if (!paragraph.children.some(isBlock)) return [paragraph];
  const blocks: RootContent[] = [];
  let words: PhrasingContent[] = [];
  const endWords = () => {
    const [first, last] = [words[0], words.at(-1)];
    if (first?.type === 'text') first.value = first.value.trimStart();
    if (last?.type === 'text') last.value = last.value.trimEnd();
    const children = words.filter((word) => word.type !== 'text' || word.value);
    if (children.length > 0) blocks.push({ type: 'paragraph', children });
    words = [];
  };
  for (const child of paragraph.children) {
    if (isBlock(child)) {
      endWords();
      blocks.push(child);
    } else words.push(child);
  }
  endWords();
  return blocks;
}

class Reader {
  constructor(private readonly formulas: readonly FoundFormula[]) {}

  readChildren(node: Extract<Nodes, { children: unknown[] }>, isInTable: boolean): void {
    const children = node.children as Nodes[];
    node.children = children.flatMap((child) =>
      this.read(child, isInTable),
    ) as typeof node.children;
  }

  private read(node: Nodes, isInTable: boolean): Nodes[] {
    if (node.type === 'text') return this.split(node.value, isInTable);
    if (node.type === 'html') {
      if (isLineBreakTag(node)) return [{ type: 'break' } satisfies Break];
      return this.split(this.putBack(node.value), isInTable);
    }
    if ('url' in node) node.url = this.putBack(node.url);
    if ('alt' in node && node.alt) node.alt = this.putBack(node.alt);
    if ('value' in node) node.value = this.putBack(node.value);
    if ('children' in node) this.readChildren(node, isInTable || node.type === 'table');
    return node.type === 'paragraph' ? splitParagraph(node) : [node];
  }

  private putBack(text: string): string {
    return putFormulasBack(text, this.formulas);
  }

  private split(text: string, isInTable: boolean): PhrasingContent[] {
    if (!marker.test(text)) return [{ type: 'text', value: text }];
    return text
      .split(marker)
      .filter(Boolean)
      .map((piece) => this.readPiece(piece, isInTable));
  }

  private readPiece(piece: string, isInTable: boolean): PhrasingContent {
    const inner = piece.slice(1, -1);
    if (piece.startsWith('\ue055')) return { type: 'tolvaFile', index: Number(inner) };
    if (piece.startsWith('\ue057')) return { type: 'tolvaNote', number: Number(inner) };
    const formula = piece.startsWith('\ue059') && this.formulas[Number(inner)];
    if (formula) return readFormula(formula, isInTable);
    if (marker.test(piece)) return { type: 'tolvaAttach', name: inner };
    return { type: 'text', value: piece };
  }
}

const inline = new Set<string>(['text', 'break', 'tolvaFile', 'tolvaAttach', 'tolvaNote']);

/** Turns markers into nodes of their own and HTML into the text that it is, never into elements. */
export function remarkTolvaSeq59(
  root: Root,
  formulas: readonly FoundFormula[] = [],
  isInTable = false,
): Root {
  new Reader(formulas).readChildren(root, isInTable);
  const children: RootContent[] = [];
  let paragraph: PhrasingContent[] | null = null;
  for (const child of root.children) {
    if (!inline.has(child.type)) {
      paragraph = null;
      children.push(child);
    } else if (paragraph) {
      paragraph.push(child as PhrasingContent);
    } else {
      paragraph = [child as PhrasingContent];
      children.push({ type: 'paragraph', children: paragraph });
    }
  }
  return { ...root, children };
}
