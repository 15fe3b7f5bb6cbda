/*
 * Mounts the background components and ties two watchers, for archived threads and for read
 * notices, to the life of this component. It reads everything from the workspace context and
 * passes what the update source finds to the shared `reports` store. `enabled` follows the sign-in
 * without mounting anything anew.
 */
import { useEffect } from 'react';
import { useStore } from '../kit/useStore';
import { watchArchivedThreads } from '../screens/closeArchivedThread';
import { Screen } from '../screens/Screen';
import { type UpdateInfo, useWorkspace } from '../screens/useWorkspace';
import { closeReadNotices } from './closeReadNotices';
import { useDeferredRootEffects } from './deferredRootEffects';

const background = { as: 'background' } as const;

/** Components of other areas that watch the workspace and render nothing. */
export function BackgroundServices() {
  const workspace = useWorkspace();
  const { engine, navigation, reports } = workspace;
  useDeferredRootEffects(workspace);
  const enabled = useStore(engine, (state) => state.authPhase === 'connected');
  useEffect(() => watchArchivedThreads(engine, navigation), [engine, navigation]);
  // The three parts are listed singly because the object literal is new on each render. As a
  // dependency it would stop and restart the watcher every time.
  useEffect(() => closeReadNotices({ engine, navigation, reports }), [engine, navigation, reports]);
  return (
    <>
      {document.documentElement.dataset.tma && <Screen name="TmaAppBridge" {...background} />}
      <Screen
        name="UpdateSource"
        {...background}
        props={{ enabled, onChange: (updates: UpdateInfo) => reports.set({ updates }) }}
      />
      <Screen name="SidePanelAutoOpen" {...background} />
      <Screen name="BotDoneNotifications" {...background} />
      <Screen
        name="OAuthHandoffReturn"
        {...background}
        props={{ enabled, onReturn: () => navigation.open('apps') }}
      />
    </>
  );
}
