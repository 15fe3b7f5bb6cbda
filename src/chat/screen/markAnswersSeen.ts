import { markThreadSeen } from '../../engine/endpoints/inbox';
import type { Workspace } from '../../shell/screens/useWorkspace';
import { onFinishedAnswer } from './onFinishedAnswer';

type Parts = Pick<Workspace, 'engine' | 'workspaceStore' | 'navigation'>;

/**
 * Reports to the engine which answers are visible to the user, so that they leave the inbox. An
 * answer that the user has marked as unread stays there until its thread is opened again.
 */
export function markAnswersSeen({ engine, workspaceStore, navigation }: Parts): () => void {
  let threadId: string | undefined;
  let hasNewAnswer = false;
  let handledItemId: string | undefined;

  function markIfVisible(): void {
    const { overlay, pane } = navigation.get();
    const isShown = document.visibilityState === 'visible' && !overlay && pane === 'chat';
    if (!threadId || !isShown) return;
    const row = workspaceStore
      .get()
      .inbox.find(({ kind, origin }) => kind === 'answer' && origin?.threadId === threadId);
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
    navigation.subscribe(markIfVisible),
  ];
  document.addEventListener('visibilitychange', markIfVisible);
  return () => {
    document.removeEventListener('visibilitychange', markIfVisible);
    for (const unsubscribe of unsubscribers) unsubscribe();
  };
}
