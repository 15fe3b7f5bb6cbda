/*
 * Gathers what the sidebar needs from the engine, navigation and reports stores and hands it to
 * one of two sidebar screens. Each useStore call picks a single value, and the callbacks come
 * ready-made from the ways object. Both screens get the same basic props, so a change to them
 * reaches both versions.
 */
import { useStore } from '../kit/useStore';
import { ownerLabels } from './owner';
import type { RootParts } from './rootParts';
import { Screen } from './Screen';
import type { Ways } from './ways';

interface SidebarProps {
  root: RootParts;
  ways: Ways;
  isR18: boolean;
}

export function Sidebar({ root, ways, isR18 }: SidebarProps) {
  const { engine, wave, wave2B, navigation, reports } = root;
  const session = useStore(engine, (state) => state.session);
  const cloudSession = useStore(engine, (state) => state.cloudSession);
  const mode = useStore(navigation, (state) => state.navigationMode);
  const showMainBot = useStore(navigation, (state) => state.showMainBot);
  const automationsOpen = useStore(navigation, (state) => state.stageView === 'automations');
  // Before the first update report this is null, which becomes updateAvailable false and an
  // undefined severity below.
  const update = useStore(reports, (state) => state.updates?.status ?? null);

  const props = {
    engine,
    wave2B,
    mode,
    onModeChange: ways.onModeChange,
    showMainBot,
    onCreate: ways.onCreate,
    onOpenSearch: ways.onOpenSearch,
    onOpenApps: ways.onOpenApps,
    onOpenInbox: ways.onOpenInbox,
    onOpenSettings: ways.onOpenSettings,
    onOpenProfile: ways.onOpenProfile,
    onOpenUpdates: ways.onOpenUpdates,
    updateAvailable: update?.updateAvailable ?? false,
    updateSeverity: update?.severity,
    onOpenAutomations: ways.onOpenAutomations,
    automationsOpen,
    onOpenMemory: ways.onOpenMemory,
  };
  // Only the classic sidebar gets wave; only the other one gets the owner labels and the bot
  // settings callback.
  if (!isR18) return <Screen name="ClassicBotSidebar" props={{ ...props, wave }} />;
  return (
    <Screen
      name="BotSidebar"
      props={{
        ...props,
        ...ownerLabels(session, cloudSession),
        onOpenBotSettings: ways.onOpenBotSettings,
      }}
    />
  );
}
