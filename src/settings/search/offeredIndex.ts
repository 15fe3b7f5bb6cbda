import { neighbours } from '../../shell/screens/neighbours';
import { hasSettingsPage } from '../../shell/screens/settingsPages';
import { hasScreen } from '../../shell/screens/table';
import type { SearchEntry } from './entries';
import { SETTINGS_SEARCH_INDEX } from './settingsIndex';

/** What has to be there for a command to do something. */
const needs: Record<string, () => boolean> = {
  'tolva:open-files-panel-590': () => neighbours.sidePanel !== null,
  'tolva:open-computer-590': () => neighbours.sidePanel !== null,
  'tolva:open-activity-590': () => neighbours.sidePanel !== null,
  'tolva:open-memory-590': () => hasScreen('MemoryPanel'),
  'tolva:open-automations-590': () => hasScreen('AutomationsScreen'),
  'tolva:open-shortcuts': () => hasScreen('HelpMenu'),
};

/** The settings and commands that lead somewhere here. */
export const offeredIndex = (): SearchEntry[] =>
  SETTINGS_SEARCH_INDEX.filter(({ command590, settingTab = '' }) =>
    command590 ? (needs[command590]?.() ?? true) : hasSettingsPage(settingTab),
  );
