import type { ComponentType, LazyExoticComponent, ReactNode } from 'react';
import { lazyNamed } from '../../../chat/lazyNamed';
import type { Bot, Thread } from '../../../engine/records/types';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import type { EngineState } from '../../engineState/types';
import { hasScreen } from '../../root/slots';

type Place = 'sidebar' | 'home';

interface SharingEntry {
  variant: Place;
  /** Runs before another screen opens, so that this one does not cover it. */
  onBeforeOpen?: () => void;
}

interface SlotProps {
  ShowcaseEntry: SharingEntry;
  TeamSwitcher: SharingEntry;
  PrivateBotsGate: SharingEntry;
  SharedBotBadge: { bot: Bot; compact?: boolean };
  ChiefOfStaffBadge: { compact?: boolean };
  ChiefIncidentsRow: {
    bot: Bot;
    inbox: InboxItem[];
    selectedThreadId: string | undefined;
    variant: Place;
    onOpen: (thread: Thread) => void;
  };
  ArchivedBotsList: { engine: EngineState; variant: Place };
  ThreadFolders: {
    engine: EngineState;
    bot: Bot;
    tasks: Thread[];
    renderThread: (thread: Thread) => ReactNode;
  };
  HelpMenu: { engine: EngineState };
}

type Slots = {
  [Name in keyof SlotProps]: LazyExoticComponent<ComponentType<SlotProps[Name]>> | null;
};

/**
 * What other areas show among the bots. An area that is ready puts
 * `lazyNamed(() => import('…/HelpMenu'), 'HelpMenu')` in place of the `null`; the controls that
 * lead to it follow by themselves.
 */
export const slots: Slots = {
  ShowcaseEntry: null,
  TeamSwitcher: null,
  PrivateBotsGate: null,
  SharedBotBadge: null,
  ChiefOfStaffBadge: null,
  ChiefIncidentsRow: null,
  ArchivedBotsList: null,
  ThreadFolders: lazyNamed(
    () => import('../../../chat/threads/folders/ThreadFolders'),
    'ThreadFolders',
  ),
  HelpMenu: null,
};

/** Whether the simple and the advanced view differ: only then is there something to choose. */
export const hasThreadViews = () => slots.ThreadFolders !== null || hasScreen('ThreadNavigator');
