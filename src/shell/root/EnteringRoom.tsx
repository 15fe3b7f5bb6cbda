import { useEffect, useState } from 'react';
import { hear } from '../../engine/pageEvents';
import { usePendingInvite } from '../device/pendingInvites';
import { useStore } from '../kit/useStore';
import { useWorkspace } from '../screens/useWorkspace';
import { BootScreen } from './BootScreen';

/** Longer than a slow line needs. What lies behind must not stay out of reach. */
const LONGEST_MS = 15_000;

/** Whoever comes by the link of a room sees nothing of the workspace before that room. */
export function EnteringRoom() {
  const { engine, reports, theme } = useWorkspace();
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const isInvited = usePendingInvite()?.kind === 'room';
  const [isOver, setIsOver] = useState(!isInvited);
  // The stage hears of the room a moment after the link was taken.
  const isThere = useStore(reports, (state) => state.openRoomId !== null) && !isInvited;
  if (isThere && !isOver) setIsOver(true);
  const isEntering = isConnected && !isOver;

  useEffect(() => {
    if (!isEntering) return;
    const end = () => setIsOver(true);
    const timer = setTimeout(end, LONGEST_MS);
    // The link does not let them in: a window says why.
    const stop = hear('tolva:r20c', end);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [isEntering]);

  return isEntering ? <BootScreen theme={theme.resolved} invited="room" /> : null;
}
