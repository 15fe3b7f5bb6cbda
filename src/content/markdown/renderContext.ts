import type { Code } from 'mdast';
import type { FileChipComponent, FileLinkContext } from './fileContext';
import type { FoundFileLink } from './links/fileLinks';

/** The render options that all blocks of a message share. */
export interface MessageContext {
  file?: FileLinkContext | undefined;
  FileChip?: FileChipComponent | undefined;
  /** Whether HTML pages in the message are rendered as pages instead of code. */
  hasPages?: boolean;
}

/** The render options of a single block. */
export interface RenderContext extends MessageContext {
  links: FoundFileLink[];
  /** The code block that is still being streamed. */
  openCode?: Code | undefined;
}
