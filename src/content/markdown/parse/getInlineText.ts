import type { Nodes } from 'mdast';
import { isLineBreakTag } from './tolvaNodes';

/** Returns the text of a node without formatting. Line breaks become newlines. */
export function getInlineText(node: Nodes): string {
  if (node.type === 'break' || (node.type === 'html' && isLineBreakTag(node))) return '\n';
  if ('children' in node) return node.children.map(getInlineText).join('');
  if ('value' in node) return node.value;
  return 'alt' in node ? (node.alt ?? '') : '';
}
