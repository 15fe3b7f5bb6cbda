/*
 * Draws the middle of the workspace: an open room, the automations or the chat, with thread tabs
 * above and a side panel beside it. Navigation and reports decide which page is in front. On a
 * phone with panes the stage stays mounted while another pane is shown and is only marked as
 * hidden, so its component state survives the switch.
 */
import { memo } from 'react';
import { CanvasAvailableContext } from '../../content/chatContexts';
import { useDeviceProfile } from '../device/useDeviceProfile';
import { useR18Ui } from '../device/useR18Ui';
import { useBack } from '../kit/useBack';
import { useStore } from '../kit/useStore';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';

interface MainStageProps {
  roomId: string | null;
  isChat: boolean;
  usesPanes: boolean;
}

/**
 * The order of the checks is the priority: an open room covers both the automations and the chat.
 */
function MainStage({ roomId, isChat, usesPanes }: MainStageProps) {
  const { navigation } = useWorkspace();
  if (roomId) return <Screen name="RoomScreen" props={{ roomId, mobile: usesPanes }} />;
  if (!isChat) {
    return <Screen name="AutomationsScreen" props={{ onBack: navigation.leaveAutomations }} />;
  }
  return <Screen name="SplitStage" props={{ children: <Screen name="ChatScreen" /> }} />;
}

/** Whether the user wants a tab for each opened thread. */
function useThreadTabs(): boolean {
  const { engine, settingsStore } = useWorkspace();
  const initial = useStore(engine, (state) => state.surfaceStatus?.config?.features?.threadTabs);
  // This value is missing until a settings page has loaded it. It is newer than the initial one.
  const chosen = useStore(settingsStore, (state) => state.config?.features?.threadTabs);
  // Using ?? keeps an explicit false. With chosen missing and initial false the result is false;
  // with both missing, tabs are on.
  return chosen ?? initial ?? true;
}

/** The chat, or the page that replaces it. Renders again only for its own changes. */
export const Stage = memo(function Stage() {
  const { navigation, reports } = useWorkspace();
  const isModernUi = useR18Ui();
  const usesPanes = useDeviceProfile().capabilities.useBottomNav;
  // The selector returns a boolean, so a switch between two panes other than the chat does not
  // change its result.
  const isHidden = useStore(navigation, (state) => usesPanes && state.pane !== 'chat');
  const isChat = useStore(navigation, (state) => state.stageView === 'chat');
  const roomId = useStore(reports, (state) => (state.hasRooms ? state.openRoomId : null));
  // Going back leaves the automations only while they are in sight. In the chat, or behind another
  // phone pane, null is passed instead.
  useBack(isChat || isHidden ? null : navigation.leaveAutomations);
  const threads = useStore(navigation, (state) => state.recentSelections);
  // The hook must stay on the left of &&, so that it runs on each render. In the modern interface
  // a single thread gets no tabs; two or more do.
  const hasTabs = useThreadTabs() && (!isModernUi || threads.length > 1);
  return (
    <CanvasAvailableContext value={isChat && !roomId}>
      <div
        className="stage577"
        data-mobile-pane="chat"
        data-mobile-hidden={isHidden ? 'true' : undefined}
        aria-hidden={isHidden || undefined}
      >
        <div className="main-stage" data-has-tabs={isChat && hasTabs ? 'true' : undefined}>
          {isChat && hasTabs && <Screen name="ChatTabs" props={{ threads }} as="background" />}
          <main className="screen-content" tabIndex={-1}>
            <MainStage {...{ roomId, isChat, usesPanes }} />
          </main>
        </div>
        <Screen name="SidePanel" as="background" />
      </div>
    </CanvasAvailableContext>
  );
});
