import { memo } from 'react';
import type { MessageContext } from './drawing';
import { drawNode, drawNodes } from './drawNode';
import { splitFileLinks, unwrapFileImages } from './links/fileLinks';
import { PlainParagraphs } from './PlainParagraphs';
import { useCjkEmphasis } from './parse/cjkEmphasis';
import { findLastCode, readBlock, readFence } from './parse/readBlock';
import type { Block } from './text/references';

interface MarkdownBlockProps extends Block {
  /** Whether the block ends in a fence that is still being written. */
  isOpen: boolean;
  context: MessageContext;
}

/** One top-level block. It is read and drawn again only when its own text has changed. */
export const MarkdownBlock = memo(function MarkdownBlock({
  text,
  definitions,
  isOpen,
  context,
}: MarkdownBlockProps) {
  useCjkEmphasis(text);
  const fence = readFence(text);
  if (fence)
    return drawNode(fence, { ...context, links: [], openCode: isOpen ? fence : undefined });

  const hasFiles = context.file && text.includes('file://');
  const marked = hasFiles ? splitFileLinks(text) : { text, links: [] };
  const root = readBlock(unwrapFileImages(marked.text), definitions);
  if (!root) return <PlainParagraphs text={text} />;
  return drawNodes(root.children, {
    ...context,
    links: marked.links,
    openCode: isOpen ? findLastCode(root) : undefined,
  });
});
