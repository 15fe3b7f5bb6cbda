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
import { endAddresses, withoutAddressEnds } from '../links/addressEnd';
import { cjkEmphasisIfLoaded } from './cjkEmphasis';
import { hasEndlessAddress, limitMarks, withoutAddresses, withoutMail } from './limits';

// "2~3 days, 4~5 hours" strikes nothing out.
const syntax = [
  gfmAutolinkLiteral(),
  gfmStrikethrough({ singleTilde: false }),
  gfmTable(),
  gfmTaskListItem(),
  limitMarks,
  withoutMail,
];
const tree = [
  gfmAutolinkLiteralFromMarkdown(),
  gfmStrikethroughFromMarkdown(),
  gfmTableFromMarkdown(),
  gfmTaskListItemFromMarkdown(),
];

/** The links that a text defines by name, also those in its lists and quotes. */
export function findDefinitions(node: Nodes): Definition[] {
  if (node.type === 'definition') return [node];
  return 'children' in node ? node.children.flatMap(findDefinitions) : [];
}

function tidy(node: Nodes, addresses: Map<string, string>): Nodes {
  if ('children' in node) {
    node.children = node.children.map((child) => tidy(child, addresses)) as typeof node.children;
  }
  if ('value' in node) node.value = withoutAddressEnds(node.value);
  if ('url' in node) node.url = withoutAddressEnds(node.url);
  if (node.type === 'linkReference') {
    return { type: 'link', url: addresses.get(node.identifier) ?? '', children: node.children };
  }
  if (node.type === 'imageReference') {
    return { type: 'image', url: addresses.get(node.identifier) ?? '', alt: node.alt };
  }
  return node;
}

/** The tree of a text, in which links by name are links. */
export function parseMarkdown(text: string): Root {
  const emphasis = cjkEmphasisIfLoaded();
  const root = fromMarkdown(endAddresses(text), {
    extensions: [
      ...(emphasis ? [emphasis] : []),
      ...syntax,
      ...(hasEndlessAddress(text) ? [withoutAddresses] : []),
    ],
    mdastExtensions: tree,
  });
  const addresses = new Map(
    findDefinitions(root)
      .toReversed()
      .map(({ identifier, url }) => [identifier, withoutAddressEnds(url)]),
  );
  return tidy(root, addresses) as Root;
}
