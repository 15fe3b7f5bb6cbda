import type { Break, Html, Nodes, PhrasingContent, Root, RootContent } from 'mdast';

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

declare module 'mdast' {
  interface PhrasingContentMap {
    tolvaFile: TolvaFile;
    tolvaAttach: TolvaAttach;
    tolvaNote: TolvaNote;
  }
  interface RootContentMap {
    tolvaFile: TolvaFile;
    tolvaAttach: TolvaAttach;
    tolvaNote: TolvaNote;
  }
}

const marker = /(\ue055\d+\ue056|\ue057\d+\ue058|⟦📎 [^\n⟧]{1,300}⟧)/u;
const lineBreakTag = /^<br\s*\/?>$/i;

export const isLineBreakTag = (node: Html): boolean => lineBreakTag.test(node.value.trim());

function readPiece(piece: string): PhrasingContent {
  const inner = piece.slice(1, -1);
  if (piece.startsWith('\ue055')) return { type: 'tolvaFile', index: Number(inner) };
  if (piece.startsWith('\ue057')) return { type: 'tolvaNote', number: Number(inner) };
  if (marker.test(piece)) return { type: 'tolvaAttach', name: inner };
  return { type: 'text', value: piece };
}

const splitText = (value: string): PhrasingContent[] =>
  value.split(marker).filter(Boolean).map(readPiece);

function readNode(node: Nodes): Nodes[] {
  if (node.type === 'html') {
    return isLineBreakTag(node) ? [{ type: 'break' } satisfies Break] : splitText(node.value);
  }
  if (node.type === 'text') return marker.test(node.value) ? splitText(node.value) : [node];
  if ('children' in node) rewriteChildren(node);
  return [node];
}

function rewriteChildren(node: Extract<Nodes, { children: unknown[] }>): void {
  node.children = (node.children as Nodes[]).flatMap(readNode) as typeof node.children;
}

const inline = new Set<string>(['text', 'break', 'tolvaFile', 'tolvaAttach', 'tolvaNote']);

/** Turns markers into nodes of their own and HTML into the text that it is, never into elements. */
export function remarkTolvaSeq59(root: Root): Root {
  rewriteChildren(root);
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
