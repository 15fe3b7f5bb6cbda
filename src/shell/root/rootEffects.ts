import { useEffect, useState } from 'react';
import { endFirstScreen } from '../../engine/loading/firstScreen';
import { currentDeviceProfile } from '../device/currentDevice';
import { useDeviceProfile } from '../device/useDeviceProfile';
import { botOfThread } from '../engineState/threads/bots';
import type { EngineValues } from '../engineState/types';
import { usePlace } from '../kit/useBack';
import { useStore } from '../kit/useStore';
import type { WorkspaceParts } from '../screens/useWorkspace';
import { listenToRootEvents } from './rootEvents';
import { findShortcut, shortcutKey } from './shortcuts';
import { typeAhead } from './typeAhead';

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

/** A page that needs a session has sent the user here, and waits to be gone on with. */
async function goBackAfterSignIn(search: string): Promise<void> {
  if (!/[?&]next=/.test(search)) return;
  (await import('../boot/returnAfterSignIn')).returnAfterSignIn(search);
}

/** What this page opened with can be read, or there is nothing to wait for. */
const isFirstScreenDrawn = (state: EngineValues) => {
  const isMissing = state.selectedLoading && state.selectedMessages.length === 0;
  return state.authPhase === 'connected'
    ? !state.loading && !isMissing
    : state.authPhase !== 'loading';
};

/** What the root does beside drawing, for as long as the page lives. */
export function useRootEffects(workspace: WorkspaceParts): void {
  const { engine, navigation, reports } = workspace;
  const phase = useStore(engine, (state) => state.authPhase);
  const selection = useStore(engine, (state) => state.selection);
  const openRoomId = useStore(reports, (state) => state.openRoomId);
  const usesPanes = useDeviceProfile().capabilities.useBottomNav;

  const isDrawn = useStore(engine, isFirstScreenDrawn);
  useEffect(() => {
    // After the picture, not before it.
    if (isDrawn) setTimeout(endFirstScreen);
  }, [isDrawn]);

  useEffect(() => listenToRootEvents(engine, navigation), [engine, navigation]);
  useEffect(() => typeAhead(navigation), [navigation]);

  useEffect(() => {
    if (phase === 'connected') return listenToShortcuts(workspace);
  }, [phase, workspace]);

  // A sign-in with a code cleans the address.
  const [openedWith] = useState(() => window.location.search);
  useEffect(() => {
    if (phase === 'connected') void goBackAfterSignIn(openedWith);
  }, [phase, openedWith]);

  useEffect(() => navigation.followSelection(selection), [selection, navigation]);
  usePlace(selection?.threadId, (threadId) => {
    const bot = botOfThread(engine.get().bots, threadId);
    if (bot) engine.selectThread(bot.id, threadId);
    return bot !== undefined;
  });

  useEffect(() => {
    if (openRoomId) navigation.showPane('chat');
  }, [openRoomId, navigation]);

  useEffect(() => navigation.followLayout(usesPanes), [usesPanes, navigation]);
}
