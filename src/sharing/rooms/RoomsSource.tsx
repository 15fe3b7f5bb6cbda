import { useEffect } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { asRecord, asSentText, nonEmptyText } from '../../engine/records/coerce';
import { useStore } from '../../shell/kit/useStore';
import { type Reports, useWorkspace } from '../../shell/screens/useWorkspace';
import { enterRoom } from './enterRoom';
import { hasUnreadRooms, openRoom, roomTabs, useRooms } from './roomsStore';

interface RoomsSourceProps {
  onChange: (rooms: Omit<Reports, 'updates'>) => void;
}

/** Tells the workspace of the rooms and which one stands on its stage, and gives the stage back to what
 * opens next. */
export function RoomsSource({ onChange }: RoomsSourceProps) {
  const { engine, navigation } = useWorkspace();
  const isOffline = useStore(engine, (state) => state.authPhase === 'offline');
  // A room to which something leads may open before the list of rooms is known.
  const hasRooms = useRooms(
    (state) => state.available || (state.openRoomId !== null && !isOffline),
  );
  const hasRoomNews = useRooms(hasUnreadRooms);
  const openRoomId = useRooms((state) => state.openRoomId);
  const stageView = useStore(navigation, (state) => state.stageView);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the workspace passes a new function each time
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
        void enterRoom(asSentText(roomId), wanted, nonEmptyText(messageId));
      }),
    [],
  );

  // A conversation that is chosen anywhere would else open unseen behind the room.
  useEffect(() => {
    let { selection } = engine.get();
    return engine.subscribe(() => {
      const before = selection;
      selection = engine.get().selection;
      // The first one comes with the list of bots: nobody has chosen it.
      if (before && selection !== before) openRoom(null);
    });
  }, [engine]);
  return null;
}
