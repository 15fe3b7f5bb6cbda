import { useCallback, useContext, useState } from 'react';
import { type Workspace, WorkspaceContext } from '../shell/screens/useWorkspace';
import { PageChatContext } from './chatContexts';

const getOpenChatId = ({ engine, reports }: Pick<Workspace, 'engine' | 'reports'>): string =>
  reports.get().openRoomId ?? engine.get().selection?.threadId ?? 'none';

/**
 * Returns the thread or room to which a running app belongs, and whether it is the open one.
 * Messages of the app must not go to another chat.
 */
export function usePageChat() {
  const workspace = useContext(WorkspaceContext);
  const chat = useContext(PageChatContext);
  const [initialChatId] = useState(() => (workspace ? getOpenChatId(workspace) : 'none'));
  const id = chat?.threadId ?? initialChatId;
  const engine = chat?.engine ?? workspace?.engine;
  const reports = workspace?.reports;
  const isOpen = useCallback(
    () => !engine || !reports || getOpenChatId({ engine, reports }) === id,
    [engine, reports, id],
  );
  /**
   * Calls the listener when another chat may have been opened. Returns a function that stops
   * listening.
   */
  const subscribe = useCallback(
    (listener: () => void) => {
      const unsubscribers = [engine?.subscribe(listener), reports?.subscribe(listener)];
      return () => {
        for (const unsubscribe of unsubscribers) unsubscribe?.();
      };
    },
    [engine, reports],
  );
  return { id, isOpen, subscribe };
}
