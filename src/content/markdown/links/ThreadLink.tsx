import { type ReactNode, useContext } from 'react';
import { loadWithTexts } from '../../../engine/loading/firstScreen';
import { WorkspaceContext } from '../../../shell/screens/useWorkspace';

interface ThreadLinkProps {
  botId: string;
  threadId: string;
  children: ReactNode;
}

/** A link that opens another chat. Where the reader has no chats, only its text is shown. */
export function ThreadLink({ botId, threadId, children }: ThreadLinkProps) {
  const workspace = useContext(WorkspaceContext);
  if (!workspace) return children;
  const open = async () => {
    const { openThread } = await loadWithTexts(() => import('../../../shell/screens/openThread'));
    await openThread(workspace.engine, botId, threadId);
  };
  return (
    <button type="button" className="message-link-seq58" onClick={open}>
      {children}
    </button>
  );
}
