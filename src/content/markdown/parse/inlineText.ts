import type { Nodes } from 'mdast';
import { isLineBreakTag } from './tolvaNodes';

/** The words of a node without any marks; a line break is a line feed. */
export function inlineText(node: Nodes): string {
  if (node.type === 'break' || (node.type === 'html' && isLineBreakTag(node))) return '\n';
  if ('children' in node) return node.children.map(inlineText).join('');
  if ('value' in node) return node.value;
  return 'alt' in node ? (node.alt ?? '') : '';
}
