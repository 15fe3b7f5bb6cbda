import { hasSettingsPage } from '../../shell/screens/settingsPages';
import { hasScreen } from '../../shell/screens/table';
import type { SearchEntry } from './entries';

/** What has to be there for a command to do something. */
const needs: Record<string, () => boolean> = {
  'tolva:open-computer-590': () => hasScreen('ComputerTab'),
  'tolva:open-memory-590': () => hasScreen('MemoryPanel'),
  'tolva:open-automations-590': () => hasScreen('AutomationsScreen'),
  'tolva:open-shortcuts': () => hasScreen('HelpMenu'),
};

/** Whether a setting, command or file leads somewhere here. */
export const isOffered = ({ command590, settingTab = '' }: SearchEntry): boolean =>
  command590 ? (needs[command590]?.() ?? true) : hasSettingsPage(settingTab);
