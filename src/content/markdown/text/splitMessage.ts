import { markdownCompletionIfLoaded } from '../loaders';
import { relayParenLinksSeq59 } from './outsideCode';
import { type Block, resolveReferences } from './references';
import { splitStreamingBlocks } from './splitStreamingBlocks';

export interface MessageBlocks {
  blocks: Block[];
  /** The footnotes in the order of their numbers. */
  notes: Block[];
  /** Whether the last block ends in a code fence that is still being streamed. */
  isOpen: boolean;
}

const fenceLine = /^ {0,3}(?:`{3,}|~{3,})/gm;
const hasOpenFence = (block: string) => (block.match(fenceLine)?.length ?? 0) % 2 === 1;

/** Splits a message into blocks that can be parsed independently. */
export function splitMessage(text: string, isStreaming: boolean): MessageBlocks {
  const normalizedText = text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text;
  const blocks = splitStreamingBlocks(relayParenLinksSeq59(normalizedText));
  const last = blocks.at(-1);
  const isOpen = isStreaming && last !== undefined && hasOpenFence(last);
  const completion = isStreaming && markdownCompletionIfLoaded();
  if (completion && last !== undefined) blocks.splice(-1, 1, completion.completeMarkdown(last));
  return { ...resolveReferences(blocks, isStreaming), isOpen };
}
