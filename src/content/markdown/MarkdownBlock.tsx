import { memo } from 'react';
import type { MessageContext } from './drawing';
import { drawNode, drawNodes } from './drawNode';
import { splitFileLinks, unwrapFileImages } from './links/fileLinks';
import { PlainParagraphs } from './PlainParagraphs';
import { findLastCode, readBlock, readFence } from './parse/readBlock';

interface MarkdownBlockProps {
  text: string;
  /** Whether the block ends in a fence that is still being written. */
  isOpen: boolean;
  context: MessageContext;
}

/** One top-level block. It is read and drawn again only when its own text has changed. */
export const MarkdownBlock = memo(function MarkdownBlock({
  text,
  isOpen,
  context,
}: MarkdownBlockProps) {
  const fence = readFence(text);
  if (fence)
    return drawNode(fence, { ...context, links: [], openCode: isOpen ? fence : undefined });

  const hasFiles = context.file && text.includes('file://');
  const marked = hasFiles ? splitFileLinks(text) : { text, links: [] };
  const root = readBlock(unwrapFileImages(marked.text));
  if (!root) return <PlainParagraphs text={text} />;
  return drawNodes(root.children, {
    ...context,
    links: marked.links,
    openCode: isOpen ? findLastCode(root) : undefined,
  });
});
