import { useEffect } from 'react';
import { onPageEvents } from '../../engine/pageEvents';
import { asRecord, asSentText, nonEmptyText } from '../../engine/records/coerce';
import { useStore } from '../../shell/kit/useStore';
import { type Reports, useWorkspace } from '../../shell/screens/useWorkspace';
import { openLinkedRoom } from './openLinkedRoom';
import { hasUnreadRooms, openRoom, roomTabs, useRooms } from './roomsStore';

interface RoomsSourceProps {
  onChange: (rooms: Omit<Reports, 'updates'>) => void;
}

/**
 * Reports the state of the rooms to the workspace, and closes the open room when the user opens
 * something else.
 */
export function RoomsSource({ onChange }: RoomsSourceProps) {
  const { engine } = useWorkspace();
  const isOffline = useStore(engine, (state) => state.authPhase === 'offline');
  // A link can open a room before the list of rooms has loaded.
  const hasRooms = useRooms(
    (state) => state.available || (state.openRoomId !== null && !isOffline),
  );
  const hasRoomNews = useRooms(hasUnreadRooms);
  const openRoomId = useRooms((state) => state.openRoomId);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `onChange` is a new function on each render
  useEffect(() => {
    onChange({ hasRooms, hasRoomNews, openRoomId });
  }, [hasRooms, hasRoomNews, openRoomId]);

  useEffect(
    () =>
      onPageEvents({
        'tolva:r20a': (detail) => {
          const { view, roomId, messageId, tab } = asRecord(detail);
          if (view !== 'open') return;
          const wanted = roomTabs.find((one) => one === tab);
          void openLinkedRoom(asSentText(roomId), wanted, nonEmptyText(messageId));
        },
        // The automations may already be open behind the room.
        'tolva:open-automations-590': () => openRoom(null),
      }),
    [],
  );

  // Closes the room when a conversation is selected, which would otherwise open behind it.
  useEffect(() => {
    let { selection } = engine.get();
    return engine.subscribe(() => {
      const before = selection;
      selection = engine.get().selection;
      // Ignores the first selection, which comes from loading the bot list and not from the user.
      if (before && selection !== before) openRoom(null);
    });
  }, [engine]);
  return null;
}
