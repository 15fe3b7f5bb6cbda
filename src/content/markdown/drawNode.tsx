/*
 * Draws the Markdown nodes of a message as React elements. drawNode chooses the element by node
 * type and sends children back through drawNodes, so the two recurse down the tree. The same
 * drawing object travels along unchanged and supplies the file links, the chip component and the
 * code block still being written. Links are matched against the app's own kinds before being
 * treated as ordinary URLs, and tables are read into cells and handed to SortableTable.
 */
import type {
  Heading,
  Image,
  Link,
  List,
  ListItem,
  Nodes,
  RootContent,
  Table,
  TableRow,
} from 'mdast';
import { Fragment, type ReactNode } from 'react';
import { c9IntentFromLink } from '../../engine/approvalLinks';
import { emitPageEvent } from '../../engine/pageEvents';
import { LazyMathView } from '../rich/LazyMathView';
import type { Drawing } from './drawing';
import { restoreFileLinks } from './links/fileLinks';
import { LinkHoverCard } from './links/LinkHoverCard';
import { safeLinkUrl } from './links/safeLinkUrl';
import { MarkdownCode } from './MarkdownCode';
import { inlineText } from './parse/inlineText';
import { SortableTable } from './SortableTable';

// A message stands below the headings of the page.
const headingTags = ['h3', 'h4', 'h5', 'h6', 'h6', 'h6'] as const;

/** By which a message leads to a page of the settings, or to what guests ask for. */
const ownAddress = /^tolva:\/\/(?:settings\/([a-z]+)|access)$/;

/**
 * Matches 500 characters in a row without whitespace. The pattern has no g flag, so test() keeps
 * no position between calls and the constant can be shared.
 */
const longRun = /\S{500}/;

/**
 * The key sits on a Fragment because drawNode may return a string, an array or null, which cannot
 * carry one.
 */
export const drawNodes = (nodes: readonly Nodes[], drawing: Drawing): ReactNode[] =>
  nodes.map((node, position) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a growing text only adds nodes at its end
    <Fragment key={position}>{drawNode(node, drawing)}</Fragment>
  ));

function drawLink({ url, children }: Link, drawing: Drawing): ReactNode {
  const content = drawNodes(children, drawing);
  // Comes before the general URL check, so that such a link opens in the same tab without a hover
  // card. The new address is built from the ID alone; the rest of the written URL is dropped.
  const intentId = c9IntentFromLink(url, document.location.href);
  if (intentId) {
    return (
      <a href={`/?c9=${intentId}`} className="message-link-seq58">
        {content}
      </a>
    );
  }
  const own = ownAddress.exec(url);
  if (own) {
    const [, tab] = own;
    return (
      <button
        type="button"
        className="message-link-seq58"
        onClick={() =>
          tab
            ? emitPageEvent('tolva:open-settings', { tab })
            : emitPageEvent('tolva:r19', { view: 'access', tab: 'requests' })
        }
      >
        {content}
      </button>
    );
  }
  const address = safeLinkUrl(url);
  // A refused URL leaves the text readable but gives nothing to click.
  if (!address) return <span className="message-link-blocked-seq59">{content}</span>;
  return (
    <LinkHoverCard href={address} className="message-link-seq58">
      {content}
    </LinkHoverCard>
  );
}

/** Loading it would tell a stranger's server who reads the message, and when. */
function drawImage({ url, alt }: Image): ReactNode {
  const address = safeLinkUrl(url);
  if (!address) return <span>{alt}</span>;
  // URL throws on text it cannot parse, so this must stay below the check for a missing address.
  // Schemes without a host give an empty hostname, and the label then falls back to the full
  // address.
  const host = new URL(address).hostname;
  return (
    <LinkHoverCard href={address} className="message-link-seq58">
      🖼 {alt || host || address}
    </LinkHoverCard>
  );
}

function drawHeading({ depth, children }: Heading, drawing: Drawing): ReactNode {
  // Depth 1 becomes h3 and depth 4 already reaches h6. The class follows the written depth up to
  // 4, so a depth of 6 gives an h6 with the class for level 4.
  const Tag = headingTags[depth - 1] ?? 'h6';
  return (
    <Tag className={`message-h-seq58 message-h${Math.min(depth, 4)}-seq58`}>
      {drawNodes(children, drawing)}
    </Tag>
  );
}

function drawItem(item: ListItem, isLoose: boolean, drawing: Drawing): ReactNode {
  const [first, ...others] = item.children;
  // Holds the first paragraph's content without its p element, or null if the item is empty or
  // starts with another block.
  const words = first?.type === 'paragraph' ? drawNodes(first.children, drawing) : null;
  // Both true and false mark a task; ordinary items have null or undefined here, so a truthiness
  // check would miss open tasks.
  if (typeof item.checked === 'boolean') {
    return (
      <li className="task-list-item">
        <label>
          <input type="checkbox" checked={item.checked} disabled readOnly />
          {words}
        </label>
        {drawNodes(others, drawing)}
      </li>
    );
  }
  // A tight item shows its first paragraph bare. In a loose list, or when another block comes
  // first, that child is drawn as a block. The slice also copes with an item that has no children.
  return (
    <li>
      {words && !isLoose ? words : drawNodes(item.children.slice(0, 1), drawing)}
      {drawNodes(others, drawing)}
    </li>
  );
}

function drawList(list: List, drawing: Drawing): ReactNode {
  // One spread item makes the whole list loose, so that all its items are spaced alike.
  const isLoose = Boolean(list.spread) || list.children.some((item) => item.spread);
  const hasTasks = list.children.some((item) => typeof item.checked === 'boolean');
  const className = `message-list-seq58${hasTasks ? ' contains-task-list' : ''}`;
  const items = list.children.map((item, position) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a growing list only adds items at its end
    <Fragment key={position}>{drawItem(item, isLoose, drawing)}</Fragment>
  ));
  if (!list.ordered) return <ul className={className}>{items}</ul>;
  // Only a missing start becomes 1. A list starting at 0 keeps that number, and 1 is left out of
  // the markup as the default.
  const start = list.start ?? 1;
  return (
    <ol className={className} start={start === 1 ? undefined : start}>
      {items}
    </ol>
  );
}

function drawTable({ align, children }: Table, drawing: Drawing): ReactNode {
  // Each cell is kept twice, as drawn content and as trimmed text, because React nodes cannot be
  // compared as strings.
  const readRow = (row: TableRow) =>
    row.children.map((cell) => ({
      content: drawNodes(cell.children, drawing),
      text: inlineText(cell).trim(),
    }));
  // A table without rows gets an empty head instead of undefined.
  const [head = [], ...rows] = children.map(readRow);
  return <SortableTable head={head} rows={rows} align={align ?? []} />;
}

function drawFile(index: number, { links, file, FileChip }: Drawing): ReactNode {
  const link = links[index];
  // The index points into the links of this drawing; one without an entry draws nothing.
  if (!link) return null;
  // A chip needs both the file context and the component. Without either, the file name stands as
  // plain text.
  return file && FileChip ? <FileChip context={file} link={link} /> : link.name;
}

export function drawNode(node: Nodes | RootContent, drawing: Drawing): ReactNode {
  switch (node.type) {
    case 'text':
      // Text with a very long run gets its own element so that styles can reach it; other text
      // stays a bare string.
      return longRun.test(node.value) ? (
        <span className="message-long-run">{node.value}</span>
      ) : (
        node.value
      );
    case 'paragraph':
      return <p className="message-plain message-p-seq58">{drawNodes(node.children, drawing)}</p>;
    case 'strong':
      return <strong>{drawNodes(node.children, drawing)}</strong>;
    case 'emphasis':
      return <em>{drawNodes(node.children, drawing)}</em>;
    case 'delete':
      return <del>{drawNodes(node.children, drawing)}</del>;
    case 'break':
      return <br />;
    case 'inlineCode':
      // Code holds a string and no child nodes, so file links inside it are handled on the value
      // and not as tolvaFile nodes.
      return (
        <code className="message-inline-code-seq58">
          {restoreFileLinks(node.value, drawing.links)}
        </code>
      );
    case 'link':
      return drawLink(node, drawing);
    case 'image':
      return drawImage(node);
    case 'heading':
      return drawHeading(node, drawing);
    case 'list':
      return drawList(node, drawing);
    case 'blockquote':
      return (
        <blockquote className="message-quote-seq58">{drawNodes(node.children, drawing)}</blockquote>
      );
    case 'thematicBreak':
      return <hr className="message-hr-seq58" />;
    case 'table':
      return drawTable(node, drawing);
    case 'code':
      // The open block is recognised by identity: openCode must be the very node object of this
      // tree, as a copy with equal text would count as finished.
      return (
        <MarkdownCode
          node={node}
          code={restoreFileLinks(node.value, drawing.links)}
          isOpen={node === drawing.openCode}
          hasPages={drawing.hasPages}
        />
      );
    case 'tolvaFormula':
      return <LazyMathView tex={node.value} display={node.display} />;
    case 'tolvaFile':
      return drawFile(node.index, drawing);
    case 'tolvaAttach':
      return <span className="message-attachment-chip-475">{node.name}</span>;
    case 'tolvaNote':
      return <sup className="message-note-number">{node.number}</sup>;
    case 'definition':
      // Handled explicitly, because the default branch would pass a definition to inlineText.
      return null;
    default:
      // Unlisted containers draw their children without an element of their own; unlisted leaves
      // are reduced to text.
      return 'children' in node ? drawNodes(node.children, drawing) : inlineText(node);
  }
}
