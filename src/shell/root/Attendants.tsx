import { useStore } from '../kit/useStore';
import type { RootParts } from './rootParts';
import { Screen } from './Screen';

/** Neighbours that watch the workspace and draw nothing. */
export function Attendants({ root: { engine, wave, navigation, reports } }: { root: RootParts }) {
  const enabled = useStore(engine, (state) => state.authPhase === 'connected');
  const background = { as: 'background' } as const;
  return (
    <>
      <Screen
        name="TmaAppBridge"
        {...background}
        props={{ engine, openInbox: navigation.openInbox }}
      />
      <Screen
        name="UpdateSource"
        {...background}
        props={{ enabled, onChange: (updates) => reports.set({ updates }) }}
      />
      <Screen name="SidePanelAutoOpen" {...background} props={{ engine }} />
      <Screen name="BotDoneNotifications" {...background} props={{ engine }} />
      <Screen
        name="OAuthHandoffReturn"
        {...background}
        props={{ wave, enabled, onReturn: () => navigation.open('apps') }}
      />
      <Screen
        name="RoomsSource"
        {...background}
        props={{
          onChange: ({ available, openRoomId }) => reports.set({ hasRooms: available, openRoomId }),
        }}
      />
    </>
  );
}
