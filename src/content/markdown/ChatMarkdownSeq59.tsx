import { memo, startTransition, useEffect, useMemo, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import type { FileChipComponent, FileLinkContext } from './fileContext';
import { splitFileLinks, unwrapFileImages } from './links/fileLinks';
import { markdownCompletionIfLoaded } from './loaders';
import { PlainParagraphs } from './PlainParagraphs';
import { useCjkEmphasis } from './parse/cjkEmphasis';
import { findLastCode, parseBlock, parseFence } from './parse/parseBlock';
import type { MessageContext } from './renderContext';
import { renderNode, renderNodes } from './renderNode';
import { relayParenLinksSeq59 } from './text/outsideCode';
import { type Block, resolveReferences } from './text/references';
import { splitStreamingBlocks } from './text/splitStreamingBlocks';

interface MessageBlocks {
  blocks: Block[];
  /** The footnotes in the order of their numbers. */
  notes: Block[];
  /** Whether the last block ends in a code fence that is still being streamed. */
  isOpen: boolean;
}

const fenceLine = /^ {0,3}(?:`{3,}|~{3,})/gm;
const hasOpenFence = (block: string) => (block.match(fenceLine)?.length ?? 0) % 2 === 1;

/** Splits a message into blocks that can be parsed independently. */
function splitMessage(text: string, isStreaming: boolean): MessageBlocks {
  const normalizedText = text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text;
  const blocks = splitStreamingBlocks(relayParenLinksSeq59(normalizedText));
  const last = blocks.at(-1);
  const isOpen = isStreaming && last !== undefined && hasOpenFence(last);
  const completion = isStreaming && markdownCompletionIfLoaded();
  if (completion && last !== undefined) blocks.splice(-1, 1, completion.completeMarkdown(last));
  return { ...resolveReferences(blocks, isStreaming), isOpen };
}

/** The number of characters that can be rendered at once without a noticeable delay. */
const initialRenderLimit = 60_000;
/** Text beyond this number of characters is shown as plain text. */
const maxRenderLimit = 150_000;
/** Each block takes as long to render as this number of characters, in addition to its text. */
const blockCost = 60;
/**
 * Each dollar sign takes as long to render as this number of characters. A formula has two or
 * more and is as expensive as a line of text.
 */
const dollarCost = 40;

const withPages: MessageContext = { hasPages: true };
const withoutPages: MessageContext = { hasPages: false };

const getRenderCost = ({ text: block }: Block) => {
  const dollars = block.startsWith('```') ? 0 : block.split('$').length - 1;
  return block.length + blockCost + dollars * dollarCost;
};

const joinBlocks = (blocks: Block[]) => blocks.map(({ text }) => text).join('\n\n');

/** Counts the leading blocks that can be rendered within the limit. */
function countBlocksWithinLimit(blocks: Block[], limit: number): number {
  let left = limit;
  const end = blocks.findIndex((block) => {
    left -= getRenderCost(block);
    return left < 0;
  });
  return end < 0 ? blocks.length : end;
}

interface MarkdownBlockProps extends Block {
  /** Whether the block ends in a code fence that is still being streamed. */
  isOpen: boolean;
  context: MessageContext;
}

/**
 * Renders one top-level block of a message. It is memoized, so only changed blocks are parsed
 * again.
 */
const MarkdownBlock = memo(function MarkdownBlock({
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

export interface ChatMarkdownProps {
  text: string;
  streaming?: boolean;
  file?: FileLinkContext | undefined;
  FileChip?: FileChipComponent | undefined;
  hasPages?: boolean | undefined;
}

export function ChatMarkdownSeq59({
  text,
  streaming = false,
  file,
  FileChip,
  hasPages = false,
}: ChatMarkdownProps) {
  const { t } = useI18n();
  const { blocks, notes, isOpen } = useMemo(() => splitMessage(text, streaming), [text, streaming]);
  const context = useMemo(() => ({ file, FileChip, hasPages }), [file, FileChip, hasPages]);

  // A very long message is rendered in two steps, so that the page stays responsive.
  const [isFullyRendered, setFullyRendered] = useState(
    () => countBlocksWithinLimit(blocks, initialRenderLimit) === blocks.length,
  );
  useEffect(() => {
    if (!isFullyRendered) startTransition(() => setFullyRendered(true));
  }, [isFullyRendered]);
  const renderedCount = countBlocksWithinLimit(
    blocks,
    isFullyRendered ? maxRenderLimit : initialRenderLimit,
  );

  const sharedContext = hasPages ? withPages : withoutPages;
  // The files are only known when the message is complete. Blocks without file links get a
  // constant context, so that they don't render again then.
  const getContext = ({ text: block }: Block) =>
    block.includes('file://') ? context : sharedContext;

  return (
    <>
      {blocks.slice(0, renderedCount).map((block, position) => (
        <MarkdownBlock
          // biome-ignore lint/suspicious/noArrayIndexKey: while an answer streams, blocks are only added at the end
          key={position}
          {...block}
          isOpen={isOpen && position === blocks.length - 1}
          context={getContext(block)}
        />
      ))}
      {renderedCount < blocks.length && (
        <PlainParagraphs text={joinBlocks(blocks.slice(renderedCount))} />
      )}
      {notes.length > 0 && (
        <section className="message-notes" aria-label={t('Сноски')}>
          <ol className="message-list-seq58">
            {notes.map((note, position) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: footnotes are identified by their position
              <li key={position}>
                <MarkdownBlock {...note} isOpen={false} context={getContext(note)} />
              </li>
            ))}
          </ol>
        </section>
      )}
    </>
  );
}
