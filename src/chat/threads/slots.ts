import type { ComponentType, LazyExoticComponent } from 'react';
import type { Bot, Thread } from '../../engine/records/types';
import type { InboxItem } from '../../engine/records/workspaceTypes';
import type { EngineState } from '../../shell/engineState/types';

interface SlotProps {
  /** The threads in which the main bot tells of failures. */
  ChiefIncidentsRow: {
    bot: Bot;
    inbox: InboxItem[];
    selectedThreadId: string | undefined;
    variant: 'navigator';
    onOpen: (thread: Thread) => void;
  };
  ArchiveBotControl: { engine: EngineState; bot: Bot; onArchived: () => void };
}

type Slots = {
  [Name in keyof SlotProps]: LazyExoticComponent<ComponentType<SlotProps[Name]>> | null;
} & {
  /** Whether this workspace can open rooms. */
  hasRooms: (() => boolean) | null;
};

/** What other areas show among the threads; a control that would lead to a `null` is left out. */
export const slots: Slots = {
  ChiefIncidentsRow: null,
  ArchiveBotControl: null,
  hasRooms: null,
};
