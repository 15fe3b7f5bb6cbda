import { createContext, useContext } from 'react';
import type { Announcement, UpdateStatus } from '../../engine/records/updates';
import type { Store } from '../../engine/store';
import type { EngineState } from '../engineState/types';
import type { SettingsStore, WorkspaceStore } from '../stores/types';
import type { Theme, ThemePreference } from '../theme/useThemePreference';
import type { Navigation } from './navigation';
import type { NavigationCallbacks } from './navigationCallbacks';

/** Information about new versions, which the `UpdateSource` component loads. */
export interface UpdateInfo {
  status: UpdateStatus;
  statusError: string | null;
  cards: Announcement[];
  feedErrors: string[];
  checking: boolean;
  refresh: () => void;
}

/** What the background components report to the root component. */
export interface Reports {
  updates: UpdateInfo | null;
  hasRooms: boolean;
  /** Whether a room has messages that the user has not read. */
  hasRoomNews: boolean;
  openRoomId: string | null;
}

export interface ThemeChoice {
  preference: ThemePreference;
  setPreference: (preference: ThemePreference) => void;
  resolved: Theme;
}

/** The stores, which live as long as the page. The objects never change. */
export interface WorkspaceParts {
  engine: EngineState;
  settingsStore: SettingsStore;
  workspaceStore: WorkspaceStore;
  navigation: Navigation;
  reports: Store<Reports>;
}

/** What a screen gets from `useWorkspace()`. The object changes only with the theme. */
export interface Workspace extends WorkspaceParts {
  /** Callbacks that open other screens. If a callback is missing, its control is hidden. */
  callbacks: NavigationCallbacks;
  theme: ThemeChoice;
}

export const WorkspaceContext = createContext<Workspace | null>(null);

export function useWorkspace(): Workspace {
  const workspace = useContext(WorkspaceContext);
  if (!workspace) throw new Error('useWorkspace() works only inside the workspace.');
  return workspace;
}
