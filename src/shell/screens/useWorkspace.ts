import { createContext, useContext } from 'react';
import type { Announcement, UpdateStatus } from '../../engine/records/updates';
import type { Store } from '../../engine/store';
import type { EngineState } from '../engineState/types';
import type { SettingsStore, WorkspaceStore } from '../stores/types';
import type { Theme, ThemePreference } from '../theme/useThemePreference';
import type { Navigation } from './navigation';
import type { Ways } from './ways';

/** What is known of newer versions; the source of updates fills it. */
export interface UpdateInfo {
  status: UpdateStatus;
  statusError: string | null;
  cards: Announcement[];
  feedErrors: string[];
  checking: boolean;
  refresh: () => void;
}

/** What background parts of the workspace tell the root. */
export interface Reports {
  updates: UpdateInfo | null;
  hasRooms: boolean;
  /** Somebody has written in a room since the viewer read it. */
  hasRoomNews: boolean;
  openRoomId: string | null;
}

export interface ThemeChoice {
  preference: ThemePreference;
  setPreference: (preference: ThemePreference) => void;
  resolved: Theme;
}

/** The stores that live as long as the page. Their objects never change. */
export interface WorkspaceParts {
  engine: EngineState;
  settingsStore: SettingsStore;
  workspaceStore: WorkspaceStore;
  navigation: Navigation;
  reports: Store<Reports>;
}

/** What every screen may need. It changes only with the theme and the layout of the page. */
export interface Workspace extends WorkspaceParts {
  /** The ways to other screens; one that leads nowhere is missing, and its control with it. */
  ways: Ways;
  theme: ThemeChoice;
}

export const WorkspaceContext = createContext<Workspace | null>(null);

export function useWorkspace(): Workspace {
  const workspace = useContext(WorkspaceContext);
  if (!workspace) throw new Error('Only the workspace shows this component.');
  return workspace;
}
