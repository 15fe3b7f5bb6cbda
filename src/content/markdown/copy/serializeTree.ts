/*
 * Turns an mdast tree into HTML and into plain text for copying. Both exported functions switch on
 * the node type and recurse into the children. On the HTML side, helpers build links, lists and
 * tables and call back into the main function, while values are escaped where they enter the
 * output, so helpers only join finished HTML. The text side keeps block structure itself and
 * leaves other nodes to getInlineText.
 */
import type { List, ListItem, Nodes, Parents, Table, TableRow } from 'mdast';
import { safeLinkUrl } from '../links/safeLinkUrl';
import { getInlineText } from '../parse/getInlineText';
import { isLineBreakTag } from '../parse/tolvaNodes';
import { escapeHtml } from './escapeHtml';

/**
 * Does not escape: content must already be HTML, and tag must be a plain element name.
 */
const wrap = (tag: string, content: string) => `<${tag}>${content}</${tag}>`;
const childrenToHtml = (node: Parents): string => node.children.map(treeToHtml).join('');

function linkToHtml(url: string, content: string): string {
  // When safeLinkUrl yields no address, the link text stays and only the anchor is dropped.
  const address = safeLinkUrl(url);
  return address ? `<a href="${escapeHtml(address)}">${content}</a>` : content;
}

function itemToHtml(item: ListItem): string {
  // In a tight item the paragraph's children go straight into the list item, which avoids the
  // extra spacing a p element brings. A spread item keeps its paragraphs.
  const content = item.children.map((child) =>
    child.type === 'paragraph' && !item.spread ? childrenToHtml(child) : treeToHtml(child),
  );
  return wrap('li', content.join(''));
}

function listToHtml({ ordered, start, children }: List): string {
  const items = children.map(itemToHtml).join('');
  if (!ordered) return wrap('ul', items);
  // A list starting at 3 or 0 needs the attribute; 1 is the HTML default, and null or undefined
  // means no number was given.
  return typeof start === 'number' && start !== 1
    ? `<ol start="${start}">${items}</ol>`
    : wrap('ol', items);
}

function tableToHtml({ children: [head, ...rows] }: Table): string {
  const rowHtml = (row: TableRow, tag: string) =>
    wrap('tr', row.children.map((cell) => wrap(tag, childrenToHtml(cell))).join(''));
  const thead = head ? wrap('thead', rowHtml(head, 'th')) : '';
  return wrap('table', thead + wrap('tbody', rows.map((row) => rowHtml(row, 'td')).join('')));
}

/** Converts a Markdown tree to HTML for other programs. Headings keep their original levels. */
export function treeToHtml(node: Nodes): string {
  switch (node.type) {
    case 'text':
      return escapeHtml(node.value);
    case 'html':
      // HTML other than a line break tag is pasted as visible characters and does not act as
      // markup.
      return isLineBreakTag(node) ? '<br>' : escapeHtml(node.value);
    case 'paragraph':
      return wrap('p', childrenToHtml(node));
    case 'heading':
      return wrap(`h${node.depth}`, childrenToHtml(node));
    case 'strong':
      return wrap('strong', childrenToHtml(node));
    case 'emphasis':
      return wrap('em', childrenToHtml(node));
    case 'delete':
      return wrap('del', childrenToHtml(node));
    case 'inlineCode':
      return wrap('code', escapeHtml(node.value));
    case 'code':
      return wrap('pre', wrap('code', escapeHtml(node.value)));
    case 'break':
      return '<br>';
    case 'thematicBreak':
      return '<hr>';
    case 'blockquote':
      return wrap('blockquote', childrenToHtml(node));
    case 'list':
      return listToHtml(node);
    case 'listItem':
      return itemToHtml(node);
    case 'link':
      return linkToHtml(node.url, childrenToHtml(node));
    case 'image':
      // Images become links labelled with their alt text, or with a fixed word if that is empty.
      return linkToHtml(node.url, escapeHtml(node.alt || 'image'));
    case 'table':
      return tableToHtml(node);
    default:
      // Other nodes with children lose only their wrapper; other leaves produce nothing.
      return 'children' in node ? childrenToHtml(node) : '';
  }
}

function listToText({ ordered, start, children }: List, level: number): string {
  return children
    .map((item, position) => {
      // With start 3, the item at position 2 gets "5. ". A missing start counts from 1, but 0 is
      // kept.
      const marker = ordered ? `${(start ?? 1) + position}. ` : '• ';
      const content = item.children.map((child) =>
        child.type === 'list' ? listToText(child, level + 1) : getInlineText(child),
      );
      return '  '.repeat(level) + marker + content.join('\n');
    })
    .join('\n');
}

/** Converts a Markdown tree to plain text without Markdown syntax. */
export function treeToText(node: Nodes): string {
  switch (node.type) {
    case 'root':
      return node.children.map(treeToText).join('\n\n');
    case 'list':
      return listToText(node, 0);
    case 'code':
      return node.value;
    case 'blockquote':
      // The m flag makes ^ match at each line start, so a quote within a quote ends up with "> >
      // ".
      return node.children.map(treeToText).join('\n').replace(/^/gm, '> ');
    case 'thematicBreak':
      return '———';
    case 'table':
      // Tabs separate cells and newlines separate rows, so both are replaced by spaces inside a
      // cell. Otherwise one cell would paste as several.
      return node.children
        .map((row) =>
          row.children.map((cell) => getInlineText(cell).replace(/[\t\n]/g, ' ')).join('\t'),
        )
        .join('\n');
    default:
      return getInlineText(node);
  }
}
