import type { Code } from 'mdast';
import type { FileChipComponent, FileLinkContext } from './fileContext';
import type { FoundFileLink } from './links/fileLinks';

/** What all blocks of a message share. */
export interface MessageContext {
  file?: FileLinkContext | undefined;
  FileChip?: FileChipComponent | undefined;
  /** Whether pages in the text are shown as pages. */
  hasPages?: boolean;
}

/** What the nodes of one block need beside themselves. */
export interface Drawing extends MessageContext {
  links: FoundFileLink[];
  /** The code whose fence is still being written. */
  openCode?: Code | undefined;
}
