import { useStore } from '../kit/useStore';
import { useWorkspace } from './useWorkspace';

/** The thread on the main stage, or undefined while a room is open. */
export function useShownThreadId(): string | undefined {
  const { engine, reports } = useWorkspace();
  const selectedId = useStore(engine, (state) => state.selection?.threadId);
  const hasRoom = useStore(reports, (state) => state.openRoomId !== null);
  return hasRoom ? undefined : selectedId;
}
