import { markThreadSeen } from '../../engine/endpoints/inbox';
import type { Workspace } from '../../shell/screens/useWorkspace';
import { isChatVisible, watchChatCover } from '../../shell/screens/visibleChat';
import { onFinishedAnswer } from './onFinishedAnswer';

type Parts = Pick<Workspace, 'engine' | 'workspaceStore'>;

/**
 * Reports to the engine which answers are visible to the user, so that they leave the inbox. An
 * answer that the user has marked as unread stays there until its thread is opened again.
 */
export function markAnswersSeen({ engine, workspaceStore }: Parts): () => void {
  let threadId: string | undefined;
  let hasNewAnswer = false;
  let handledItemId: string | undefined;

  function markIfVisible(): void {
    if (!threadId) return;
    const row = workspaceStore
      .get()
      .inbox.find(({ kind, origin }) => kind === 'answer' && origin?.threadId === threadId);
    if ((!hasNewAnswer && row?.id === handledItemId) || !isChatVisible()) return;
    const isWaiting = row !== undefined && !row.read && row.id !== handledItemId;
    handledItemId = row?.id;
    if (!hasNewAnswer && !isWaiting) return;
    hasNewAnswer = false;
    // If the request fails, the answer stays in the inbox.
    void markThreadSeen(engine.api, threadId).catch(() => {});
  }

  function handleThreadChange(): void {
    const openThreadId = engine.get().selection?.threadId;
    if (openThreadId === threadId) return;
    threadId = openThreadId;
    hasNewAnswer = false;
    handledItemId = undefined;
    markIfVisible();
  }
  handleThreadChange();

  const unsubscribers = [
    engine.subscribe(handleThreadChange),
    onFinishedAnswer(engine, ({ turnTerminal, automation }) => {
      if (!turnTerminal && !automation) return;
      hasNewAnswer = true;
      markIfVisible();
    }),
    workspaceStore.subscribe(markIfVisible),
    watchChatCover(markIfVisible),
  ];
  return () => {
    for (const unsubscribe of unsubscribers) unsubscribe();
  };
}
