import { listBusyThreads } from '../../engineState/listBusyThreads';
import type { EngineState } from '../../engineState/types';
import { InboxButton } from '../../kit/InboxButton';
import { useStore } from '../../kit/useStore';
import type { WorkspaceStore } from '../../stores/types';

interface SidebarInboxProps {
  engine: EngineState;
  wave2B: WorkspaceStore;
  className: string;
  onClick: () => void;
}

export function SidebarInbox({ engine, wave2B, className, onClick }: SidebarInboxProps) {
  const count = useStore(wave2B, (state) => state.inboxCount);
  const isWorking = useStore(
    engine,
    (state) => listBusyThreads(state.bots, state.liveActivityByThread).length > 0,
  );
  return (
    <InboxButton
      place="sidebar"
      className={className}
      count={count}
      working={isWorking}
      onClick={onClick}
    />
  );
}
