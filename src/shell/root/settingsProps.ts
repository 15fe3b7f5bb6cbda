import { useStore } from '../kit/useStore';
import type { RootParts, ThemeChoice } from './rootParts';
import type { Ways } from './ways';

/** What the settings get, whether they stand in a window or in a pane. */
export function useSettingsProps(root: RootParts, ways: Ways, theme: ThemeChoice) {
  const { engine, wave, wave2B, navigation, reports } = root;
  const { settingsTab, sidebarColor, showMainBot, navigationMode } = useStore(
    navigation,
    (state) => state,
  );
  const updateStatus = useStore(reports, (state) => state.updates);
  const shell = {
    engine,
    wave,
    wave2B,
    theme: theme.preference,
    setTheme: theme.setPreference,
    tab: settingsTab,
    onTab: navigation.setSettingsTab,
    sidebarColor,
    onSidebarColor: (color: typeof sidebarColor) => navigation.prefer({ sidebarColor: color }),
    showMainBot,
    onShowMainBot: (isShown: boolean) => navigation.prefer({ showMainBot: isShown }),
    updateStatus,
    onOpenUpdates: ways.onOpenUpdates,
  };
  const home = {
    ...shell,
    onOpenApps: ways.onOpenApps,
    onOpenMemoryV4: ways.onOpenMemory,
    modeV4: navigationMode,
    onModeChangeV4: ways.onModeChange,
  };
  return { shell, home };
}
