/*
 * Mounts the components that watch the workspace and starts the late root effects beside them.
 * Engine, navigation and reports come from the workspace context, so this has to be rendered
 * inside its provider. The update source and the room source write to separate fields of the
 * shared `reports` store, where other parts of the shell read them.
 */
import { useEffect } from 'react';
import { useStore } from '../kit/useStore';
import { followArchive } from '../screens/leaveThread';
import { Screen } from '../screens/Screen';
import { type Reports, type UpdateInfo, useWorkspace } from '../screens/useWorkspace';
import { useLateRootEffects } from './lateRootEffects';

const background = { as: 'background' } as const;
const roomEvents = ['tolva:r20a'] as const;

/** Neighbours that watch the workspace and draw nothing. */
export function Attendants() {
  const workspace = useWorkspace();
  const { engine, navigation, reports } = workspace;
  useLateRootEffects(workspace);
  // False in every phase but 'connected', so the update source and the OAuth return are mounted
  // before the sign-in and switched on by this prop.
  const enabled = useStore(engine, (state) => state.authPhase === 'connected');
  useEffect(() => followArchive(engine, navigation), [engine, navigation]);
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
      <Screen
        name="RoomsSource"
        opensOn={roomEvents}
        {...background}
        props={{ onChange: (rooms: Omit<Reports, 'updates'>) => reports.set(rooms) }}
      />
    </>
  );
}
