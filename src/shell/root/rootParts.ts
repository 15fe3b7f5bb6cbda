import type { Store } from '../../engine/store';
import type { EngineState } from '../engineState/types';
import type { SettingsStore, WorkspaceStore } from '../stores/types';
import type { Theme, ThemePreference } from '../theme/useThemePreference';
import type { Navigation } from './navigation';
import type { UpdateInfo } from './slotProps';

/** What background parts of the workspace tell the root. */
export interface Reports {
  updates: UpdateInfo | null;
  hasRooms: boolean;
  openRoomId: string | null;
}

/** The stores that live as long as the page. Their object never changes. */
export interface RootParts {
  engine: EngineState;
  wave: SettingsStore;
  wave2B: WorkspaceStore;
  navigation: Navigation;
  reports: Store<Reports>;
}

export interface ThemeChoice {
  preference: ThemePreference;
  setPreference: (preference: ThemePreference) => void;
  resolved: Theme;
}
