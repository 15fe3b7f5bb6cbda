import { useCallback, useContext, useState } from 'react';
import { type Workspace, WorkspaceContext } from '../shell/screens/useWorkspace';
import { PageChat } from './besideChat';

const openPlace = ({ engine, reports }: Pick<Workspace, 'engine' | 'reports'>): string =>
  reports.get().openRoomId ?? engine.get().selection?.threadId ?? 'none';

/** The chat or room of a page, and whether it is the open one: nothing that the page says goes to another. */
export function usePageChat() {
  const workspace = useContext(WorkspaceContext);
  const chat = useContext(PageChat);
  const [opened] = useState(() => (workspace ? openPlace(workspace) : 'none'));
  const id = chat?.threadId ?? opened;
  const engine = chat?.engine ?? workspace?.engine;
  const reports = workspace?.reports;
  const isOpen = useCallback(
    () => !engine || !reports || openPlace({ engine, reports }) === id,
    [engine, reports, id],
  );
  /** Tells when it may have become another one, until the returned function is called. */
  const follow = useCallback(
    (listener: () => void) => {
      const ends = [engine?.subscribe(listener), reports?.subscribe(listener)];
      return () => {
        for (const end of ends) end?.();
      };
    },
    [engine, reports],
  );
  return { id, isOpen, follow };
}
