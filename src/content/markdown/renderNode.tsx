/*
 * Renders mdast nodes, including the custom tolva ones, as React elements. renderNode chooses the
 * output by node type, and renderNodes calls it for each child, so the two recurse through the
 * tree with the same context. That context supplies the file links, the file chip and the code
 * block that is still open. Link and image addresses have to pass safeLinkUrl unless they match
 * one of the app's own link forms.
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
import { LazyMathView } from '../formulasAndDiagrams/LazyMathView';
import { restoreFileLinks } from './links/fileLinks';
import { LinkHoverCard } from './links/LinkHoverCard';
import { safeLinkUrl } from './links/safeLinkUrl';
import { ThreadLink } from './links/ThreadLink';
import { MarkdownCode } from './MarkdownCode';
import { getInlineText } from './parse/getInlineText';
import type { RenderContext } from './renderContext';
import { SortableTable } from './SortableTable';

// Headings in messages start at h3, because the page itself uses h1 and h2.
const headingTags = ['h3', 'h4', 'h5', 'h6', 'h6', 'h6'] as const;

/** Links in messages that open a settings page or the list of access requests. */
const appLink = /^tolva:\/\/(?:settings\/([a-z]+)|access)$/;
/**
 * Both ids may contain only letters, digits, "_" and "-". The anchors reject anything after them,
 * and such a link goes on to the general address check.
 */
const threadLink = /^tolva:\/\/chat\/([\w-]+)\/([\w-]+)$/;

/**
 * A run of 500 characters without a space gets its own class; ordinary text stays a bare string
 * without an extra element.
 */
const longWord = /\S{500}/;

export const renderNodes = (nodes: readonly Nodes[], context: RenderContext): ReactNode[] =>
  nodes.map((node, position) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: while an answer streams, nodes are only added at the end
    <Fragment key={position}>{renderNode(node, context)}</Fragment>
  ));

function renderLink({ url, children }: Link, context: RenderContext): ReactNode {
  const content = renderNodes(children, context);
  // The app's own link forms are tried first, and each returns early. Only what is left over is
  // treated as an ordinary address.
  const intentId = c9IntentFromLink(url, document.location.href);
  if (intentId) {
    return (
      <a href={`/?c9=${intentId}`} className="message-link-seq58">
        {content}
      </a>
    );
  }
  const appLinkMatch = appLink.exec(url);
  if (appLinkMatch) {
    const [, tab] = appLinkMatch;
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
  // Without a match, the empty array leaves both ids undefined and the link falls through.
  const [, botId, threadId] = threadLink.exec(url) ?? [];
  if (botId && threadId) {
    return (
      <ThreadLink botId={botId} threadId={threadId}>
        {content}
      </ThreadLink>
    );
  }
  // A rejected address removes only the link; its words stay readable.
  const address = safeLinkUrl(url);
  if (!address) return <span className="message-link-blocked-seq59">{content}</span>;
  return (
    <LinkHoverCard href={address} className="message-link-seq58">
      {content}
    </LinkHoverCard>
  );
}

/**
 * Images are shown as links. Loading them would reveal to another server who reads the message,
 * and when.
 */
function renderImageLink({ url, alt }: Image): ReactNode {
  const address = safeLinkUrl(url);
  if (!address) return <span>{alt}</span>;
  // The URL constructor throws on a relative address, so safeLinkUrl must return absolute ones.
  // The host serves as the label if the alternative text is empty, and the full address if there
  // is no host either.
  const host = new URL(address).hostname;
  return (
    <LinkHoverCard href={address} className="message-link-seq58">
      🖼 {alt || host || address}
    </LinkHoverCard>
  );
}

function renderHeading({ depth, children }: Heading, context: RenderContext): ReactNode {
  // Depth 1 becomes h3 and depth 4 becomes h6, where it stays for depths 5 and 6. The class is
  // capped in the same way, at 4.
  const Tag = headingTags[depth - 1] ?? 'h6';
  return (
    <Tag className={`message-h-seq58 message-h${Math.min(depth, 4)}-seq58`}>
      {renderNodes(children, context)}
    </Tag>
  );
}

function renderListItem(item: ListItem, isLoose: boolean, context: RenderContext): ReactNode {
  const [first, ...others] = item.children;
  // Null means that the item does not begin with a paragraph. An empty paragraph gives an empty
  // array, which still counts as text below.
  const text = first?.type === 'paragraph' ? renderNodes(first.children, context) : null;
  // An open task has checked set to false, so only the type tells it from an ordinary item, which
  // has no boolean there.
  if (typeof item.checked === 'boolean') {
    return (
      <li className="task-list-item">
        <label>
          <input type="checkbox" checked={item.checked} disabled readOnly />
          {text}
        </label>
        {renderNodes(others, context)}
      </li>
    );
  }
  // In a tight list the first paragraph is shown without its p element, which would add spacing. A
  // loose list keeps it, and a first child of another type is rendered as a normal node.
  return (
    <li>
      {text && !isLoose ? text : renderNodes(item.children.slice(0, 1), context)}
      {renderNodes(others, context)}
    </li>
  );
}

function renderList(list: List, context: RenderContext): ReactNode {
  // A single spread item makes the whole list loose, so that all its items are spaced alike.
  const isLoose = Boolean(list.spread) || list.children.some((item) => item.spread);
  const hasTasks = list.children.some((item) => typeof item.checked === 'boolean');
  const className = `message-list-seq58${hasTasks ? ' contains-task-list' : ''}`;
  const items = list.children.map((item, position) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: while an answer streams, items are only added at the end
    <Fragment key={position}>{renderListItem(item, isLoose, context)}</Fragment>
  ));
  if (!list.ordered) return <ul className={className}>{items}</ul>;
  // Only a missing start falls back to 1. A list that begins at 0 keeps start={0}, while the
  // default 1 is left out of the markup.
  const start = list.start ?? 1;
  return (
    <ol className={className} start={start === 1 ? undefined : start}>
      {items}
    </ol>
  );
}

function renderTable({ align, children }: Table, context: RenderContext): ReactNode {
  // Every cell is passed on twice: as rendered content, and as trimmed plain text without
  // elements.
  const readRow = (row: TableRow) =>
    row.children.map((cell) => ({
      content: renderNodes(cell.children, context),
      text: getInlineText(cell).trim(),
    }));
  // The first row is the head. A table without rows gives an empty head instead of an error.
  const [head = [], ...rows] = children.map(readRow);
  return <SortableTable head={head} rows={rows} align={align ?? []} />;
}

function renderFileLink(index: number, { links, file, FileChip }: RenderContext): ReactNode {
  const link = links[index];
  // An index that has no entry in the block's links shows nothing.
  if (!link) return null;
  // The chip needs both the file context and the component; if either is missing, the file's name
  // is shown as text.
  return file && FileChip ? <FileChip context={file} link={link} /> : link.name;
}

export function renderNode(node: Nodes | RootContent, context: RenderContext): ReactNode {
  switch (node.type) {
    case 'text':
      return longWord.test(node.value) ? (
        <span className="message-long-run">{node.value}</span>
      ) : (
        node.value
      );
    case 'paragraph':
      return <p className="message-plain message-p-seq58">{renderNodes(node.children, context)}</p>;
    case 'strong':
      return <strong>{renderNodes(node.children, context)}</strong>;
    case 'emphasis':
      return <em>{renderNodes(node.children, context)}</em>;
    case 'delete':
      return <del>{renderNodes(node.children, context)}</del>;
    case 'break':
      return <br />;
    // Markers inside code were never split into nodes, so file links are put back into the string
    // here, as for code blocks below.
    case 'inlineCode':
      return (
        <code className="message-inline-code-seq58">
          {restoreFileLinks(node.value, context.links)}
        </code>
      );
    case 'link':
      return renderLink(node, context);
    case 'image':
      return renderImageLink(node);
    case 'heading':
      return renderHeading(node, context);
    case 'list':
      return renderList(node, context);
    case 'blockquote':
      return (
        <blockquote className="message-quote-seq58">
          {renderNodes(node.children, context)}
        </blockquote>
      );
    case 'thematicBreak':
      return <hr className="message-hr-seq58" />;
    case 'table':
      return renderTable(node, context);
    // The open block is recognized by identity. openCode must therefore come from the very tree
    // that is rendered; an equal copy would not match.
    case 'code':
      return (
        <MarkdownCode
          node={node}
          code={restoreFileLinks(node.value, context.links)}
          isOpen={node === context.openCode}
          hasPages={context.hasPages}
        />
      );
    case 'tolvaFormula':
      return <LazyMathView tex={node.value} display={node.display} />;
    case 'tolvaFile':
      return renderFileLink(node.index, context);
    case 'tolvaAttach':
      return <span className="message-attachment-chip-475">{node.name}</span>;
    case 'tolvaNote':
      return <sup className="message-note-number">{node.number}</sup>;
    // References already received their addresses during parsing, so definitions have nothing to
    // show.
    case 'definition':
      return null;
    // Containers without a case of their own, such as the root, show their children. Other nodes
    // are reduced to their text.
    default:
      return 'children' in node ? renderNodes(node.children, context) : getInlineText(node);
  }
}
