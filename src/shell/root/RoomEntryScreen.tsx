import { useEffect, useState } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { usePendingInvite } from '../device/pendingInvites';
import { useStore } from '../kit/useStore';
import { useWorkspace } from '../screens/useWorkspace';
import { BootScreen } from './BootScreen';

/**
 * The longest time to wait for the room, in ms. It is enough for a slow connection. Afterwards
 * the user can use the workspace even without the room.
 */
const MAX_WAIT_MS = 15_000;

/** Covers the workspace for a user who has opened a room link, until the room is open. */
export function RoomEntryScreen() {
  const { engine, reports, theme } = useWorkspace();
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const isInvited = usePendingInvite()?.kind === 'room';
  const [isOver, setIsOver] = useState(!isInvited);
  // The room opens a moment after the link was used.
  const isRoomOpen = useStore(reports, (state) => state.openRoomId !== null) && !isInvited;
  if (isRoomOpen && !isOver) setIsOver(true);
  const isEntering = isConnected && !isOver;

  useEffect(() => {
    if (!isEntering) return;
    const end = () => setIsOver(true);
    const timer = setTimeout(end, MAX_WAIT_MS);
    // This event opens the dialog in which the user joins, or reads why the link was rejected.
    const stop = onPageEvent('tolva:r20c', end);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [isEntering]);

  return isEntering ? <BootScreen theme={theme.resolved} invited="room" /> : null;
}
