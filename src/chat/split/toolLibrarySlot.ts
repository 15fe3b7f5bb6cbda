import type { ComponentType } from 'react';
import type { Message } from '../../engine/records/types';

interface ToolLibrary {
  LibraryPanelSeq78: ComponentType<{
    onClose: () => void;
    initialTab: string;
    threadJson: string | null;
    accountId: string | null;
  }>;
  /** The newest data that a thread shows. */
  lastJsonBlock: (messages: Message[]) => string | null;
}

/** The dialog of saved tools. Null as long as the client has none. */
export const loadToolLibrary: (() => Promise<ToolLibrary>) | null = () =>
  import('../../content/library/LibraryPanelSeq78');
