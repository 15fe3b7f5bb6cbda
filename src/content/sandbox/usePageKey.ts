import { useContext, useMemo, useState } from 'react';
import { WorkspaceContext } from '../../shell/screens/useWorkspace';
import { artifactId } from '../canvas/artifacts';

/** Names a page with its chat: to its user, the same page in two chats is two pages. */
export function usePageKey(html: string, knownId?: string): string {
  const workspace = useContext(WorkspaceContext);
  const [chat] = useState(
    () =>
      workspace?.reports.get().openRoomId ?? workspace?.engine.get().selection?.threadId ?? 'none',
  );
  return useMemo(() => `${chat} ${knownId ?? artifactId('html', html)}`, [chat, html, knownId]);
}
