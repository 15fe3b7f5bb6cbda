import { memo } from 'react';
import { splitFileLinks, unwrapFileImages } from './links/fileLinks';
import { PlainParagraphs } from './PlainParagraphs';
import { useCjkEmphasis } from './parse/cjkEmphasis';
import { findLastCode, parseBlock, parseFence } from './parse/parseBlock';
import type { MessageContext } from './renderContext';
import { renderNode, renderNodes } from './renderNode';
import type { Block } from './text/references';

interface MarkdownBlockProps extends Block {
  /** Whether the block ends in a code fence that is still being streamed. */
  isOpen: boolean;
  context: MessageContext;
}

/**
 * Renders one top-level block of a message. It is memoized, so only changed blocks are parsed
 * again.
 */
export const MarkdownBlock = memo(function MarkdownBlock({
  text,
  definitions,
  isOpen,
  context,
}: MarkdownBlockProps) {
  useCjkEmphasis(text);
  const fence = parseFence(text);
  if (fence)
    return renderNode(fence, { ...context, links: [], openCode: isOpen ? fence : undefined });

  const hasFiles = context.file && text.includes('file://');
  const textWithMarkers = hasFiles ? splitFileLinks(text) : { text, links: [] };
  const root = parseBlock(unwrapFileImages(textWithMarkers.text), definitions);
  if (!root) return <PlainParagraphs text={text} />;
  return renderNodes(root.children, {
    ...context,
    links: textWithMarkers.links,
    openCode: isOpen ? findLastCode(root) : undefined,
  });
});
