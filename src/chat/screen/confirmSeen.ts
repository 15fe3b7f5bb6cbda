import { markThreadSeen } from '../../engine/endpoints/inbox';
import type { Workspace } from '../../shell/screens/useWorkspace';
import { followAnswers } from './followAnswers';

type Parts = Pick<Workspace, 'engine' | 'workspaceStore' | 'navigation'>;

/** Tells the engine which answers stand before somebody's eyes, so that they do not wait in the
 * inbox. One that the user has marked as unread is left alone until its thread is opened again. */
export function confirmSeen({ engine, workspaceStore, navigation }: Parts): () => void {
  let threadId: string | undefined;
  let hasNews = false;
  let confirmed: string | undefined;

  function look(): void {
    const { overlay, pane } = navigation.get();
    const isShown = document.visibilityState === 'visible' && !overlay && pane === 'chat';
    if (!threadId || !isShown) return;
    const row = workspaceStore
      .get()
      .inbox.find(({ kind, origin }) => kind === 'answer' && origin?.threadId === threadId);
    const isWaiting = row !== undefined && !row.read && row.id !== confirmed;
    confirmed = row?.id;
    if (!hasNews && !isWaiting) return;
    hasNews = false;
    // Unconfirmed, it shows up in the inbox.
    void markThreadSeen(engine.api, threadId).catch(() => {});
  }

  function followThread(): void {
    const opened = engine.get().selection?.threadId;
    if (opened === threadId) return;
    threadId = opened;
    hasNews = false;
    confirmed = undefined;
    look();
  }
  followThread();

  const ends = [
    engine.subscribe(followThread),
    followAnswers(engine, ({ turnTerminal }) => {
      if (!turnTerminal) return;
      hasNews = true;
      look();
    }),
    workspaceStore.subscribe(look),
    navigation.subscribe(look),
  ];
  document.addEventListener('visibilitychange', look);
  return () => {
    document.removeEventListener('visibilitychange', look);
    for (const end of ends) end();
  };
}
