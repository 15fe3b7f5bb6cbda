/*
 * Connects the shared inbox button to the stores: the count comes from the workspace store and the
 * working state from the engine, while the caller supplies the styling and the click.
 */
import { listBusyThreads } from '../../engineState/threads/listBusyThreads';
import { InboxButton } from '../../kit/InboxButton';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';

interface SidebarInboxProps {
  className: string;
  onClick: () => void;
}

export function SidebarInbox({ className, onClick }: SidebarInboxProps) {
  const { engine, workspaceStore } = useWorkspace();
  const count = useStore(workspaceStore, (state) => state.inboxCount);
  // The list of busy threads is reduced to a boolean inside the selector: two busy threads and one
  // give the same true.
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
