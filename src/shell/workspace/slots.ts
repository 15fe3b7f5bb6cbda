import type { ComponentType, LazyExoticComponent } from 'react';
import type { EngineState } from '../engineState/types';

interface PageProps {
  engine: EngineState;
}

interface SlotProps {
  BotsGrid: PageProps & { onOpenChat: () => void; onConnectAI: () => void };
  AutopilotPage: PageProps;
  MemoryPanel: PageProps;
  MemoryOverview: PageProps;
}

type Slots = {
  [Name in keyof SlotProps]: LazyExoticComponent<ComponentType<SlotProps[Name]>> | null;
} & {
  /** The settings have a page of imports. */
  hasImportSettings: boolean;
};

/** Pages that the area of the bots brings. The window offers each as soon as it exists. */
export const slots: Slots = {
  BotsGrid: null,
  AutopilotPage: null,
  MemoryPanel: null,
  MemoryOverview: null,
  hasImportSettings: false,
};

/** What the way to this window is called: by its page of memory, as soon as there is one. */
export const workspaceTitle = (): string => (slots.MemoryPanel ? 'mv4.memory_row' : 'Инструменты');
