import { memo } from 'react';
import { useStore } from '../kit/useStore';
import type { RootParts } from './rootParts';
import { Screen } from './Screen';
import { hasScreen } from './slots';
import type { Ways } from './ways';

interface StageProps {
  root: RootParts;
  ways: Ways;
  isR18: boolean;
  usesPanes: boolean;
}

function MainStage({ root, ways, usesPanes }: Omit<StageProps, 'isR18'>) {
  const { engine, wave, wave2B, navigation, reports } = root;
  const navigationMode = useStore(navigation, (state) => state.navigationMode);
  const stageView = useStore(navigation, (state) => state.stageView);
  const roomId = useStore(reports, (state) => (state.hasRooms ? state.openRoomId : null));

  if (roomId) return <Screen name="RoomScreen" props={{ engine, roomId, mobile: usesPanes }} />;
  if (stageView === 'automations') {
    return (
      <Screen name="AutomationsScreen" props={{ engine, wave, onBack: navigation.showChat }} />
    );
  }
  const chat = (
    <Screen
      name="ChatScreen"
      props={{
        engine,
        wave2B,
        onConnectAI: ways.onConnectAI,
        onOpenSettings: (tab = 'account') => ways.onOpenSettings(tab),
        onOpenTools: ways.onOpenMemory,
        onOpenApps: ways.onOpenProfileApps,
        onOpenSkills: ways.onOpenSkills,
        onOpenSearch: ways.onOpenSearch,
        onOpenInbox: ways.onOpenInbox,
        onOpenLiveScreen: ways.onShowScreen,
        onOpenProfile: ways.onOpenBot,
        navigationMode,
        onNavigationModeChange: ways.onModeChange,
      }}
    />
  );
  if (!hasScreen('SplitStage')) return chat;
  return <Screen name="SplitStage" props={{ engine, children: chat }} />;
}

/** The chat and what may stand in its place. It redraws only for changes of its own. */
export const Stage = memo(function Stage({ root, ways, isR18, usesPanes }: StageProps) {
  const { engine, wave2B, navigation } = root;
  const isHidden = useStore(navigation, (state) => usesPanes && state.pane !== 'chat');
  const isChat = useStore(navigation, (state) => state.stageView === 'chat');
  const threads = useStore(navigation, (state) => state.recentSelections);
  return (
    <div
      className="stage577"
      data-mobile-pane="chat"
      data-mobile-hidden={isHidden ? 'true' : undefined}
      aria-hidden={isHidden || undefined}
    >
      <div className="main-stage">
        {isChat && (!isR18 || threads.length > 1) && (
          <Screen name="ChatTabs" props={{ engine, threads }} as="background" />
        )}
        <main className="screen-content" tabIndex={-1}>
          <MainStage root={root} ways={ways} usesPanes={usesPanes} />
        </main>
      </div>
      <Screen name="SidePanel" props={{ engine, wave: wave2B }} as="background" />
    </div>
  );
});
