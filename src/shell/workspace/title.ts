import { hasScreen } from '../screens/table';

/** What the way to the window with the tools is called: by its page of memory, where it has one. */
export const workspaceTitle = (): string =>
  hasScreen('MemoryPanel') ? 'Инструменты и память' : 'Инструменты';
