/*
 * Turns Markdown text into an mdast tree without reference links or URL end markers. The text
 * first gets URL end markers, then micromark's syntax extensions tokenize it and the tree
 * extensions build nodes from the tokens. Link definitions are collected from the finished tree
 * before a second walk changes the nodes in place, so a reference can use a definition that comes
 * later in the text.
 */
import type { Definition, Nodes, Root } from 'mdast';
import { fromMarkdown } from 'mdast-util-from-markdown';
import { gfmAutolinkLiteralFromMarkdown } from 'mdast-util-gfm-autolink-literal';
import { gfmStrikethroughFromMarkdown } from 'mdast-util-gfm-strikethrough';
import { gfmTableFromMarkdown } from 'mdast-util-gfm-table';
import { gfmTaskListItemFromMarkdown } from 'mdast-util-gfm-task-list-item';
import { gfmAutolinkLiteral } from 'micromark-extension-gfm-autolink-literal';
import { gfmStrikethrough } from 'micromark-extension-gfm-strikethrough';
import { gfmTable } from 'micromark-extension-gfm-table';
import { gfmTaskListItem } from 'micromark-extension-gfm-task-list-item';
import { markUrlEnds, removeUrlEndMarkers } from '../links/urlEnds';
import { cjkEmphasisIfLoaded } from './cjkEmphasis';
import { disableMailLinks, disableUrlLinks, hasTooManyUrls, limitMarkers } from './parserLimits';

// A single tilde does not strike text through, because it is common in ranges such as "2~3 days,
// 4~5 hours".
const syntaxExtensions = [
  gfmAutolinkLiteral(),
  gfmStrikethrough({ singleTilde: false }),
  gfmTable(),
  gfmTaskListItem(),
  limitMarkers,
  disableMailLinks,
];
/**
 * Each GFM syntax above needs its counterpart here, otherwise its tokens would not become nodes.
 * The two limits need none, as they add no new token types.
 */
const treeExtensions = [
  gfmAutolinkLiteralFromMarkdown(),
  gfmStrikethroughFromMarkdown(),
  gfmTableFromMarkdown(),
  gfmTaskListItemFromMarkdown(),
];

/** Finds all link definitions, also those in lists and quotes. */
export function findDefinitions(node: Nodes): Definition[] {
  if (node.type === 'definition') return [node];
  return 'children' in node ? node.children.flatMap(findDefinitions) : [];
}

/**
 * Changes nodes in place but returns new ones for references, so the caller has to store the
 * result.
 */
function normalizeNode(node: Nodes, urls: Map<string, string>): Nodes {
  if ('children' in node) {
    node.children = node.children.map((child) =>
      normalizeNode(child, urls),
    ) as typeof node.children;
  }
  if ('value' in node) node.value = removeUrlEndMarkers(node.value);
  if ('url' in node) node.url = removeUrlEndMarkers(node.url);
  // The children were normalized above and can be moved over as they are. A reference without a
  // known definition gets an empty URL.
  if (node.type === 'linkReference') {
    return { type: 'link', url: urls.get(node.identifier) ?? '', children: node.children };
  }
  if (node.type === 'imageReference') {
    return { type: 'image', url: urls.get(node.identifier) ?? '', alt: node.alt };
  }
  return node;
}

/** Parses Markdown into a tree, in which reference links are replaced with normal links. */
export function parseMarkdown(text: string): Root {
  const emphasis = cjkEmphasisIfLoaded();
  const root = fromMarkdown(markUrlEnds(text), {
    extensions: [
      ...(emphasis ? [emphasis] : []),
      ...syntaxExtensions,
      ...(hasTooManyUrls(text) ? [disableUrlLinks] : []),
    ],
    mdastExtensions: treeExtensions,
  });
  // A Map keeps the last entry of a key, so the reversed order lets the first definition win: with
  // "[a]: x" before "[a]: y", a leads to x.
  const urls = new Map(
    findDefinitions(root)
      .toReversed()
      .map(({ identifier, url }) => [identifier, removeUrlEndMarkers(url)]),
  );
  return normalizeNode(root, urls) as Root;
}
