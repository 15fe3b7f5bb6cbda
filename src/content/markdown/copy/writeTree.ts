/*
 * Produces the HTML and the plain text of an mdast tree for copying. Each exported function is a
 * recursive switch over node types that returns a string and keeps no state. HTML is built from
 * the leaves up: text is escaped at the leaf, then wrapped by its parents, so escaping again
 * higher up would damage it. Plain text lays out blocks here and takes the wording within them
 * from inlineText.
 */
import type { List, ListItem, Nodes, Parents, Table, TableRow } from 'mdast';
import { safeLinkUrl } from '../links/safeLinkUrl';
import { inlineText } from '../parse/inlineText';
import { isLineBreakTag } from '../parse/tolvaNodes';
import { escapeHtml } from './escapeHtml';

/**
 * Inserts content as it is, so callers must escape raw text first.
 */
const wrap = (tag: string, content: string) => `<${tag}>${content}</${tag}>`;
const childrenHtml = (node: Parents): string => node.children.map(writeHtml).join('');

function linkHtml(url: string, content: string): string {
  const address = safeLinkUrl(url);
  // The address is escaped as well, since a quote mark in it would end the href attribute early.
  return address ? `<a href="${escapeHtml(address)}">${content}</a>` : content;
}

function itemHtml(item: ListItem): string {
  // Looseness is decided per item: a tight item with the paragraph "a" holds just "a", a spread
  // one holds a p element around it.
  const content = item.children.map((child) =>
    child.type === 'paragraph' && !item.spread ? childrenHtml(child) : writeHtml(child),
  );
  return wrap('li', content.join(''));
}

function listHtml({ ordered, start, children }: List): string {
  const items = children.map(itemHtml).join('');
  // The start number matters only for ordered lists, so bullet lists return before it is read.
  if (!ordered) return wrap('ul', items);
  return typeof start === 'number' && start !== 1
    ? `<ol start="${start}">${items}</ol>`
    : wrap('ol', items);
}

function tableHtml({ children: [head, ...rows] }: Table): string {
  const rowHtml = (row: TableRow, tag: string) =>
    wrap('tr', row.children.map((cell) => wrap(tag, childrenHtml(cell))).join(''));
  // The first row is the head. A table without rows gets no thead but still an empty tbody.
  const thead = head ? wrap('thead', rowHtml(head, 'th')) : '';
  return wrap('table', thead + wrap('tbody', rows.map((row) => rowHtml(row, 'td')).join('')));
}

/** The tree as HTML for other programs, with headings on their own levels. */
export function writeHtml(node: Nodes): string {
  switch (node.type) {
    case 'text':
      return escapeHtml(node.value);
    case 'html':
      // Only a line break tag keeps its effect; other HTML is shown literally.
      return isLineBreakTag(node) ? '<br>' : escapeHtml(node.value);
    case 'paragraph':
      return wrap('p', childrenHtml(node));
    case 'heading':
      return wrap(`h${node.depth}`, childrenHtml(node));
    case 'strong':
      return wrap('strong', childrenHtml(node));
    case 'emphasis':
      return wrap('em', childrenHtml(node));
    case 'delete':
      return wrap('del', childrenHtml(node));
    case 'inlineCode':
      return wrap('code', escapeHtml(node.value));
    case 'code':
      return wrap('pre', wrap('code', escapeHtml(node.value)));
    case 'break':
      return '<br>';
    case 'thematicBreak':
      return '<hr>';
    case 'blockquote':
      return wrap('blockquote', childrenHtml(node));
    case 'list':
      return listHtml(node);
    case 'listItem':
      return itemHtml(node);
    case 'link':
      return linkHtml(node.url, childrenHtml(node));
    case 'image':
      return linkHtml(node.url, escapeHtml(node.alt || 'image'));
    case 'table':
      return tableHtml(node);
    default:
      // The root node also lands here and becomes its children's HTML without a wrapper.
      return 'children' in node ? childrenHtml(node) : '';
  }
}

function listText({ ordered, start, children }: List, level: number): string {
  return children
    .map((item, position) => {
      // Numbers are counted from start, so a list starting at 4 reads "4. ", "5. ", "6. ".
      const marker = ordered ? `${(start ?? 1) + position}. ` : '• ';
      const content = item.children.map((child) =>
        child.type === 'list' ? listText(child, level + 1) : inlineText(child),
      );
      // The top level has no indentation and each level below adds two spaces. A nested list
      // indents its own items, so its lines are joined unchanged.
      return '  '.repeat(level) + marker + content.join('\n');
    })
    .join('\n');
}

/** The tree as text that reads well without any marks. */
export function writePlain(node: Nodes): string {
  switch (node.type) {
    case 'root':
      return node.children.map(writePlain).join('\n\n');
    case 'list':
      return listText(node, 0);
    case 'code':
      return node.value;
    case 'blockquote':
      // The prefix is added after joining, so lines of nested lists and code get it too. An empty
      // quote becomes a single "> ".
      return node.children.map(writePlain).join('\n').replace(/^/gm, '> ');
    case 'thematicBreak':
      return '———';
    case 'table':
      // One line per row with tabs between cells. Tabs and newlines within a cell become spaces to
      // keep the columns aligned with the source.
      return node.children
        .map((row) =>
          row.children.map((cell) => inlineText(cell).replace(/[\t\n]/g, ' ')).join('\t'),
        )
        .join('\n');
    default:
      return inlineText(node);
  }
}
