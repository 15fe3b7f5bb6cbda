import { useEffect } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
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
  const { engine, navigation } = useWorkspace();
  const isOffline = useStore(engine, (state) => state.authPhase === 'offline');
  // A link can open a room before the list of rooms has loaded.
  const hasRooms = useRooms(
    (state) => state.available || (state.openRoomId !== null && !isOffline),
  );
  const hasRoomNews = useRooms(hasUnreadRooms);
  const openRoomId = useRooms((state) => state.openRoomId);
  const stageView = useStore(navigation, (state) => state.stageView);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `onChange` is a new function on each render
  useEffect(() => {
    onChange({ hasRooms, hasRoomNews, openRoomId });
  }, [hasRooms, hasRoomNews, openRoomId]);

  useEffect(() => {
    if (stageView !== 'chat') openRoom(null);
  }, [stageView]);

  useEffect(
    () =>
      onPageEvent('tolva:r20a', (detail) => {
        const { view, roomId, messageId, tab } = asRecord(detail);
        if (view !== 'open') return;
        const wanted = roomTabs.find((one) => one === tab);
        void openLinkedRoom(asSentText(roomId), wanted, nonEmptyText(messageId));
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
