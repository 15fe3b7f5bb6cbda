import { useEffect, useState } from 'react';
import { endFirstScreen } from '../../engine/loading/firstScreen';
import { currentDeviceProfile } from '../device/currentDevice';
import { useDeviceProfile } from '../device/useDeviceProfile';
import { findBotByThread } from '../engineState/threads/bots';
import type { EngineValues } from '../engineState/types';
import { useHistoryPlace } from '../kit/useBack';
import { useStore } from '../kit/useStore';
import type { Navigation } from '../screens/navigation';
import type { WorkspaceParts } from '../screens/useWorkspace';
import { listenToRootEvents } from './rootEvents';
import { findShortcut, shortcutKey } from './shortcuts';

function listenToShortcuts({ navigation }: WorkspaceParts): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    if (!event.metaKey && !event.ctrlKey) return;
    const run = findShortcut(
      shortcutKey(event),
      event.shiftKey,
      navigation,
      currentDeviceProfile(),
    );
    if (!run) return;
    event.preventDefault();
    run();
  };
  window.addEventListener('keydown', onKeyDown);
  return () => window.removeEventListener('keydown', onKeyDown);
}

/**
 * Collects what the user types while the code of the search is still loading, and puts it into
 * the search field.
 */
function typeAhead(navigation: Navigation): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    const { overlay, searchText } = navigation.get();
    const { key, metaKey, ctrlKey } = event;
    if (overlay !== 'search' || metaKey || ctrlKey) return;
    if (document.querySelector('dialog[open]')) return;
    event.preventDefault();
    event.stopPropagation();
    if (key === 'Escape') navigation.close();
    else if (key === 'Backspace') navigation.openSearch(searchText.slice(0, -1));
    else if (key.length === 1) navigation.openSearch(searchText + key);
  };
  window.addEventListener('keydown', onKeyDown, true);
  return () => window.removeEventListener('keydown', onKeyDown, true);
}

/** Returns to the page that has sent the user here to sign in. */
async function returnToPreviousPage(search: string): Promise<void> {
  if (!/[?&]next=/.test(search)) return;
  (await import('../boot/returnAfterSignIn')).returnAfterSignIn(search);
}

/** Whether the first screen shows its content, or has nothing to wait for. */
const isFirstScreenDrawn = (state: EngineValues) => {
  const isMissing = state.selectedLoading && state.selectedMessages.length === 0;
  return state.authPhase === 'connected'
    ? !state.loading && !isMissing
    : state.authPhase !== 'loading';
};

/** The effects of the root component, which last as long as the page. */
export function useRootEffects(workspace: WorkspaceParts): void {
  const { engine, navigation, reports } = workspace;
  const phase = useStore(engine, (state) => state.authPhase);
  const selection = useStore(engine, (state) => state.selection);
  const openRoomId = useStore(reports, (state) => state.openRoomId);
  const usesPanes = useDeviceProfile().capabilities.useBottomNav;

  const isDrawn = useStore(engine, isFirstScreenDrawn);
  useEffect(() => {
    // Runs after the browser has painted the screen.
    if (isDrawn) setTimeout(endFirstScreen);
  }, [isDrawn]);

  useEffect(() => listenToRootEvents(engine, navigation), [engine, navigation]);
  useEffect(() => typeAhead(navigation), [navigation]);

  useEffect(() => {
    if (phase === 'connected') return listenToShortcuts(workspace);
  }, [phase, workspace]);

  // Stored at the start, because signing in with a code clears the address.
  const [initialSearch] = useState(() => window.location.search);
  useEffect(() => {
    if (phase === 'connected') void returnToPreviousPage(initialSearch);
  }, [phase, initialSearch]);

  useEffect(() => navigation.onThreadSelected(selection), [selection, navigation]);
  useHistoryPlace(selection?.threadId, (threadId) => {
    const bot = findBotByThread(engine.get().bots, threadId);
    if (bot) engine.selectThread(bot.id, threadId);
    return bot !== undefined;
  });

  useEffect(() => {
    if (openRoomId) navigation.showPane('chat');
  }, [openRoomId, navigation]);

  useEffect(() => navigation.onLayoutChange(usesPanes), [usesPanes, navigation]);
}
