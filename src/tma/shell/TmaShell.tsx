import { ArrowLeft } from 'lucide-react';
import { type ReactElement, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { openComputersView } from '../../computers/shared/openComputersView';
import { CANVAS_OPEN_EVENT } from '../../content/canvas/openCanvas';
import { emitPageEvent, onPageEvent } from '../../engine/pageEvents';
import { readAppState } from '../appState';
import {
  addRecentCanvas,
  findCanvas,
  readRecentCanvases,
  saveRecentCanvases,
} from '../recentCanvas';
import type { StartRoute, TabId } from '../startRoute';
import type { TmaBridge } from '../TmaBridge';
import { CanvasTab } from '../tabs/CanvasTab';
import { MoreTab } from '../tabs/MoreTab';
import { ScreensTab } from '../tabs/ScreensTab';
import { TasksTab } from '../tabs/TasksTab';
import { useTmaText } from '../useTmaText';
import { BotChips } from './BotChips';
import { showCanvas } from './showCanvas';
import { TabBar, tabs } from './TabBar';
import { useAppLayer } from './useAppLayer';
import { closeTopWindow, hasOpenWindow, whenWorkspaceIsReady } from './workspaceWindows';

function useBackButton(bridge: TmaBridge, isVisible: boolean, onBack: () => void): void {
  const latestOnBack = useRef(onBack);
  useLayoutEffect(() => {
    latestOnBack.current = onBack;
  });
  useEffect(() => bridge.on('back_button_pressed', () => latestOnBack.current()), [bridge]);
  useEffect(() => bridge.showBackButton(isVisible), [bridge, isVisible]);
}

interface TmaShellProps {
  bridge: TmaBridge;
  route: StartRoute;
  /** The workspace. It stays mounted, whichever tab is open. */
  app: ReactElement;
}

function useAppState() {
  const [state, setState] = useState(readAppState);
  useEffect(() => onPageEvent('tolva:tma73-state', () => setState(readAppState())), []);
  return state;
}

export function TmaShell({ bridge, route, app }: TmaShellProps) {
  const getText = useTmaText();
  const state = useAppState();
  const [tab, setTab] = useState(route.tab);
  /** The selected routine or computer of the current tab. */
  const [picked, setPicked] = useState(route.kind === 'screen' ? (route.id ?? null) : null);
  const [recent, setRecent] = useState(readRecentCanvases);
  const [requestedCanvas, setRequestedCanvas] = useState(
    route.kind === 'canvas' ? (route.id ?? null) : null,
  );
  const { isInFront, hasWindow, hasDialog, openInApp, leave } = useAppLayer();

  useEffect(
    () =>
      onPageEvent(CANVAS_OPEN_EVENT, (opened) =>
        setRecent((list) => addRecentCanvas(list, opened)),
      ),
    [],
  );
  useEffect(() => saveRecentCanvases(recent), [recent]);

  const openWindow = (action: () => void) => {
    bridge.haptic('light');
    openInApp(action);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: the start parameter is handled only once
  useEffect(() => {
    const { kind, id = '' } = route;
    if (kind === 'bot') {
      return whenWorkspaceIsReady(() => emitPageEvent('tolva:tma73-select-bot', { botId: id }));
    }
    if (kind === 'screen') openWindow(() => openComputersView('live', id));
    if (kind === 'connectors') openWindow(() => emitPageEvent('tolva:open-apps-589'));
    const canvas = kind === 'canvas' && findCanvas(recent, id);
    if (canvas) openWindow(() => showCanvas(canvas));
  }, []);

  const goToChat = (open: () => void) => {
    setTab('chat');
    leave();
    // Renders the new tab first, because opening another chat can block a slow phone for a
    // moment.
    requestAnimationFrame(() => setTimeout(open));
  };
  const openChat = (botId: string, threadId?: string) =>
    goToChat(() =>
      emitPageEvent('tolva:tma73-select-bot', { botId, ...(threadId && { threadId }) }),
    );
  const openRoom = (roomId: string, messageId: string) =>
    goToChat(() => emitPageEvent('tolva:r20a', { view: 'open', roomId, messageId }));
  const openTab = (id: TabId) => {
    bridge.haptic('selection');
    if (isInFront || hasWindow) closeTopWindow();
    leave();
    setPicked(null);
    setTab(id);
  };

  // The panel of a tab is hidden while a dialog is open. It would otherwise cover the dialog, and
  // the dialog would block all taps.
  const hasPanel = tab !== 'chat' && !isInFront && !hasDialog;
  useBackButton(bridge, isInFront || hasWindow || picked !== null || tab !== 'chat', () => {
    bridge.haptic('light');
    if (isInFront || hasWindow) {
      closeTopWindow();
      if (!hasOpenWindow()) leave();
    } else if (picked !== null) setPicked(null);
    else setTab('chat');
  });

  const selection = { picked, onPick: setPicked };
  const actions = { openInApp: openWindow, openChat, openRoom };
  return (
    <div
      className="tma73-root"
      data-tma73-tab={tab}
      data-tma73-app-layer={isInFront ? '1' : undefined}
    >
      <header className="tma73-top" data-tma73-top="">
        <button
          type="button"
          className="tma73-back-tg"
          data-tma73-back-telegram=""
          aria-label={getText('Вернуться в чат Telegram')}
          onClick={() => {
            bridge.haptic('light');
            bridge.closeToChat();
          }}
        >
          <ArrowLeft aria-hidden />
          <span>{'Telegram'}</span>
        </button>
        {hasPanel ? (
          <h1 className="tma73-top__title">{getText(tabs[tab].label)}</h1>
        ) : (
          <BotChips
            state={state}
            onPick={(botId) => {
              bridge.haptic('selection');
              openChat(botId);
            }}
          />
        )}
      </header>
      <div className="tma73-app" data-tma73-app="" aria-hidden={hasPanel}>
        {app}
      </div>
      {hasPanel && (
        <main className="tma73-panel" data-tma73-panel={tab}>
          {tab === 'tasks' && (
            <TasksTab bridge={bridge} state={state} {...selection} {...actions} />
          )}
          {tab === 'screens' && (
            <ScreensTab
              bridge={bridge}
              botId={state?.botId}
              {...selection}
              openInApp={openWindow}
            />
          )}
          {tab === 'canvas' && (
            <CanvasTab
              recent={recent}
              requestedId={requestedCanvas}
              onDismiss={() => setRequestedCanvas(null)}
              {...actions}
            />
          )}
          {tab === 'more' && <MoreTab bridge={bridge} openInApp={openWindow} />}
        </main>
      )}
      <TabBar
        current={tab}
        isBusy={state?.bots.some(({ busy }) => busy) ?? false}
        onOpen={openTab}
      />
    </div>
  );
}
