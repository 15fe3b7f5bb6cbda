import { completionIfLoaded } from '../loaders';
import { relayParenLinksSeq59 } from './outsideCode';
import { type Block, resolveReferences } from './references';
import { splitStreamingBlocks } from './splitStreamingBlocks';

export interface MessageBlocks {
  blocks: Block[];
  /** What the numbers in the text refer to, in their order. */
  notes: Block[];
  /** Whether the last block ends in a fence that is still being written. */
  isOpen: boolean;
}

const fenceLine = /^ {0,3}(?:`{3,}|~{3,})/gm;
const hasOpenFence = (block: string) => (block.match(fenceLine)?.length ?? 0) % 2 === 1;

/** Cuts a message into blocks that can each be read alone. */
export function readMessage(text: string, isStreaming: boolean): MessageBlocks {
  const lines = text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text;
  const blocks = splitStreamingBlocks(relayParenLinksSeq59(lines));
  const last = blocks.at(-1);
  const isOpen = isStreaming && last !== undefined && hasOpenFence(last);
  const completion = isStreaming && completionIfLoaded();
  if (completion && last !== undefined) blocks.splice(-1, 1, completion.completeMarkdown(last));
  return { ...resolveReferences(blocks, isStreaming), isOpen };
}
