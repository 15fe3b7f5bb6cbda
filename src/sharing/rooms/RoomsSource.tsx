import { useEffect } from 'react';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { openRoom, useRooms } from './roomsStore';

interface RoomsSourceProps {
  onChange: (rooms: { hasRooms: boolean; openRoomId: string | null }) => void;
}

/** Tells the workspace which room stands on its stage, and gives the stage back to what opens next. */
export function RoomsSource({ onChange }: RoomsSourceProps) {
  const { engine, navigation } = useWorkspace();
  const hasRooms = useRooms((state) => state.available);
  const openRoomId = useRooms((state) => state.openRoomId);
  const stageView = useStore(navigation, (state) => state.stageView);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the workspace passes a new function each time
  useEffect(() => onChange({ hasRooms, openRoomId }), [hasRooms, openRoomId]);

  useEffect(() => {
    if (stageView !== 'chat') openRoom(null);
  }, [stageView]);

  // A conversation that is chosen anywhere would else open unseen behind the room.
  useEffect(() => {
    let { selection } = engine.get();
    return engine.subscribe(() => {
      const chosen = engine.get().selection;
      if (chosen === selection) return;
      selection = chosen;
      openRoom(null);
    });
  }, [engine]);
  return null;
}
